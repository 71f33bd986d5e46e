#include "game/gameplay/bubbles/components/boss.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Audio::AudioActionNames, Audio::PlaySound;
using Engine::Listen;

ENGINE_REGISTER(BubbleComponentBossData, BubbleComponentBoss, BubbleComponentStagingData,
                BubbleComponentStaging);

// ---- the boss

void BubbleComponentBoss::Describe(Engine::Description<BubbleComponentBoss>& d) {
  using Self = BubbleComponentBoss;
  d.Base<BubbleComponent>()
      .FieldsFromSameObject<&Self::colorFaker, &Self::indestructibilityComponent>()
      .Fields<&Self::delayBeforeDestruction, &Self::animator, &Self::hitAnimationTrigger>();
}

void BubbleComponentBoss::Created() {
  using Self = BubbleComponentBoss;
  BubbleComponent::Created();
  // colorFaker gives the boss his colour, and compares it with each bubble that settles beside him.
  colorFaker->OnNewNeighbourWithMatchingColorWasAdded().RegisterListener(
      Listen<&Self::NewNeighbourWithMatchingColorWasAdded>(this));
  colorFaker->OnNewNeighbourWithNonMatchingColorWasAdded().RegisterListener(
      Listen<&Self::NewNeighbourWithNonMatchingColorWasAdded>(this));
  // An undefeated boss can't be destroyed. An attempt only makes him change his colour.
  indestructibilityComponent->OnPreventingDestruction.RegisterListener(
      Listen<&Self::ChangeBubbleColor>(this));
  // OrderOnBoss() lets this component act before the boss's spawner, as a defeated boss spawns nothing.
  bubble->OnResolveBubbleComponents().RegisterListener(Listen<&Self::ResolveBubbleComponents>(this),
                                                       OrderOnBoss());
}

void BubbleComponentBoss::Initialize() {
  currentState = States::BossIsInDaHouse;
  lastTurnColorChanged = -1;
  neighbourWithBubbleThatMatchedBoss = nullptr;
}

/// Called when a bubble of the boss's colour settles beside him. This defeats him, unless he has changed his
/// colour in the same turn.
void BubbleComponentBoss::NewNeighbourWithMatchingColorWasAdded(RackHexField* neighbour) {
  if (!IsUndefeated()) return;
  const bool hasJustChangedColour = lastTurnColorChanged == gameplayService->CurrentTurn();
  if (hasJustChangedColour) return;
  neighbourWithBubbleThatMatchedBoss = neighbour;
  currentState = States::BossGotMatched;
  PlayHitAnimation();
  OnNeedsAnimation.CallListeners({BubbleEvent::OnHitByBubble});
}

/// Called for each hit that can't defeat the boss, such as an explosion or a bubble of another colour. He
/// changes his colour, and shows that he is hurt.
void BubbleComponentBoss::ChangeBubbleColor() {
  if (!IsUndefeated()) return;  // an earlier hit has defeated him
  const int turn = gameplayService->CurrentTurn();
  const bool hasReactedThisTurn = lastTurnColorChanged == turn;
  if (hasReactedThisTurn) return;  // one shot can hit him several times, but he reacts only once
  lastTurnColorChanged = turn;
  PlaySound(AudioActionNames::BossColorChangedSound);
  TakeColorOfNextShot();
  PlayHitAnimation();
  OnNeedsAnimation.CallListeners({BubbleEvent::OnHurtBossBee});
}

/// Gives the boss the colour of the next coloured bubble in the launcher, if there is one.
void BubbleComponentBoss::TakeColorOfNextShot() {
  const ILauncher* launcher = gameplayService->Launcher();
  const BubbleColor next = launcher ? launcher->ColorOfNextShot() : BubbleColor::None;
  if (next != BubbleColor::None) colorFaker->ChangeColor(next);
}

void BubbleComponentBoss::PlayHitAnimation() const {
  if (animator && !hitAnimationTrigger.empty()) animator->SetTrigger(hitAnimationTrigger);
}

/// Called in each frame at the end of a turn. If the boss is defeated, plays his last animation, and then
/// destroys him.
void BubbleComponentBoss::ResolveBubbleComponents(RackHexField* field) {
  if (currentState == States::Uninitialized || IsUndefeated()) return;
  ContinueInNextFrame();  // the turn waits until the boss is destroyed
  if (currentState == States::BossGotMatched)
    StartLastAnimation();
  else if (IsPlayingLastAnimation() && delayBeforeDestruction.Ended())
    DestroyBoss(*field);
}

void BubbleComponentBoss::StartLastAnimation() {
  currentState = States::WaitingForMatch;  // for the end of his last animation
  OnNeedsAnimation.CallListeners({BubbleEvent::OnDestroy});
  PlaySound(AudioActionNames::BossDefeatedSound);
  delayBeforeDestruction.Restart();
}

/// Destroys the bubble that has defeated the boss, and then the boss.
void BubbleComponentBoss::DestroyBoss(RackHexField& field) {
  currentState = States::Destroyed;
  // Until now, he was protected, and DestroyBubble had no effect.
  indestructibilityComponent->SwitchDestructibility(/*indestructible=*/false);
  DestroyMatchingNeighbour();
  const Engine::Vec3 position = bubble->BubbleObject().GetTransform().Position();
  const bool isDestroyed = field.DestroyBubble(/*triggerMatchedParticles=*/true);
  if (!isDestroyed) return BecomeUndefeated();                      // another component has protected him
  gameplayService->BubblePool().GetMatchingPFX(*bubble, position);  // also shows the effect
}

void BubbleComponentBoss::DestroyMatchingNeighbour() {
  RackHexField* matchingNeighbour = neighbourWithBubbleThatMatchedBoss;
  neighbourWithBubbleThatMatchedBoss = nullptr;
  if (matchingNeighbour) matchingNeighbour->DestroyBubble(/*triggerMatchedParticles=*/true);
}

/// Called when another component has prevented the boss's destruction. He can then be defeated again.
void BubbleComponentBoss::BecomeUndefeated() {
  indestructibilityComponent->SwitchDestructibility(/*indestructible=*/true);
  currentState = States::BossIsInDaHouse;
}

// ---- his stage

BubbleComponentStaging::BubbleComponentStaging() { barrierFields.reserve(HexMath::columnsInEvenRows); }

void BubbleComponentStaging::Created() {
  using Self = BubbleComponentStaging;
  BubbleComponent::Created();
  bubble->OnAboutToBeDestroyed().RegisterListener(Listen<&Self::AboutToBeDestroyed>(this));
  bubble->OnResolveBubbleComponents().RegisterListener(Listen<&Self::ResolveBubbleComponents>(this),
                                                       OrderOnBoss());
}

void BubbleComponentStaging::Initialize() {
  barrierFields.clear();
  if (RackHexField* field = bubble->ParentHexField()) CreateBarrier(*field);
}

/// Fills a whole row above the boss with barrier bubbles.
void BubbleComponentStaging::CreateBarrier(RackHexField& bossField) {
  int row = bossField.Row() - Data().DistanceToBarrier();
  if (row < 0) {
    Engine::Log::Error(
        "Boss Bubble Barrier distance is too high and reaches out of the level. Capped to the top row.");
    row = 0;
  }
  for (int column = 0; column < HexMath::ColumnsOf(row); ++column)
    PlaceBarrierBubble(*bossField.Rack()->Item(column, row));
}

/// The signs |<| and |>| only make the message easy to find in a long log.
void BubbleComponentStaging::RemoveOverlappingBubble(RackHexField& field) {
  if (!field.CurrentBubble()) return;
  Engine::Log::Error(
      "|<|Dear Level Designer|>| the level contains a barrier that overlaps other bubbles, please fix");
  field.RemoveCurrentBubble();
}

void BubbleComponentStaging::PlaceBarrierBubble(RackHexField& field) {
  RemoveOverlappingBubble(field);
  const BubbleType type =
      Data().DeadlyBarrier() ? BubbleType::DeadlyBarrierBubble : BubbleType::BouncyBarrierBubble;
  rack->AssignNewBubble(&field,
                        gameplayService->BubblePool().GetBubble(type, /*position=*/{0, 0, 0}, &field).bubble,
                        SpawningState::Spawned);
  barrierFields.push_back(&field);
}

void BubbleComponentStaging::ResolveBubbleComponents(RackHexField*) {
  for (RackHexField* field : barrierFields)
    if (BubbleTypeExtension::IsBarrier(field->CurrentBubbleType()) && !field->ResolveBubbleComponents())
      return ContinueInNextFrame();
}

void BubbleComponentStaging::AboutToBeDestroyed(RackHexField*) {
  for (RackHexField* field : barrierFields)
    if (IBubble* piece = field->CurrentBubble())
      if (auto* barrier = piece->GetBubbleComponent<BubbleComponentBarrier>()) barrier->RemoveBarrier();
  barrierFields.clear();
}

}  // namespace QIV::Gameplay::BubbleComponents
