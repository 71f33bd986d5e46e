// On a phone: switches the game's own audio on, by the player's record, once no other audio plays.
#pragma once
#include "engine/scene/routine.h"
#include "game/core/singleton.h"

namespace com::kvib::qiv::service {

class AudioStatusService : public Vexo::Singleton<AudioStatusService> {
 public:
  static constexpr float DEVICE_AUDIOSTATE_CHECK_DELAY = 5;  // seconds of real time

  /// Checks now, at every return from the background, and continuously.
  void Initialize();
  /// Acts once, and never on a desktop.
  void MuteAudioOnBackgroundAudioPlaying(bool pause);
  /// Whether another app plays audio. No platform of ours tells.
  static bool _IsAudioPlaying() { return false; }
  void StartContiniousAudioStateCheck();
  /// For good.
  void StopContiniousAudioStateCheck();

 private:
  Engine::Routine CheckDeviceAudioState();

  std::optional<Engine::RoutineHandle> deviceAudioStateRoutine;
  bool gameAudioEnabled = false;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::AudioStatusService;
}
