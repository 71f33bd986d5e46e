// The audio device, which plays all sounds.
#pragma once
#include <atomic>
#include <cstdint>
#include <future>
#include <vector>

namespace Engine {

class Mixer;

/// Plays the mixer's output on a thread of its own. The destructor stops the sound.
class AudioDevice {
 public:
  /// If the system has no audio device, IsOpen() returns false.
  explicit AudioDevice(Mixer& mixer);
  ~AudioDevice();
  AudioDevice(const AudioDevice&) = delete;
  AudioDevice& operator=(const AudioDevice&) = delete;
  bool IsOpen() const { return id != 0; }
  /// Called once a frame. While no device is open, discards the mix, and tries from time to time to open one.
  void Step();

 private:
  static constexpr double shortestWait = 5;  // seconds between two checks of the device

  void TryToOpen();
  void Reopen();
  void DiscardMix();

  Mixer& mixer;
  std::atomic<unsigned> id = 0;
  const char* driver = nullptr;  // SDL's name for the driver that the device was opened with
  double nextCheck = 0, secondsBetweenChecks = shortestWait;
  std::future<void> opening;
  std::vector<std::int16_t> discardedMix;
};

}  // namespace Engine
