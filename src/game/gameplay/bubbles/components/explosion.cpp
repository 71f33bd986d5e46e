#include "game/gameplay/bubbles/components/explosion.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/hex_circle.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Audio::AudioActionNames, Audio::PlaySound;
using Engine::Listen;
using Direction = RackHexField::Direction;
ENGINE_REGISTER(BubbleComponentExplosionBaseData, BubbleComponentFireBallData, BubbleComponentLineBlastData,
                BubbleComponentFireBall, BubbleComponentLineBlast);

// ---- a blast

void BubbleComponentFireBallExplosion::Initialize(const IBubble& bubble, int radius,
                                                  BubbleTemplatesPool& effectPool, Effects effects) {
  kind = bubble.Type();
  explosionRadius = radius;
  pool = &effectPool;
  specialFXToBePlayedOnExplosion = effects.blast;
  DespawnIdleEffect();
  idlePfxParent = &bubble.BubbleObject();
  idlePfx = pool->GetSpecialPFX(effects.idle, idlePfxParent->GetTransform().Position());
  if (idlePfx) idlePfx->Object().SetParent(idlePfxParent.Get());
}

void BubbleComponentFireBallExplosion::DespawnIdleEffect() {
  // An effect that has ended may already serve another bubble.
  if (idlePfx && idlePfx->Object().Parent() == idlePfxParent.Get()) idlePfx->Despawn();
  idlePfx = nullptr;
}

static void PlayExplosionSound(BubbleType kind) {
  switch (kind) {
    case BubbleType::FireBall:
    case BubbleType::PowerupFireBall: return PlaySound(AudioActionNames::PlayPowerUpFireBallExplosionSound);
    case BubbleType::SpecialPowerFireBall: return PlaySound(AudioActionNames::PlaySpecialPowerExplosionSound);
    case BubbleType::ClusterBomb:
    case BubbleType::ClusterBombRackVariant1:
    case BubbleType::ClusterBombRackVariant2:
    case BubbleType::ClusterBombRackVariant3:
    case BubbleType::LineBlast: return PlaySound(AudioActionNames::PlayPowerUpClusterBombExplosionSound);
    default: return;
  }
}

/// Destroys all bubbles around `center`, up to explosionRadius.
void BubbleComponentFireBallExplosion::Explode(RackHexField& center, Options options) {
  DespawnIdleEffect();
  pool->GetSpecialPFX(specialFXToBePlayedOnExplosion, center);  // also shows the effect
  for (RackHexField& field : HexCircle::Filled(center, explosionRadius)) {
    const bool destroyed = field.DestroyBubble(/*triggerMatchedParticles=*/false);
    if (explosionRadius >= 3 && &field != &center && (destroyed || options.explodeEmptyFields))
      pool->GetSpecialPFX(specialFXToBePlayedOnExplosion, field);  // one effect can't fill such an area
  }
  OnExploded.CallListeners(&center);
  PlayExplosionSound(options.soundOf == BubbleType::None ? kind : options.soundOf);
}

// ---- when it goes off

void BubbleComponentExplosionBase::Created() {
  BubbleComponent::Created();
  bubble->OnNotificationAfterBubbleWasPlacedInNeighbourHood().RegisterListener(
      Listen<&BubbleComponentExplosionBase::NeighbourPlaced>(this));
  bubble->OnAboutToBeDestroyed().RegisterListener(
      Listen<&BubbleComponentExplosionBase::AboutToBeDestroyed>(this));
  bubble->OnClear().RegisterListener(Listen<&BubbleComponentExplosionBase::Clear>(this));
  bubble->AddImpactInfoProvider(this);
}

void BubbleComponentExplosionBase::Initialize() {
  explosion.Initialize(*bubble, Data().ExplosionRadius(), gameplayService->BubblePool(), Effects());
  currentState = States::Idle;
}

void BubbleComponentExplosionBase::NeighbourPlaced(RackHexField* parent, RackHexField* neighbour) {
  if (neighbour && neighbour->CurrentBubbleJustSpawned()) return;
  if (currentState == States::Idle && parent) StartCooking(parent);
}

void BubbleComponentExplosionBase::StartCooking(RackHexField* field) {
  currentState = States::Cooking;
  parentHexField = field;
  cookingTimeOnRack.Start();
  gameplayService->BubblePool().GetSpecialPFX(specialFXWhileCooking, *field);  // also shows the effect
  KeepTurnWaitingUntil(*field, [this] { return IsDoneCooking(); });
}

/// Called by the rack in each frame after StartCooking, until it returns true. Despite its name, also lets
/// the bubble explode when the cooking time has ended.
bool BubbleComponentExplosionBase::IsDoneCooking() {
  if (currentState != States::Cooking) return true;  // the explosion in an earlier frame has ended this state
  if (cookingTimeOnRack.JustEnded()) {
    currentState = States::Exploding;
    Explode();
    currentState = States::Idle;
  }
  return false;
}

BubbleComponentFireBallExplosion::Effects BubbleComponentFireBall::Effects() const {
  return {idlePFX, bubble->WasPlacedOnRackSinceStart() ? fxToBePlacedIfFireBallGotPlacedOnRack
                                                       : BubbleComponentExplosionBase::Effects().blast};
}

// ---- along a row

void BubbleComponentLineBlast::Explode() {
  leftField = parentHexField->Neighbour(Direction::Left);
  rightField = parentHexField->Neighbour(Direction::Right);
  explosionDelay.Start();
  KeepTurnWaitingUntil(*parentHexField, [this] { return IsDoneExploding(); });
  explosion.Explode(*parentHexField, {.soundOf = BubbleType::LineBlast});
}

/// Called by the rack in each frame. Explodes the next field on each side after each delay. Returns true when
/// both sides have reached the edge of the rack. Until then, the turn waits.
bool BubbleComponentLineBlast::IsDoneExploding() {
  if (!leftField && !rightField) return true;
  if (!explosionDelay.Ended()) return false;
  explosionDelay.Restart();
  auto explodeAndAdvance = [this](RackHexField*& field, Direction direction) {
    if (!field) return;
    explosion.Explode(*field, {.soundOf = BubbleType::LineBlast});
    field = field->Neighbour(direction);
  };
  explodeAndAdvance(leftField, Direction::Left);
  explodeAndAdvance(rightField, Direction::Right);
  return false;
}

}  // namespace QIV::Gameplay::BubbleComponents
