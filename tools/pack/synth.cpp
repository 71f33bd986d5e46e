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
constexpr float fullTurn = 2 * std::numbers::pi_v<float>;

/// One of the sine waves in the sound of an instrument. `pitch` is a multiple of the tone's pitch. The
/// `loudness` falls to about a third in `fade` seconds, or never if `fade` is 0.
struct Partial {
  float pitch, loudness, fade;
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
const Instrument* FindInstrument(std::string_view name) {
  const auto found =
      std::find_if(std::begin(instruments), std::end(instruments), [&](auto& i) { return i.name == name; });
  return found == std::end(instruments) ? nullptr : found;
}

/// Returns the gains of the left and the right side. The sound is equally loud at every `pan`.
std::pair<float, float> GainsOfSides(float pan) {
  const float angle = (pan + 1) * fullTurn / 8;
  return {std::cos(angle), std::sin(angle)};
}

/// Returns each sample again after a delay, in one of two ways.
struct DelayLine {
  std::vector<float> delayed;
  std::size_t at = 0;
  float dampened = 0;

  explicit DelayLine(std::size_t length) : delayed(length) {}

  /// A comb filter: an echo that repeats, and becomes quieter and duller each time.
  float Echo(float in) {
    const float out = delayed[at];
    dampened = out * 0.7f + dampened * 0.3f;
    delayed[at] = in + dampened * 0.78f;
    at = (at + 1) % delayed.size();
    return out;
  }
  /// An all-pass filter: spreads each sound in time, but keeps the loudness of all pitches.
  float Blur(float in) {
    const float out = delayed[at] - in * 0.5f;
    delayed[at] = in + out * 0.5f;
    at = (at + 1) % delayed.size();
    return out;
  }
};

/// Returns the tone's pitch in hertz, `t` seconds after its start.
float PitchAt(float t, const Tone& tone, const Instrument& instrument) {
  const float lastPitch = tone.to > 0 ? tone.to : tone.from;
  // A glide sounds steady if the pitch always changes by the same factor, not by the same difference.
  const float pitch = tone.from * std::pow(lastPitch / tone.from, std::min(t / tone.length, 1.f));
  // The vibrato swings about five times a second, and reaches its full depth after a third of a second.
  return pitch * (1 + instrument.vibrato * std::sin(fullTurn * 5.2f * t) * std::min(t * 3, 1.f));
}

/// Returns the tone's loudness, `t` seconds after its start. It rings on for a while after its end.
float LoudnessAt(float t, const Tone& tone, const Instrument& instrument) {
  const float loudness = tone.gain * (t < tone.attack ? t / tone.attack : 1);
  if (t <= tone.length) return loudness;
  const float remaining = 1 - (t - tone.length) / instrument.tail;
  return loudness * (remaining * remaining);
}

/// A filter that lets low pitches pass, and weakens those above `hertz`.
class LowPass {
 public:
  explicit LowPass(float hertz) : speed(1 - std::exp(-fullTurn * hertz / rate)) {}
  /// Returns the next sample of the filtered sound. It follows the sound, but too slowly for high pitches.
  float Filter(float sample) {
    filtered += (sample - filtered) * speed;
    return filtered;
  }

 private:
  float speed;  // how far `filtered` moves towards each sample, from 0 to 1
  float filtered = 0;
};

}  // namespace

Recording::Recording(float seconds, bool loop)
    : samples(static_cast<std::size_t>(seconds * rate) * 2), loop(loop) {}

void Recording::AddFrame(std::size_t frame, float left, float right) {
  if (frame >= Frames()) {
    if (!loop) return;
    frame %= Frames();  // what sounds past the end of a loop is heard at its beginning
  }
  samples[frame * 2] += left;
  samples[frame * 2 + 1] += right;
}

void Recording::Reverberate(float amount) {
  const std::vector<float> dry = samples;
  for (std::size_t side : {0, 1}) {
    // All delays differ, so that the echoes don't come at the same time. They also differ between the sides,
    // so that the room sounds wide.
    std::vector<DelayLine> echoes, blurs;
    for (std::size_t length : {1687, 1601, 2053, 2251}) echoes.emplace_back(length + side * 29);
    for (std::size_t length : {556, 341}) blurs.emplace_back(length + side * 17);
    // When a loop starts again, the echo of its end must still be heard. So a loop passes the filters twice:
    // the first pass only fills them with this echo.
    for (int pass = loop ? 0 : 1; pass < 2; ++pass)
      for (std::size_t i = 0; i < Frames(); ++i) {
        const float in = (dry[i * 2] + dry[i * 2 + 1]) / 2;
        float out = 0;
        for (DelayLine& echo : echoes) out += echo.Echo(in) / 4;
        for (DelayLine& blur : blurs) out = blur.Blur(out);
        if (pass == 1) samples[i * 2 + side] += out * amount;
      }
  }
}

void Recording::Trim() {
  const auto isSilent = [](float sample) { return std::fabs(sample) < 0.0005f; };
  std::size_t end = samples.size();
  while (end > 2 && isSilent(samples[end - 1]) && isSilent(samples[end - 2])) end -= 2;
  samples.resize(end);
  const std::size_t fadingFrames = std::min<std::size_t>(480, Frames());
  for (std::size_t i = 0; i < fadingFrames; ++i) {  // from the last frame backwards
    const float gain = float(i) / float(fadingFrames);
    samples[end - i * 2 - 1] *= gain;
    samples[end - i * 2 - 2] *= gain;
  }
}

std::vector<std::int16_t> Recording::ToPcm16(float peak) const {
  float loudest = 1e-6f;
  for (float sample : samples) loudest = std::max(loudest, std::fabs(sample));
  const float scale = peak * 32767 / loudest;
  std::vector<std::int16_t> pcm(samples.size());
  for (std::size_t i = 0; i < samples.size(); ++i)
    pcm[i] = static_cast<std::int16_t>(std::lrint(samples[i] * scale));
  return pcm;
}

bool IsWave(std::string_view wave) { return FindInstrument(wave) != nullptr; }

/// Adds up the sine waves of the instrument, frame by frame.
void AddTone(Recording& recording, const Tone& tone) {
  const Instrument& instrument = *FindInstrument(tone.wave);
  const auto [left, right] = GainsOfSides(tone.pan);
  const auto firstFrame = static_cast<std::size_t>(tone.start * rate);
  const auto frames = static_cast<std::size_t>((tone.length + instrument.tail) * rate);
  std::array<float, 5> phases{};  // how far each partial is in its wave, from 0 to 1
  for (std::size_t i = 0; i < frames; ++i) {
    const float t = float(i) / rate;
    const float pitch = PitchAt(t, tone, instrument);
    float value = 0;
    for (std::size_t p = 0; p < phases.size(); ++p) {
      const Partial& partial = instrument.partials[p];
      // Leave out what is too high for the sample rate.
      if (partial.loudness == 0 || pitch * partial.pitch > rate * 0.45f) continue;
      phases[p] += pitch * partial.pitch / rate;
      phases[p] -= std::floor(phases[p]);
      const float fading = partial.fade > 0 ? std::exp(-t / partial.fade) : 1;
      value += partial.loudness * std::sin(fullTurn * phases[p]) * fading;
    }
    const float loudness = LoudnessAt(t, tone, instrument);
    recording.AddFrame(firstFrame + i, value * loudness * left, value * loudness * right);
  }
}

/// White noise has all pitches. Filters out those below noise.low and above noise.high.
void AddNoise(Recording& recording, const Noise& noise) {
  const auto [left, right] = GainsOfSides(noise.pan);
  const auto firstFrame = static_cast<std::size_t>(noise.start * rate);
  const auto frames = static_cast<std::size_t>(noise.length * rate);
  LowPass belowHigh(noise.high), belowHighAgain(noise.high);  // a single filter would leave too much
  LowPass belowLow(noise.low);
  constexpr float makeUpGain = 2;  // roughly makes up for the loudness that the filters take away
  std::uint32_t random = noise.seed * 2654435761u + 1;  // far apart, even for neighbouring seeds
  for (std::size_t i = 0; i < frames; ++i) {
    random = random * 1664525u + 1013904223u;  // a pseudorandom series, the same for each seed
    const float white = float(random >> 8) / 8388608.f - 1;
    const float withoutHigh = belowHighAgain.Filter(belowHigh.Filter(white));
    const float band = withoutHigh - belowLow.Filter(withoutHigh);
    const float t = float(i) / rate, remaining = 1 - t / noise.length;
    const float attack = t < noise.attack ? t / noise.attack : 1;
    const float value = band * noise.gain * makeUpGain * attack * remaining * remaining;
    recording.AddFrame(firstFrame + i, value * left, value * right);
  }
}

}  // namespace Pack
