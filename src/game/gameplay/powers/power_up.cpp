#include "game/gameplay/powers/power_up.h"

#include "game/gameplay/bubbles/bubble_templates_pool.h"

namespace QIV::Gameplay {

void PowerUp::Describe(Engine::Description<PowerUp>& d) {
  d.Base<SpecialBubble>().Fields<&PowerUp::itemType, &PowerUp::powerUpBubbleData, &PowerUp::shootThree>();
}

void AllPowerUps::Describe(Engine::Description<AllPowerUps>& d) {
  d.Base<Resource>().Fields<&AllPowerUps::powerUps>();
}

using Engine::Listen;
ENGINE_REGISTER(PowerUp, AllPowerUps);

/// These events are called for every power-up. Each reacts only to its own type.
void PowerUp::Initialize() {
  gameplayService->OnPowerUpIsRequired().RegisterListener(Listen<&PowerUp::LoadBubble>(this));
  gameplayService->OnPowerUpGotRemoved().RegisterListener(Listen<&PowerUp::DeactivateAfterUse>(this));
  gameplayService->OnPowerUpPutBack().RegisterListener(Listen<&PowerUp::TakeBubbleBack>(this));
  SpecialBubble::Initialize();
}

void PowerUp::Deactivate() {
  if (!Initialized()) return;
  launcher->OnLaunched().DeregisterListener(Listen<&PowerUp::AnnounceUse>(this));
  SpecialBubble::Deactivate();
}

void PowerUp::Clear() {
  OnFinished.Clear();  // or its listeners would charge the player for a power-up that wasn't used
  SpecialBubble::Clear();
  StopWatchingBubble();
}

/// Puts the power-up's bubble into the launcher, in front of the others.
void PowerUp::LoadBubble(PowerUpRequest request) {
  if (request.type != itemType) return;
  Activate();
  StopWatchingBubble();  // the bubble of an earlier use, if any
  powerUpBubble = gameplayService->BubblePool().GetBubble(&powerUpBubbleData).bubble;
  Engine::Require(bool(powerUpBubble), "the pool has no bubble for this power-up");
  launcher->SpecialBubbleOverride(
      powerUpBubble.Get(),
      {.shootThree = shootThree, .showOnlyFirstSlot = true, .buttonWasTapped = request.buttonWasTapped});
  powerUpBubble->OnDespawnedWithReference().RegisterListener(Listen<&PowerUp::BubbleDespawned>(this));
  launcher->OnLaunched().RegisterListener(Listen<&PowerUp::AnnounceUse>(this));
}

void PowerUp::DeactivateAfterUse(QIV::ItemType type) {
  if (type == itemType) Deactivate();
}

/// Called when the player doesn't want to use the loaded power-up after all.
void PowerUp::TakeBubbleBack(QIV::ItemType type) {
  // Does nothing if another bubble is loaded, because SpecialBubbleAbort would remove that one.
  if (type != itemType || currentState != States::Active) return;
  currentState = States::Inactive;
  launcher->OnLaunched().DeregisterListener(Listen<&PowerUp::AnnounceUse>(this));
  launcher->SpecialBubbleAbort();
  StopWatchingBubble();
}

void PowerUp::BubbleDespawned(IBubble*) {
  StopWatchingBubble();
  OnPowerUpBubbleDespawned.CallListeners();
}

void PowerUp::StopWatchingBubble() {
  if (powerUpBubble)
    powerUpBubble->OnDespawnedWithReference().DeregisterListener(Listen<&PowerUp::BubbleDespawned>(this));
  powerUpBubble = nullptr;
}

}  // namespace QIV::Gameplay
