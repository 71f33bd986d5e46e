#include "game/gameplay/bubbles/components/fragile_neighbour.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentFragileNeighbourData, BubbleComponentFragileNeighbour);

void BubbleComponentFragileNeighbour::Describe(Engine::Description<BubbleComponentFragileNeighbour>& d) {
  using Self = BubbleComponentFragileNeighbour;
  d.Base<BubbleComponent>()
      .Fields<&Self::maxHealth, &Self::noDamageFromMatchedBubbles, &Self::damageTakenPFX,
              &Self::visualOverlay, &Self::destructionDelay, &Self::animationDelay,
              &Self::isUsingMultiStageHiding, &Self::suicideDelayingComponents>();
}

void BubbleComponentFragileNeighbour::Created() {
  using Self = BubbleComponentFragileNeighbour;
  BubbleComponent::Created();
  // A hit can break this bubble. But these components of the same bubble react to the hit first, and then
  // call SuicideDelayEnded. They may also save the bubble from breaking.
  for (const auto& component : suicideDelayingComponents)
    component->OnSuicideDelayNoLongerNeeded().RegisterListener(Listen<&Self::SuicideDelayEnded>(this));
  bubble->OnNotificationAfterBubbleWasPlacedInNeighbourHood().RegisterListener(
      Listen<&Self::NeighbourPlaced>(this));
  bubble->OnClear().RegisterListener(Listen<&Self::Clear>(this));
  bubble->OnDroppedOutOfScreenWithReference().RegisterListener(Listen<&Self::BubbleFellOffScreen>(this));
  bubble->OnAboutToBeDestroyed().RegisterListener(Listen<&Self::AboutToBeDestroyed>(this));
}

void BubbleComponentFragileNeighbour::Initialize() {
  animationDelay.Reset(/*restartDirectly=*/false);
  turnWaits = isSavedFromNextHit = false;
  currentState = States::Initialized;
  currentHealth = maxHealth;
  UpdateOverlay();
}

void BubbleComponentFragileNeighbour::Clear() {
  // animationDelay runs on, as the turn still waits for it.
  destructionDelay.Reset(/*restartDirectly=*/false);
  currentState = States::Initialized;
}

/// Called when a bubble has landed beside this one. This bubble then takes damage. But if it has components
/// that react first, for example by sucking in the other bubble, the damage waits for them.
void BubbleComponentFragileNeighbour::NeighbourPlaced(RackHexField* ownField, RackHexField* newcomerField) {
  if (!newcomerField || !IsDamagedBy(*newcomerField)) return;
  const bool othersReactFirst = !suicideDelayingComponents.empty();
  if (othersReactFirst)
    currentState = States::SuicideDelayed;  // UpdateDamage takes the damage when they have finished
  else
    TakeDamage();
  KeepTurnWaitingForDamage(*ownField);
}

/// The turn waits until the bubble has taken the damage and shown it.
void BubbleComponentFragileNeighbour::KeepTurnWaitingForDamage(RackHexField& ownField) {
  if (turnWaits) return;  // it already waits for an earlier hit
  turnWaits = true;
  KeepTurnWaitingUntil(ownField, [this] {
    UpdateDamage();
    return DamageAnimationFinished();
  });
}

/// A shot damages only the first bad bubble that it touches. After that, this bad bubble marks the shot, so
/// that the others beside it take no damage.
static bool HasHitAnotherBadBubble(const RackHexField& newcomerField) {
  IBubble* newcomer = newcomerField.CurrentBubble();
  if (!newcomer) return false;  // the shot has already popped, and its mark has gone with it
  return std::ranges::count(newcomer->AffectedByHazards(), BubbleType::BadBubble) > 0;
}

/// Whether the bubble that has landed in this field damages this one.
bool BubbleComponentFragileNeighbour::IsDamagedBy(const RackHexField& newcomerField) const {
  if (newcomerField.CurrentBubbleJustSpawned()) return false;
  if (noDamageFromMatchedBubbles && newcomerField.CurrentBubbleJustMatched()) return false;
  if (bubble->Type() == BubbleType::BadBubble && HasHitAnotherBadBubble(newcomerField)) return false;
  return true;
}

void BubbleComponentFragileNeighbour::SuicideDelayEnded(bool commitSuicide, RackHexField*,
                                                        ISuicideDelayingComponent*) {
  if (!commitSuicide && currentState == States::SuicideDelayed) isSavedFromNextHit = true;
}

/// Takes a hit point. The bubble breaks when it has none left, unless another of its components saves it.
void BubbleComponentFragileNeighbour::TakeDamage() {
  currentHealth = std::max(0, currentHealth - 1);
  UpdateOverlay();
  FirePFX();
  animationDelay.Restart();
  const bool breaks = currentHealth == 0 && !isSavedFromNextHit;
  isSavedFromNextHit = false;  // this was the hit
  if (breaks)
    StartBreaking();
  else
    ShowCrack();
}

void BubbleComponentFragileNeighbour::ShowCrack() {
  currentState = States::SuicidePrevented;
  Audio::PlaySound(Audio::AudioActionNames::PlayBubbleCracksSound);
  OnNeedsAnimation.CallListeners({BubbleEvent::OnWoodbubbleGetsDamaged});
}

/// The bubble is destroyed a little later, when destructionDelay has ended.
void BubbleComponentFragileNeighbour::StartBreaking() {
  currentState = States::CommitingSuicide;
  destructionDelay.Restart();
  Audio::PlaySound(Audio::AudioActionNames::PlayBubbleBreaksSound);
  OnNeedsAnimation.CallListeners({BubbleEvent::OnDestroy});
}

/// Whether the turn can go on after a hit.
bool BubbleComponentFragileNeighbour::DamageAnimationFinished() {
  const bool isDamageDelayed = currentState == States::SuicideDelayed;
  turnWaits = isDamageDelayed || animationDelay.Running() || destructionDelay.Running();
  return !turnWaits;
}

/// Whether the damage of a hit still waits for other components of this bubble. They may react to the new
/// neighbour first, for example suck it in.
bool BubbleComponentFragileNeighbour::MustDamageWait() const {
  return currentState == States::SuicideDelayed &&
         std::ranges::any_of(suicideDelayingComponents,
                             [](const auto& component) { return component->IsDelayingSuicide(); });
}

/// Called in each frame after a hit. Takes damage that was delayed, and destroys a broken bubble when its
/// time has come.
void BubbleComponentFragileNeighbour::UpdateDamage() {
  if (MustDamageWait()) return;
  if (currentState == States::SuicideDelayed) TakeDamage();
  if (!destructionDelay.JustEnded()) return;
  if (RackHexField* field = bubble->ParentHexField()) field->DestroyBubble(/*triggerMatchedParticles=*/false);
}

void BubbleComponentFragileNeighbour::UpdateOverlay() {
  for (std::size_t health = 0; health < visualOverlay.size(); ++health)
    if (auto& overlay = visualOverlay[health])
      overlay->SetActive(!isUsingMultiStageHiding || static_cast<int>(health) == currentHealth);
}

void BubbleComponentFragileNeighbour::FirePFX() {
  const auto health = static_cast<std::size_t>(currentHealth);
  if (health < damageTakenPFX.size()) ShowEffect(damageTakenPFX[health]);
}

}  // namespace QIV::Gameplay::BubbleComponents
