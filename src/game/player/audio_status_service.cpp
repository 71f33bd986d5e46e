#include "game/player/audio_status_service.h"

#include "engine/system/clock.h"
#include "game/core/app.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/i_game_service.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/player/user_service/user_service.h"

namespace com::kvib::qiv::service {

namespace {
using Actions = QIV::Audio::AudioActionNames;
// Despite their names, these actions stop the music.
constexpr auto stopLevelMusic = Actions::PauseBubbleShooterBackgroundMusic,
               stopIslandMusic = Actions::PauseMetagameBackgroundMusic;

/// Plays the music of the level or, between levels, that of the island.
void StartBackgroundMusic(Vexo::Audio::IAudioService& audio) {
  const auto* game = QIV::ServiceLocator::GetGameService();
  if (!game || !QIV::ServiceLocator::GetMetagameService()) return;
  audio.PlayMusic(Actions::InitializeMusic);  // so far, content has no sound for this event
  if (game->IsMetagameActive()) {
    audio.PlayMusic(Actions::PlayMetagameBackgroundMusic);
    audio.StopSound(stopLevelMusic);
  } else {
    audio.PlayMusic(Actions::PlayBubbleShooterBackgroundMusic);
    audio.StopSound(stopIslandMusic);
  }
}
}  // namespace

void AudioStatusService::Initialize() {
  TryToEnableAudio();
  Vexo::App::OnApplicationPauseEvent().RegisterListener(
      Engine::Listen<&AudioStatusService::MuteAudioOnBackgroundAudioPlaying>(this));
  StartContiniousAudioStateCheck();
}

void AudioStatusService::MuteAudioOnBackgroundAudioPlaying(bool pause) {
  if (!pause) TryToEnableAudio();
}

/// On phones, turns on the sound and the music that the player's settings allow. Does nothing if the
/// AudioService isn't ready yet, or this has worked before.
void AudioStatusService::TryToEnableAudio() {
  const auto& user = QIV::Backend::UserService::Instance();
  auto* audio = QIV::ServiceLocator::GetAudioService();
  const bool isPhone = user.DeviceOs == "android" || user.DeviceOs == "ios";
  if (!isPhone || !audio || gameAudioEnabled) return;
  gameAudioEnabled = true;
  audio->EnableSFX(user.PlaySFX);
  audio->EnableMusic(user.PlayMusic);
  StartBackgroundMusic(*audio);
}

void AudioStatusService::StartContiniousAudioStateCheck() {
  auto* routines = QIV::ServiceLocator::GetRoutineService();
  if (routines && !deviceAudioStateRoutine)
    deviceAudioStateRoutine = routines->StartRoutine(CheckDeviceAudioState());
}

/// deviceAudioStateRoutine stays set, so the check can't be started again.
void AudioStatusService::StopContiniousAudioStateCheck() {
  auto* routines = QIV::ServiceLocator::GetRoutineService();
  if (routines && deviceAudioStateRoutine) routines->StopRoutine(*deviceAudioStateRoutine);
}

/// Tries every few seconds to turn on the game's audio, as the AudioService may not be ready yet. Ends when
/// this has worked.
Engine::Routine AudioStatusService::CheckDeviceAudioState() {
  while (!gameAudioEnabled) {
    // Count real time. Engine::Seconds would wait for game time.
    const std::int64_t nextCheck =
        Engine::Clock::BootMilliseconds() + static_cast<int>(DEVICE_AUDIOSTATE_CHECK_DELAY * 1000);
    while (Engine::Clock::BootMilliseconds() < nextCheck) co_await Engine::NextFrame();
    TryToEnableAudio();
  }
}

}  // namespace com::kvib::qiv::service
