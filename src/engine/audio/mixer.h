// Mixes the sounds that are playing. The audio device calls Fill on a thread of its own. Tests may call it,
// too.
#pragma once
#include <array>
#include <mutex>

#include "engine/audio/samples.h"

namespace Engine {

class Mixer {
 public:
  static constexpr std::size_t mostVoices = 32;
  static constexpr std::size_t buses = 8;

  struct Voice {
    Samples samples;
    std::size_t bus = 0;
    float volume = 1;
    bool loop = false;
    std::uint32_t tag = 0;  // identifies the sound for Stop and Playing
  };

  Mixer();
  /// If all voices are taken, drops the oldest that doesn't loop.
  void Play(Voice voice);
  /// Fades the sound out, as a sudden end would be heard as a click.
  void Stop(std::uint32_t tag, float seconds = 0.08f);
  void StopAll(float seconds = 0.08f);
  bool Playing(std::uint32_t tag);
  /// Fades to the volume within `seconds`.
  void SetVolume(std::size_t bus, float volume, float seconds = 0.25f);
  /// Pauses all voices after a short fade, or lets them continue from there.
  void SetPaused(bool paused);
  /// Fills `out` with the next samples of all voices together.
  void Fill(std::span<std::int16_t> out);

 private:
  /// A volume that changes evenly, by `step` in each sample.
  struct Gain {
    float now = 1, target = 1, step = 0;
    void FadeTo(float volume, float seconds);
    float Next();
  };
  struct RunningVoice : Voice {
    std::size_t position = 0;
    Gain fade;
  };
  void AddToMix(RunningVoice& voice);
  void AdvanceBusGains();
  void RemoveFinishedVoices();

  std::array<Gain, buses> busGains;
  Gain masterGain;
  std::vector<RunningVoice> voices;
  std::vector<float> mix;
  std::mutex guard;
};

}  // namespace Engine
