#include "pack/synth.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <span>

#include "engine/audio/samples.h"

namespace Pack {

namespace {

constexpr float rate = Engine::Samples::rate;
constexpr float turn = 2 * std::numbers::pi_v<float>;

/// One of the sine waves in the sound of an instrument. `pitch` is a multiple of the tone's pitch. The
/// loudness starts at `share`, and falls to about a third of it in `fade` seconds, or never if `fade` is 0.
struct Partial {
  float pitch, share, fade;
};
struct Instrument {
  std::string_view name;
  std::array<Partial, 5> partials;
  float tail;         // seconds for which a tone rings on after its end
  float vibrato = 0;  // depth, as a fraction of the pitch
};
constexpr Instrument instruments[] = {
    {"sine", {{{1, 1, 0}}}, 0.02f},
    {"triangle", {{{1, 0.85f, 0}, {3, 0.1f, 0}, {5, 0.035f, 0}}}, 0.02f},
    {"soft", {{{1, 0.7f, 0}, {2, 0.2f, 0.25f}, {3, 0.08f, 0.15f}}}, 0.05f},
    {"bell", {{{1, 0.5f, 0.7f}, {2.01f, 0.25f, 0.4f}, {2.76f, 0.15f, 0.25f}, {5.4f, 0.08f, 0.1f}}}, 0.9f},
    {"glass", {{{1, 0.6f, 0.35f}, {2.32f, 0.25f, 0.2f}, {4.25f, 0.12f, 0.08f}, {6.63f, 0.05f, 0.04f}}}, 0.4f},
    {"marimba", {{{1, 0.75f, 0.28f}, {3.98f, 0.18f, 0.06f}, {10.1f, 0.05f, 0.02f}}}, 0.45f},
    {"pluck",
     {{{1, 0.5f, 0.45f}, {2, 0.25f, 0.25f}, {3, 0.13f, 0.16f}, {4, 0.08f, 0.1f}, {5, 0.04f, 0.07f}}},
     0.5f},
    {"flute", {{{1, 0.8f, 0}, {2, 0.12f, 0}, {3, 0.05f, 0}}}, 0.09f, 0.006f},
    {"bass", {{{1, 0.7f, 0.7f}, {2, 0.2f, 0.3f}, {3, 0.07f, 0.15f}}}, 0.12f},
    {"pad", {{{0.997f, 0.4f, 0}, {1.003f, 0.4f, 0}, {2, 0.12f, 0}, {3.01f, 0.04f, 0}}}, 0.7f},
};
const Instrument* Find(std::string_view name) {
  const auto found =
      std::find_if(std::begin(instruments), std::end(instruments), [&](auto& i) { return i.name == name; });
  return found == std::end(instruments) ? nullptr : found;
}

std::pair<float, float> Sides(float pan) {  // equally loud at every pan
  const float angle = (pan + 1) * turn / 8;
  return {std::cos(angle), std::sin(angle)};
}

}  // namespace

Sheet::Sheet(float seconds, bool loop) : samples(static_cast<std::size_t>(seconds * rate) * 2), loop(loop) {}

void Sheet::Add(std::size_t frame, float left, float right) {
  if (frame >= Frames()) {
    if (!loop) return;
    frame %= Frames();
  }
  samples[frame * 2] += left;
  samples[frame * 2 + 1] += right;
}

void Sheet::Reverberate(float amount) {
  // Four comb filters, then two all-pass filters, with slightly different delays on the left and the right.
  struct Line {
    std::vector<float> kept;
    std::size_t at = 0;
    float low = 0;
    float Comb(float in) {
      const float out = kept[at];
      low = out * 0.7f + low * 0.3f;
      kept[at] = in + low * 0.78f;
      at = (at + 1) % kept.size();
      return out;
    }
    float Blur(float in) {
      const float out = kept[at] - in * 0.5f;
      kept[at] = in + out * 0.5f;
      at = (at + 1) % kept.size();
      return out;
    }
  };
  const std::vector<float> dry = samples;
  for (std::size_t side : {0, 1}) {
    std::vector<Line> combs, blurs;
    for (std::size_t length : {1687, 1601, 2053, 2251})
      combs.push_back({std::vector<float>(length + side * 29), 0, 0});
    for (std::size_t length : {556, 341}) blurs.push_back({std::vector<float>(length + side * 17), 0, 0});
    // When a loop starts again, the echo of its end must still be heard. So a loop passes the filters twice:
    // the first pass only fills them with this echo.
    for (int pass = loop ? 0 : 1; pass < 2; ++pass)
      for (std::size_t i = 0; i < Frames(); ++i) {
        const float in = (dry[i * 2] + dry[i * 2 + 1]) / 2;
        float out = 0;
        for (auto& c : combs) out += c.Comb(in) / 4;
        for (auto& b : blurs) out = b.Blur(out);
        if (pass == 1) samples[i * 2 + side] += out * amount;
      }
  }
}

void Sheet::Trim() {
  std::size_t end = samples.size();
  while (end > 2 && std::fabs(samples[end - 1]) < 0.0005f && std::fabs(samples[end - 2]) < 0.0005f) end -= 2;
  samples.resize(end);
  const std::size_t fade = std::min<std::size_t>(480, Frames());
  for (std::size_t i = 0; i < fade; ++i)
    for (std::size_t side : {1, 2}) samples[samples.size() - i * 2 - side] *= float(i) / float(fade);
}

std::vector<std::int16_t> Sheet::Finish(float peak) const {
  float most = 1e-6f;
  for (float s : samples) most = std::max(most, std::fabs(s));
  const float scale = peak * 32767 / most;
  std::vector<std::int16_t> finished(samples.size());
  for (std::size_t i = 0; i < samples.size(); ++i)
    finished[i] = static_cast<std::int16_t>(std::lrint(samples[i] * scale));
  return finished;
}

bool Knows(std::string_view wave) { return Find(wave) != nullptr; }

void Play(Sheet& sheet, const Tone& tone) {
  const Instrument& instrument = *Find(tone.wave);
  const auto [left, right] = Sides(tone.pan);
  const auto first = static_cast<std::size_t>(tone.start * rate);
  const auto frames = static_cast<std::size_t>((tone.length + instrument.tail) * rate);
  const float to = tone.to > 0 ? tone.to : tone.from;
  std::array<float, 5> phase{};
  for (std::size_t i = 0; i < frames; ++i) {
    const float t = float(i) / rate;
    // A glide sounds steady if the pitch always changes by the same factor, not by the same difference.
    float pitch = tone.from * std::pow(to / tone.from, std::min(t / tone.length, 1.f));
    pitch *= 1 + instrument.vibrato * std::sin(turn * 5.2f * t) * std::min(t * 3, 1.f);
    float value = 0;
    for (std::size_t p = 0; p < phase.size(); ++p) {
      const Partial& partial = instrument.partials[p];
      if (partial.share == 0 || pitch * partial.pitch > rate * 0.45f) continue;
      phase[p] += pitch * partial.pitch / rate;
      phase[p] -= std::floor(phase[p]);
      value +=
          partial.share * std::sin(turn * phase[p]) * (partial.fade > 0 ? std::exp(-t / partial.fade) : 1);
    }
    float loud = tone.gain * (t < tone.attack ? t / tone.attack : 1);
    if (t > tone.length) {
      const float part = (t - tone.length) / instrument.tail;
      loud *= (1 - part) * (1 - part);
    }
    sheet.Add(first + i, value * loud * left, value * loud * right);
  }
}

void Play(Sheet& sheet, const Noise& noise) {
  const auto [left, right] = Sides(noise.pan);
  const auto first = static_cast<std::size_t>(noise.start * rate);
  const auto frames = static_cast<std::size_t>(noise.length * rate);
  const float below = 1 - std::exp(-turn * noise.high / rate), above = 1 - std::exp(-turn * noise.low / rate);
  float smooth = 0, smoother = 0, deep = 0;
  std::uint32_t state = noise.seed * 2654435761u + 1;
  for (std::size_t i = 0; i < frames; ++i) {
    state = state * 1664525u + 1013904223u;
    const float white = float(state >> 8) / 8388608.f - 1;
    smooth += (white - smooth) * below;
    smoother += (smooth - smoother) * below;
    deep += (smoother - deep) * above;
    const float t = float(i) / rate, rest = 1 - t / noise.length;
    const float value =
        (smoother - deep) * noise.gain * 2 * (t < noise.attack ? t / noise.attack : 1) * rest * rest;
    sheet.Add(first + i, value * left, value * right);
  }
}

}  // namespace Pack
