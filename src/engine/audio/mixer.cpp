#include "engine/audio/mixer.h"

#include <algorithm>
#include <cmath>

namespace Engine {

namespace {
// Compresses loud samples towards the limit, instead of cutting them off there.
float Soften(float x) {
  constexpr float knee = 24000, room = 32767 - knee;
  const float over = std::fabs(x) - knee;
  return over <= 0 ? x : std::copysign(knee + room * over / (over + room), x);
}
}  // namespace

void Mixer::Gain::To(float volume, float seconds) {
  target = volume;
  step = std::fabs(volume - now) / std::max(seconds * Samples::rate, 1.f);
}
float Mixer::Gain::Next() { return now += std::clamp(target - now, -step, step); }

Mixer::Mixer() { voices.reserve(mostVoices); }

void Mixer::Play(Voice voice) {
  if (!voice.samples) return;
  std::lock_guard lock(guard);
  if (voices.size() == mostVoices) {
    const auto oldest = std::find_if(voices.begin(), voices.end(), [](auto& v) { return !v.loop; });
    if (oldest == voices.end()) return;
    voices.erase(oldest);
  }
  voices.push_back({std::move(voice), 0, {}});
}

void Mixer::Stop(std::uint32_t tag, float seconds) {
  std::lock_guard lock(guard);
  for (auto& v : voices)
    if (v.tag == tag) v.fade.To(0, seconds);
}
void Mixer::StopAll(float seconds) {
  std::lock_guard lock(guard);
  for (auto& v : voices) v.fade.To(0, seconds);
}

bool Mixer::Playing(std::uint32_t tag) {
  std::lock_guard lock(guard);
  return std::any_of(voices.begin(), voices.end(),
                     [tag](auto& v) { return v.tag == tag && v.fade.target > 0; });
}

void Mixer::SetVolume(std::size_t bus, float volume, float seconds) {
  std::lock_guard lock(guard);
  gains[bus].To(volume, seconds);
}

void Mixer::SetPaused(bool paused) {
  std::lock_guard lock(guard);
  whole.To(paused ? 0.f : 1.f, 0.08f);
}

void Mixer::Fill(std::span<std::int16_t> out) {
  std::lock_guard lock(guard);
  if (whole.target == 0 && whole.now <= 0) {
    std::ranges::fill(out, std::int16_t{});
    return;
  }
  sum.assign(out.size(), 0.f);
  for (Running& v : voices) {
    const auto values = v.samples.Values();
    Gain gain = gains[v.bus];
    for (std::size_t i = 0; i + 1 < sum.size(); i += 2) {
      if (v.at >= values.size()) {
        if (!v.loop) break;
        v.at = 0;
      }
      const float volume = v.volume * gain.Next() * v.fade.Next();
      sum[i] += volume * static_cast<float>(values[v.at]);
      sum[i + 1] += volume * static_cast<float>(values[v.at + 1]);
      v.at += 2;
    }
  }
  for (Gain& gain : gains)
    for (std::size_t i = 0; i < out.size(); i += 2) gain.Next();
  std::erase_if(voices, [](auto& v) {
    return (!v.loop && v.at >= v.samples.Size()) || (v.fade.target == 0 && v.fade.now <= 0);
  });
  float volume = 1;
  for (std::size_t i = 0; i < out.size(); ++i) {
    if (i % 2 == 0) volume = whole.Next();
    out[i] = static_cast<std::int16_t>(std::lrint(volume * Soften(sum[i])));
  }
}

}  // namespace Engine
