/*
 * Keeps the state that powers and power-ups share, and announces their end through OnFinished.
 * Inject has to come before Initialize, which already uses the service. Activate and Deactivate do
 * nothing while the state is Uninitalized.
 */
#include "game/gameplay/powers/special_bubble.h"

#include "game/core/audio/audio_action_names.h"

namespace QIV::Gameplay {

using Audio::AudioActionNames, Audio::PlaySound;

void SpecialBubble::Inject(ILauncherForSpecialBubble& levelLauncher, IGameplayService& service) {
  launcher = &levelLauncher;
  gameplayService = &service;
}

void SpecialBubble::Initialize() {
  gameplayService->OnLevelEnded().RegisterListener(Engine::Listen<&SpecialBubble::LevelEnded>(this));
  currentState = States::Initalized;
}

void SpecialBubble::Activate() {
  if (!Initialized()) return;
  PlaySound(AudioActionNames::PlayPowerUpActivatedSound);
  currentState = States::Active;
}

void SpecialBubble::Deactivate() {
  if (!Initialized()) return;
  // Listeners still see the old state, which changes only after this call.
  OnFinished.CallListeners();
  currentState = States::Inactive;
}

/// Deactivates a special bubble that is active now, and does nothing otherwise.
void SpecialBubble::Abort() {
  if (currentState == States::Active) Deactivate();
}

void SpecialBubble::Clear() {
  // Has to precede OnFinished.Clear(), or the listeners wouldn't hear of the end.
  Deactivate();
  OnFinished.Clear();
  currentState = States::Initalized;
}

void SpecialBubble::LevelEnded(bool) { Abort(); }

}  // namespace QIV::Gameplay
