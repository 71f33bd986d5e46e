// The sound device of the machine.
#pragma once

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

 private:
  unsigned id = 0;
};

}  // namespace Engine
