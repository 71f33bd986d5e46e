// The synthesiser of tones and noises.
#pragma once
#include <cstdint>
#include <string_view>
#include <vector>

namespace Pack {

/// Stereo samples, to which sounds are added. In a loop, a sound that is added past the end continues at the
/// beginning.
class Recording {
 public:
  explicit Recording(float seconds, bool loop = false);
  /// Adds a moment of a sound to what is already there. A frame is one sample for each side.
  void AddFrame(std::size_t frame, float left, float right);
  std::size_t Frames() const { return samples.size() / 2; }
  /// Adds the echo of a room to everything recorded so far. `amount` is the loudness of the echo.
  void Reverberate(float amount);
  /// Cuts silence off the end, and fades the last moment so that nothing clicks.
  void Trim();
  /// Returns the samples as 16-bit numbers, scaled so that the loudest is `peak` times the highest number.
  std::vector<std::int16_t> ToPcm16(float peak) const;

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
bool IsWave(std::string_view wave);
void AddTone(Recording& recording, const Tone& tone);

struct Noise {
  float start = 0, length = 0.1f, gain = 0.3f, pan = 0;
  float low = 200, high = 6000;  // hertz: the band that passes the filter
  float attack = 0.002f;
  std::uint32_t seed = 1;
};
/// Adds a noise that fades out.
void AddNoise(Recording& recording, const Noise& noise);

}  // namespace Pack
