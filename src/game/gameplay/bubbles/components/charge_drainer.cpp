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
  if (swarm) ReturnSwarmToPool();
  Initialize();
}

void BubbleComponentChargeDrainer::OtherComponentAttemptedBubbleDestruction(bool success) {
  if (success && currentState == States::Initialized) currentState = States::WaitingToDrain;
}

void BubbleComponentChargeDrainer::NeighbourPlaced(RackHexField* ownField, RackHexField* newcomerField) {
  if (!newcomerField || newcomerField->CurrentBubbleJustSpawned()) return;
  // A new bubble that was matched doesn't drain the bar. One that other components of this bubble have
  // destroyed does: OtherComponentAttemptedBubbleDestruction has set the state for it.
  const bool isGone = !newcomerField->CurrentBubble();
  const bool wasDestroyedByThisBubble = currentState == States::WaitingToDrain;
  if (isGone && !wasDestroyedByThisBubble) return;
  currentState = States::WaitingToDrain;
  if (turnWaits) return;
  turnWaits = true;
  KeepTurnWaitingUntil(*ownField, [this] { return DrainingFinished(); });
}

/// Called by the rack in each frame. Drains the charge bar at the first call. The turn waits until this
/// function returns true.
bool BubbleComponentChargeDrainer::DrainingFinished() {
  if (currentState == States::WaitingToDrain) Drain();
  turnWaits = currentState == States::Draining;
  if (!turnWaits)  // tells the bubble's other components that the hit may now destroy it
    onSuicideDelayNoLongerNeeded.CallListeners(/*commitSuicide=*/true, bubble->ParentHexField(), this);
  return !turnWaits;
}

/// Takes charge from the charge bar, and lets an effect fly from the bar to this bubble.
void BubbleComponentChargeDrainer::Drain() {
  currentState = States::Initialized;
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
  BubbleTemplatesPool& pool = gameplayService->BubblePool();
  auto* effect = pool.GetSpecialPFX(lerpingFromChargbarPFX, start);
  if (!effect) return;  // nothing to wait for
  // The swarm moves the effect. It only has this one element, and its own position doesn't matter.
  swarm = &pool.SwarmLerperPool()->Spawn(GetTransform().Position());
  swarm->SwitchSettings(lerperSettings);
  swarm->OnTransformReachedTarget.RegisterListener(
      Listen<&BubbleComponentChargeDrainer::LerperReachedTarget>(this));
  swarm->Activate();
  currentState = States::Draining;
  // LerperReachedTarget gets `effect` back, to despawn it.
  swarm->AddToSwarmAndLerp(&effect->Object(), /*reference1=*/effect, /*reference2=*/nullptr,
                           /*target=*/&Object());
}

void BubbleComponentChargeDrainer::LerperReachedTarget(Engine::SceneObject*, Engine::Tracked* effect,
                                                       Engine::Tracked*) {
  if (auto* item = dynamic_cast<Vexo::PoolSystem::ScenePoolItem*>(effect)) item->Despawn();
  if (currentState == States::Draining) ReturnSwarmToPool();
}

/// Ends the flight of the drain effect.
void BubbleComponentChargeDrainer::ReturnSwarmToPool() {
  // Deactivate calls LerperReachedTarget, which would call this function again in the state Draining.
  currentState = States::Initialized;
  Vexo::SwarmLerperAnimation& usedSwarm = *swarm;
  swarm = nullptr;
  usedSwarm.Deactivate(/*fireReachedTargetEvent=*/true);  // despawns an effect that is still flying
  usedSwarm.OnTransformReachedTarget.DeregisterListener(
      Listen<&BubbleComponentChargeDrainer::LerperReachedTarget>(this));
  usedSwarm.Despawn();
}

}  // namespace QIV::Gameplay::BubbleComponents
