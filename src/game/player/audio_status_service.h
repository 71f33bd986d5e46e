// On phones, enables sound and music according to the player's settings.
#pragma once
#include "engine/scene/routine.h"
#include "game/core/singleton.h"

namespace com::kvib::qiv::service {

class AudioStatusService : public Vexo::Singleton<AudioStatusService> {
 public:
  static constexpr float DEVICE_AUDIOSTATE_CHECK_DELAY = 5;  // seconds of real time

  /// Tries to turn on the audio immediately, every few seconds, and when the app resumes.
  void Initialize();
  /// Despite its name, this function mutes nothing. On phones, it turns on the sound and the music that the
  /// player's settings allow. Only the first call with `pause` false has this effect.
  void MuteAudioOnBackgroundAudioPlaying(bool pause);
  /// Always false, as no supported platform reports whether another app plays audio.
  static bool _IsAudioPlaying() { return false; }
  void StartContiniousAudioStateCheck();
  /// Stops the check. It can't be started again.
  void StopContiniousAudioStateCheck();

 private:
  void TryToEnableAudio();
  Engine::Routine CheckDeviceAudioState();

  std::optional<Engine::RoutineHandle> deviceAudioStateRoutine;
  bool gameAudioEnabled = false;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::AudioStatusService;
}
