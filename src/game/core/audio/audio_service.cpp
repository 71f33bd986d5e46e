/*
 * Passes audio actions to the engine by name, with one switch for sound effects and one for music.
 */
#include "game/core/audio/audio_service.h"

#include "engine/audio/audio.h"
#include "game/core/service_locator.h"

namespace Vexo::Audio {

ENGINE_REGISTER(AudioService);

void AudioService::PlaySound(PlayAudioAction action) {
  if (sfxIsEnabled) Engine::Audio::Fire(action.name);
}
void AudioService::PlayMusic(PlayAudioAction action) {
  if (musicIsEnabled) Engine::Audio::Fire(action.name);
}
// Checks no flag, so that something already playing can still be stopped after its switch is
// turned off.
void AudioService::StopSound(StopAudioAction action) { Engine::Audio::Fire(action.name); }

void AudioService::EnableMusic(bool enabled) {
  musicIsEnabled = enabled;
  Engine::Audio::SetMuted(MusicBus, !enabled);
}
void AudioService::EnableSFX(bool enabled) {
  sfxIsEnabled = enabled;
  // Sound effects use two buses, so both must follow the one flag.
  Engine::Audio::SetMuted(UIBus, !enabled);
  Engine::Audio::SetMuted(ActionBus, !enabled);
}

void PlaySound(PlayAudioAction action) {
  // Without a registered service, the request is dropped silently.
  if (IAudioService* service = ServiceLocator::GetAudioService()) service->PlaySound(action);
}

}  // namespace Vexo::Audio
