// The synthesiser of tones and noises.
#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

namespace Pack {

/// Stereo samples. In a loop, a sound that is added past the end continues at the beginning.
class Sheet {
 public:
  explicit Sheet(float seconds, bool loop = false);
  void Add(std::size_t frame, float left, float right);
  std::size_t Frames() const { return samples.size() / 2; }
  void Reverberate(float amount);
  /// Cuts silence off the end, and fades the last moment so that nothing clicks.
  void Trim();
  std::vector<std::int16_t> Finish(float peak) const;

 private:
  std::vector<float> samples;  // left and right in turn
  bool loop;
};

struct Tone {
  float from = 440, to = 0;  // hertz; to = 0: doesn't glide
  float start = 0, length = 0.2f;
  float gain = 0.5f, pan = 0;  // -1 left to 1 right
  float attack = 0.004f;
  std::string_view wave = "sine";
};
/// Whether `wave` is sine, triangle, soft, bell, glass, marimba, pluck, flute, bass or pad.
bool Knows(std::string_view wave);
void Play(Sheet& sheet, const Tone& tone);

struct Noise {
  float start = 0, length = 0.1f, gain = 0.3f, pan = 0;
  float low = 200, high = 6000;  // hertz: the band that passes the filter
  float attack = 0.002f;
  std::uint32_t seed = 1;
};
void Play(Sheet& sheet, const Noise& noise);

}  // namespace Pack
