// The sound device of the machine.
#pragma once
#include <atomic>
#include <cstdint>
#include <future>
#include <vector>

namespace Engine {

class Mixer;

/// Pulls the mix from a thread of its own while it lives.
class AudioDevice {
 public:
  /// Not open when the machine has none.
  explicit AudioDevice(Mixer& mixer);
  ~AudioDevice();
  AudioDevice(const AudioDevice&) = delete;
  AudioDevice& operator=(const AudioDevice&) = delete;
  bool Open() const { return id != 0; }
  /// Once a frame, which doesn't wait for it: opens the device when the sound server has come back, or comes
  /// late. Until then the mix passes unheard.
  void Step();

 private:
  static constexpr double shortestWait = 5;  // seconds from one look at the device to the next

  void TryToOpen();
  void OpenAgain();
  void PassUnheard();

  Mixer& mixer;
  std::atomic<unsigned> id = 0;
  const char* server = nullptr;  // SDL's name for the kind that it was open with
  double nextLook = 0, secondsBetweenLooks = shortestWait;
  std::future<void> opening;
  std::vector<std::int16_t> unheard;
};

}  // namespace Engine
