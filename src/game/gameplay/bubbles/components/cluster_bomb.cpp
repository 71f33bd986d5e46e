#include "game/gameplay/bubbles/components/cluster_bomb.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/hex_circle.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;
ENGINE_REGISTER(BubbleComponentClusterBombData, BubbleComponentClusterBomb);

void BubbleComponentClusterBomb::Describe(Engine::Description<BubbleComponentClusterBomb>& d) {
  using B = BubbleComponentClusterBomb;
  d.Base<BubbleComponent>()
      .FieldsFromSameObject<&B::fireBallComponent>()
      .Fields<&B::swarmLerperForSplinterParticlesSettings, &B::splinterPFX, &B::splinterExplosionPFX,
              &B::splinterExplosionIdlePFX, &B::delayInbetweenExplosionsAndSplintersFlying>();
}

void BubbleComponentClusterBomb::Created() {
  BubbleComponent::Created();
  using B = BubbleComponentClusterBomb;
  bubble->OnBubbleWasPlacedInRackAfterCollision().RegisterListener(
      Listen<&B::BubbleWasPlacedInRackAfterCollision>(this));
  bubble->OnNotificationAfterBubbleWasPlacedInNeighbourHood().RegisterListener(
      Listen<&B::NeighbourPlaced>(this));
  bubble->OnClear().RegisterListener(Listen<&B::BubbleCleared>(this));
  fireBallComponent->OnExploded().RegisterListener(Listen<&B::FireBallExploded>(this));
}

void BubbleComponentClusterBomb::Initialize() {
  bubble->OnLerpedToParentHexField().RegisterListener(
      Listen<&BubbleComponentClusterBomb::LerpedToParentHexField>(this));
  explosion.Initialize(*bubble, Data().ExplosionRadius(), gameplayService->BubblePool(),
                       {.idle = splinterExplosionIdlePFX, .blast = splinterExplosionPFX});
  currentState = States::Idle;
}

// ---- up to the first blast

/// Starts the sequence of the bomb's blast and its splinters. The turn waits until it has ended.
void BubbleComponentClusterBomb::StartSequence(RackHexField& field) {
  currentState = States::BubbleLerpingIntoPosition;
  parentHexField = &field;
  KeepTurnWaitingUntil(field, [this] { return EffectFinished(); });
}

void BubbleComponentClusterBomb::BubbleWasPlacedInRackAfterCollision() {
  if (currentState == States::Idle && bubble->ParentHexField()) StartSequence(*bubble->ParentHexField());
}

void BubbleComponentClusterBomb::LerpedToParentHexField(IBubble*) {
  if (currentState != States::BubbleLerpingIntoPosition) return;
  currentState = States::ExplosionIsCooking;
  fireBallComponent->StartCooking(parentHexField);
}

void BubbleComponentClusterBomb::NeighbourPlaced(RackHexField* parent, RackHexField* neighbour) {
  if (!neighbour || neighbour->CurrentBubbleJustSpawned()) return;
  if (currentState == States::Uninitialized) Engine::Log::Error("Bubble was not initialized!");
  if (currentState != States::Idle) return;
  StartSequence(*parent);
  LerpedToParentHexField(/*bubble=*/nullptr);  // the bomb is in its field already, so it starts to cook
}

/// Also called when another blast destroys the bomb and thereby sets off its fireball.
void BubbleComponentClusterBomb::FireBallExploded(RackHexField* field) {
  if (currentState == States::Idle) StartSequence(*field);
  if (currentState != States::BubbleLerpingIntoPosition && currentState != States::ExplosionIsCooking) return;
  currentState = States::SplintersDelayed;
  delayInbetweenExplosionsAndSplintersFlying.Start();
}

/// Called by the rack in each frame. Sends the splinters when their time has come. The turn waits until this
/// function returns true.
bool BubbleComponentClusterBomb::EffectFinished() {
  if (currentState == States::Uninitialized) {
    Engine::Log::Error("Uninitialized ClusterBomb");
    return true;  // otherwise, the turn would wait for ever
  }
  if (currentState == States::SplintersDelayed && delayInbetweenExplosionsAndSplintersFlying.Ended())
    SendSplinters();
  return currentState == States::Idle;
}

// ---- splinters

/// Lets a splinter fly to each of several random bubbles around the bomb.
void BubbleComponentClusterBomb::SendSplinters() {
  currentState = States::SplintersAreFlying;
  SpawnSwarm();
  HexCircle reachableFields =
      HexCircle::Hollow(*parentHexField, Data().SplinterHitRadiusMin(), Data().SplinterHitRadiusMax());
  const std::function<bool(const RackHexField&)> isTarget = [](const RackHexField& field) {
    return field.CurrentBubble() && !field.CurrentBubble()->IsProxy();
  };
  const int targetCount = reachableFields.SelectRandomFieldsInRange(Data().SplinterAmount(), isTarget);
  lerpingSplinters = targetCount;  // one splinter for each target
  while (reachableFields.MoveToNextSelectedRandomField()) SendSplinterTo(reachableFields.Current());
  EndIfAllHaveLanded();  // in case no splinter is flying
}

/// The swarm moves the splinters, and calls SplinterLanded for each of them.
void BubbleComponentClusterBomb::SpawnSwarm() {
  swarm = &gameplayService->BubblePool().SwarmLerperPool()->Spawn();
  swarm->SwitchSettings(swarmLerperForSplinterParticlesSettings);
  swarm->OnTransformReachedTarget.RegisterListener(Listen<&BubbleComponentClusterBomb::SplinterLanded>(this));
  swarm->Activate();
}

/// Lets a splinter fly from the bomb to the target. SplinterLanded is called with the splinter's effect and
/// with the target.
void BubbleComponentClusterBomb::SendSplinterTo(RackHexField& target) {
  const Engine::Vec3 bombPosition = parentHexField->GetTransform().Position();
  auto* effect = gameplayService->BubblePool().GetSpecialPFX(splinterPFX, bombPosition);
  if (!effect)  // nothing can fly, so the splinter lands at once
    return SplinterLanded(/*object=*/nullptr, /*effect=*/nullptr, &target);
  const Engine::Vec2 towardsTarget(target.GetTransform().Position() - bombPosition);
  swarm->AddToSwarmAndLerp(&effect->Object(), /*reference1=*/effect, /*reference2=*/&target,
                           /*target=*/&target.Object(), /*burstDirection=*/towardsTarget);
}

void BubbleComponentClusterBomb::SplinterLanded(Engine::SceneObject*, Engine::Tracked* effect,
                                                Engine::Tracked* field) {
  if (auto* item = dynamic_cast<Vexo::PoolSystem::ScenePoolItem*>(effect)) item->Despawn();
  if (currentState != States::SplintersAreFlying) return;
  explosion.Explode(dynamic_cast<RackHexField&>(*field));
  Audio::PlaySound(Audio::AudioActionNames::PlayPowerUpClusterBombSpliterExplosionSound);
  --lerpingSplinters;
  if (effect) EndIfAllHaveLanded();  // without an effect, SendSplinters is still running, and checks this
}

void BubbleComponentClusterBomb::EndIfAllHaveLanded() {
  if (lerpingSplinters == 0 && currentState == States::SplintersAreFlying) ReturnSwarmToPool();
}

/// Called when the bubble returns to its pool, and again at the end of the level.
void BubbleComponentClusterBomb::BubbleCleared() {
  explosion.DespawnIdleEffect();
  if (currentState == States::SplintersAreFlying) ReturnSwarmToPool();
}

void BubbleComponentClusterBomb::ReturnSwarmToPool() {
  currentState = States::Idle;
  // Calls SplinterLanded for splinters that are still flying. In the state Idle, they vanish without a blast.
  swarm->Deactivate(/*fireReachedTargetEventForStillActiveSwarmElements=*/true);
  swarm->OnTransformReachedTarget.DeregisterListener(
      Listen<&BubbleComponentClusterBomb::SplinterLanded>(this));
  swarm->Despawn();
}

}  // namespace QIV::Gameplay::BubbleComponents
