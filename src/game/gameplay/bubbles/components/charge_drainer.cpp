#include "game/gameplay/bubbles/components/charge_drainer.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/contracts/i_gameplay_ui.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentChargeDrainerData, BubbleComponentChargeDrainer);

void BubbleComponentChargeDrainer::Describe(Engine::Description<BubbleComponentChargeDrainer>& d) {
  using Self = BubbleComponentChargeDrainer;
  d.Base<BubbleComponent>()
      .Fields<&Self::drainPFX, &Self::lerpingFromChargbarPFX, &Self::lerperSettings,
              &Self::drainAmountInPercent>();
}

void BubbleComponentChargeDrainer::Created() {
  BubbleComponent::Created();
  bubble->OnNotificationAfterBubbleWasPlacedInNeighbourHood().RegisterListener(
      Listen<&BubbleComponentChargeDrainer::NeighbourPlaced>(this));
  bubble->OnClear().RegisterListener(Listen<&BubbleComponentChargeDrainer::Clear>(this));
  // Some components of this bubble destroy new neighbours, such as its spikes. They report each attempt.
  std::vector<IDestroyNewNeigbours*> destroyers;
  Object().FindAllInSubtree(destroyers, /*inactiveToo=*/true);
  for (IDestroyNewNeigbours* destroyer : destroyers)
    destroyer->OnAttemptedToDestroyNewNeigbour().RegisterListener(
        Listen<&BubbleComponentChargeDrainer::OtherComponentAttemptedBubbleDestruction>(this));
}

void BubbleComponentChargeDrainer::Initialize() {
  currentState = States::Initialized;
  turnWaits = false;
}

void BubbleComponentChargeDrainer::Clear() {
  if (effectMover) EndFlight();
  Initialize();
}

void BubbleComponentChargeDrainer::OtherComponentAttemptedBubbleDestruction(bool success) {
  if (success && currentState == States::Initialized) currentState = States::WaitingToDrain;
}

/// Called when a bubble has landed beside this one.
void BubbleComponentChargeDrainer::NeighbourPlaced(RackHexField* ownField, RackHexField* newcomerField) {
  if (!newcomerField || !CostsCharge(*newcomerField)) return;
  currentState = States::WaitingToDrain;
  if (turnWaits) return;  // the rack already calls DrainingFinished, for an earlier bubble
  turnWaits = true;
  KeepTurnWaitingUntil(*ownField, [this] { return DrainingFinished(); });
}

/// Whether the charge bar loses charge for the bubble that has landed in this field. If the bubble has popped
/// in a match, it costs nothing.
bool BubbleComponentChargeDrainer::CostsCharge(const RackHexField& newcomerField) const {
  if (newcomerField.CurrentBubbleJustSpawned()) return false;  // only shots cost charge
  const bool isStillThere = newcomerField.CurrentBubble();
  // Our spikes, for example, report this to OtherComponentAttemptedBubbleDestruction, which sets the state.
  const bool wasDestroyedByThisBubble = currentState == States::WaitingToDrain;
  return isStillThere || wasDestroyedByThisBubble;
}

/// Called by the rack in each frame while the turn waits. The first call drains the charge bar. The turn goes
/// on when this function returns true.
bool BubbleComponentChargeDrainer::DrainingFinished() {
  if (currentState == States::WaitingToDrain) Drain();
  turnWaits = currentState == States::Draining;  // while the drain effect flies
  if (turnWaits) return false;
  AllowDestructionOfBubble();
  return true;
}

/// The shot beside this bubble may destroy it, but only after the charge bar was drained. Tells the bubble's
/// other components that this is done.
void BubbleComponentChargeDrainer::AllowDestructionOfBubble() {
  onSuicideDelayNoLongerNeeded.CallListeners(/*commitSuicide=*/true, bubble->ParentHexField(), this);
}

/// Takes charge from the charge bar, and lets an effect fly from the bar to this bubble.
void BubbleComponentChargeDrainer::Drain() {
  currentState = States::Initialized;  // StartFlyingEffect changes it to Draining
  const IGameplayUI* ui = gameplayService->UI();
  const ICharger* charger = ui ? ui->Charger() : nullptr;
  if (charger && charger->Charged()) return;  // a full bar keeps its charge
  gameplayService->DrainCharger(drainAmountInPercent);
  Audio::PlaySound(Audio::AudioActionNames::PlayChargeIsDrainedSound);
  ShowEffect(drainPFX);  // on this bubble
  const Engine::Vec3 start = charger ? charger->WorldPosition() : GetTransform().Position();
  StartFlyingEffect(start);
}

/// Lets an effect fly from `start` to this bubble. The turn waits until it arrives.
void BubbleComponentChargeDrainer::StartFlyingEffect(Engine::Vec3 start) {
  flyingEffect = gameplayService->BubblePool().GetSpecialPFX(lerpingFromChargbarPFX, start);
  if (!flyingEffect) return;  // nothing to wait for
  SpawnEffectMover();
  currentState = States::Draining;
  // LerperReachedTarget would get the two references, but needs none.
  effectMover->AddToSwarmAndLerp(&flyingEffect->Object(), /*reference1=*/nullptr, /*reference2=*/nullptr,
                                 /*target=*/&Object());
}

/// A mover flies objects to their target. It calls LerperReachedTarget when they have arrived.
void BubbleComponentChargeDrainer::SpawnEffectMover() {
  effectMover = &gameplayService->BubblePool().SwarmLerperPool()->Spawn(GetTransform().Position());
  effectMover->SwitchSettings(lerperSettings);
  effectMover->OnTransformReachedTarget.RegisterListener(
      Listen<&BubbleComponentChargeDrainer::LerperReachedTarget>(this));
  effectMover->Activate();
}

/// Called when the drain effect has reached this bubble, or when the bubble leaves the rack before that.
/// Returns the effect to its pool, and also the object that has moved it.
void BubbleComponentChargeDrainer::EndFlight() {
  currentState = States::Initialized;
  if (flyingEffect) flyingEffect->Despawn();  // null if its object has been destroyed
  effectMover->OnTransformReachedTarget.DeregisterListener(
      Listen<&BubbleComponentChargeDrainer::LerperReachedTarget>(this));
  effectMover->Despawn();
  effectMover = nullptr;
}

}  // namespace QIV::Gameplay::BubbleComponents
