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

void PowerUp::Initialize() {
  gameplayService->OnPowerUpIsRequired().RegisterListener(Listen<&PowerUp::Required>(this));
  gameplayService->OnPowerUpGotRemoved().RegisterListener(Listen<&PowerUp::GotRemoved>(this));
  gameplayService->OnPowerUpPutBack().RegisterListener(Listen<&PowerUp::PutBack>(this));
  SpecialBubble::Initialize();
}

void PowerUp::Deactivate() {
  if (!Initialized()) return;
  launcher->OnLaunched().DeregisterListener(Listen<&PowerUp::Launched>(this));
  SpecialBubble::Deactivate();
}

void PowerUp::Clear() {
  OnFinished.Clear();
  SpecialBubble::Clear();
  ForgetBubble();
}

void PowerUp::Required(PowerUpRequest request) {
  if (request.type != itemType) return;
  Activate();
  ForgetBubble();
  powerUpBubble = gameplayService->BubblePool().GetBubble(&powerUpBubbleData).bubble;
  Engine::Require(bool(powerUpBubble), "the pool has no bubble for this power-up");
  launcher->SpecialBubbleOverride(
      powerUpBubble.Get(),
      {.shootThree = shootThree, .showOnlyFirstSlot = true, .isTapped = request.isTapped});
  powerUpBubble->OnDespawnedWithReference().RegisterListener(Listen<&PowerUp::BubbleDespawned>(this));
  launcher->OnLaunched().RegisterListener(Listen<&PowerUp::Launched>(this));
}

void PowerUp::GotRemoved(QIV::ItemType type) {
  if (type == itemType) Deactivate();
}

void PowerUp::PutBack(QIV::ItemType type) {
  // Does nothing if another bubble is loaded, because SpecialBubbleAbort would remove that one.
  if (type != itemType || currentState != States::Active) return;
  currentState = States::Inactive;
  launcher->OnLaunched().DeregisterListener(Listen<&PowerUp::Launched>(this));
  launcher->SpecialBubbleAbort();
  ForgetBubble();
}

void PowerUp::BubbleDespawned(IBubble*) {
  ForgetBubble();
  OnPowerUpBubbleDespawned.CallListeners();
}

void PowerUp::ForgetBubble() {
  if (powerUpBubble)
    powerUpBubble->OnDespawnedWithReference().DeregisterListener(Listen<&PowerUp::BubbleDespawned>(this));
  powerUpBubble = nullptr;
}

}  // namespace QIV::Gameplay
