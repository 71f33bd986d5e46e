#include "engine/audio/mixer.h"

#include <algorithm>
#include <cmath>

namespace Engine {

namespace {
// Compresses loud samples towards the limit, instead of cutting them off there.
float SoftClip(float sample) {
  constexpr float knee = 24000, headroom = 32767 - knee;
  const float excess = std::fabs(sample) - knee;
  return excess <= 0 ? sample : std::copysign(knee + headroom * excess / (excess + headroom), sample);
}
}  // namespace

void Mixer::Gain::FadeTo(float volume, float seconds) {
  target = volume;
  step = std::fabs(volume - now) / std::max(seconds * Samples::rate, 1.f);
}
float Mixer::Gain::Next() { return now += std::clamp(target - now, -step, step); }

Mixer::Mixer() { voices.reserve(mostVoices); }

void Mixer::Play(Voice voice) {
  if (!voice.samples) return;
  std::lock_guard lock(guard);
  if (voices.size() == mostVoices) {
    // The voices are in the order in which they started.
    const auto oldest = std::find_if(voices.begin(), voices.end(), [](auto& voice) { return !voice.loop; });
    if (oldest == voices.end()) return;
    voices.erase(oldest);
  }
  voices.push_back({std::move(voice), /*position=*/0, /*fade=*/{}});
}

void Mixer::Stop(std::uint32_t tag, float seconds) {
  std::lock_guard lock(guard);
  for (auto& voice : voices)
    if (voice.tag == tag) voice.fade.FadeTo(0, seconds);
}
void Mixer::StopAll(float seconds) {
  std::lock_guard lock(guard);
  for (auto& voice : voices) voice.fade.FadeTo(0, seconds);
}

bool Mixer::Playing(std::uint32_t tag) {
  std::lock_guard lock(guard);
  return std::any_of(voices.begin(), voices.end(),
                     [tag](auto& voice) { return voice.tag == tag && voice.fade.target > 0; });
}

void Mixer::SetVolume(std::size_t bus, float volume, float seconds) {
  std::lock_guard lock(guard);
  busGains[bus].FadeTo(volume, seconds);
}

void Mixer::SetPaused(bool paused) {
  std::lock_guard lock(guard);
  masterGain.FadeTo(paused ? 0.f : 1.f, 0.08f);
}

/// Adds the voice's next samples to `mix`.
void Mixer::AddToMix(RunningVoice& voice) {
  const auto samples = voice.samples.Values();
  Gain busGain = busGains[voice.bus];  // a copy, as all voices of the bus begin with the same gain
  // In `samples` and `mix`, each left sample is followed by the right one.
  for (std::size_t i = 0; i + 1 < mix.size(); i += 2) {
    if (voice.position >= samples.size()) {
      if (!voice.loop) break;
      voice.position = 0;
    }
    const float volume = voice.volume * busGain.Next() * voice.fade.Next();
    mix[i] += volume * static_cast<float>(samples[voice.position]);
    mix[i + 1] += volume * static_cast<float>(samples[voice.position + 1]);
    voice.position += 2;
  }
}

/// Called when all voices are in `mix`. AddToMix only advances copies of the gains, so that all voices of a
/// bus begin with the same gain.
void Mixer::AdvanceBusGains() {
  for (Gain& gain : busGains)
    for (std::size_t i = 0; i < mix.size(); i += 2) gain.Next();  // left and right have the same gain
}

void Mixer::RemoveFinishedVoices() {
  std::erase_if(voices, [](const RunningVoice& voice) {
    const bool hasEnded = !voice.loop && voice.position >= voice.samples.Size();
    const bool hasFadedOut = voice.fade.target == 0 && voice.fade.now <= 0;
    return hasEnded || hasFadedOut;
  });
}

void Mixer::Fill(std::span<std::int16_t> out) {
  std::lock_guard lock(guard);
  const bool isPaused = masterGain.target == 0 && masterGain.now <= 0;
  if (isPaused) {
    std::ranges::fill(out, std::int16_t{});
    return;
  }
  mix.assign(out.size(), 0.f);
  for (RunningVoice& voice : voices) AddToMix(voice);
  AdvanceBusGains();
  RemoveFinishedVoices();
  float volume = 1;
  for (std::size_t i = 0; i < out.size(); ++i) {
    const bool isLeft = i % 2 == 0;
    if (isLeft) volume = masterGain.Next();  // the right sample has the same volume
    out[i] = static_cast<std::int16_t>(std::lrint(volume * SoftClip(mix[i])));
  }
}

}  // namespace Engine
