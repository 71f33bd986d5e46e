#include "game/gameplay/bubbles/components/fragile_neighbour.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentFragileNeighbourData, BubbleComponentFragileNeighbour);

/// Whether the new bubble has already hit another bad bubble, whose spikes have then marked it.
static bool HasHitBadBubble(IBubble& newcomer) {
  return std::ranges::count(newcomer.AffectedByHazards(), BubbleType::BadBubble) > 0;
}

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
  for (const auto& component : suicideDelayingComponents)
    component->OnSuicideDelayNoLongerNeeded().RegisterListener(Listen<&Self::SuicideDelayEnded>(this));
  bubble->OnNotificationAfterBubbleWasPlacedInNeighbourHood().RegisterListener(
      Listen<&Self::NeighbourPlaced>(this));
  bubble->OnClear().RegisterListener(Listen<&Self::Clear>(this));
  bubble->OnDroppedOutOfScreenWithReference().RegisterListener(Listen<&Self::BubbleFellOffScreen>(this));
  bubble->OnAboutToBeDestroyed().RegisterListener(Listen<&Self::BubbleGoes>(this));
}

void BubbleComponentFragileNeighbour::Initialize() {
  animationDelay.Reset(/*restartDirectly=*/false);
  turnWaits = mustSurviveHit = false;
  currentState = States::Initialized;
  currentHealth = maxHealth;
  UpdateOverlay();
}

void BubbleComponentFragileNeighbour::Clear() {
  // animationDelay runs on, as the turn still waits for it.
  destructionDelay.Reset(/*restartDirectly=*/false);
  currentState = States::Initialized;
}

/// Called when a bubble has landed beside this one. This bubble then takes damage, at once or a little later.
void BubbleComponentFragileNeighbour::NeighbourPlaced(RackHexField* ownField, RackHexField* newcomerField) {
  if (!newcomerField || newcomerField->CurrentBubbleJustSpawned()) return;
  if (noDamageFromMatchedBubbles && newcomerField->CurrentBubbleJustMatched()) return;
  // If the new bubble touches several bad bubbles, only the first of them takes damage.
  const bool isBadBubble = bubble->Type() == BubbleType::BadBubble;
  IBubble* newcomer = newcomerField->CurrentBubble();
  if (isBadBubble && newcomer && HasHitBadBubble(*newcomer)) return;
  // Other components of this bubble may still react to the new neighbour, so the damage waits for them.
  if (suicideDelayingComponents.empty())
    TakeDamage();
  else
    currentState = States::SuicideDelayed;
  if (turnWaits) return;  // for an earlier hit
  turnWaits = true;
  KeepTurnWaitingUntil(*ownField, [this] { return DamageAnimationFinished(); });
}

void BubbleComponentFragileNeighbour::SuicideDelayEnded(bool commitSuicide, RackHexField*,
                                                        ISuicideDelayingComponent*) {
  if (!commitSuicide && currentState == States::SuicideDelayed) mustSurviveHit = true;
}

/// Takes a hit point. The bubble breaks when it has none left, unless another of its components prevents
/// that.
void BubbleComponentFragileNeighbour::TakeDamage() {
  currentHealth = std::max(0, currentHealth - 1);
  UpdateOverlay();
  FirePFX();
  animationDelay.Restart();
  const bool survives = mustSurviveHit || currentHealth > 0;
  mustSurviveHit = false;  // SuicideDelayEnded sets this for one hit only
  if (survives) {
    currentState = States::SuicidePrevented;
    Audio::PlaySound(Audio::AudioActionNames::PlayBubbleCracksSound);
    OnNeedsAnimation.CallListeners({BubbleEvent::OnWoodbubbleGetsDamaged});
  } else {
    currentState = States::CommitingSuicide;
    destructionDelay.Restart();
    Audio::PlaySound(Audio::AudioActionNames::PlayBubbleBreaksSound);
    OnNeedsAnimation.CallListeners({BubbleEvent::OnDestroy});
  }
}

/// Called by the rack in each frame. Takes the delayed damage, and destroys a broken bubble when its time has
/// come. The turn waits until this function returns true.
bool BubbleComponentFragileNeighbour::DamageAnimationFinished() {
  if (currentState == States::SuicideDelayed) {
    // The damage waits while other components react to the new neighbour, for example suck it in.
    for (const auto& component : suicideDelayingComponents)
      if (component->IsDelayingSuicide()) return false;
    TakeDamage();
  }
  if (destructionDelay.JustEnded())
    if (RackHexField* field = bubble->ParentHexField())
      field->DestroyBubble(/*triggerMatchedParticles=*/false);
  turnWaits = animationDelay.Running() || destructionDelay.Running();
  return !turnWaits;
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
