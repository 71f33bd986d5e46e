#include "game/gameplay/bubbles/components/obscured.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentObscuredData, BubbleComponentObscured);

namespace {
/// Shared by all oil layers whose bubbles are matched in this turn.
Vexo::DurationGamePlay& LongestClearingDelayForMatchingThisTurn() {
  struct Shared {
    Vexo::DurationGamePlay delay;
  };
  return Engine::State::Get<Shared>().delay;
}
}  // namespace

void BubbleComponentObscured::Describe(Engine::Description<BubbleComponentObscured>& d) {
  using Self = BubbleComponentObscured;
  d.Base<BubbleComponent>()
      .Fields<&Self::obscuredLayerAnimator, &Self::clearingDelayOnNewNeighbour,
              &Self::clearingDelayFactorOnMatch, &Self::clearingDelayFactorOnMatchOnNeighbour,
              &Self::gapDurationBetweenMatchngAndMatchingOnNeighbours, &Self::durationForClearing,
              &Self::revealFX>()
      .Operations<&Self::OnAnimationFinished>();
}

void BubbleComponentObscured::Created() {
  BubbleComponent::Created();
  neighboursListenedTo.reserve(12);
  bubble->OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood().RegisterListener(
      Listen<&BubbleComponentObscured::NeighbourSettled>(this));
  bubble->OnPreparingForMatching().RegisterListener(Listen<&BubbleComponentObscured::AboutToBeMatched>(this));
  bubble->OnNeedToBeRevealed().RegisterListener(Listen<&BubbleComponentObscured::NeedsToBeRevealed>(this));
  bubble->OnClear().RegisterListener(Listen<&BubbleComponentObscured::Clear>(this));
}

void BubbleComponentObscured::Initialize() {
  if (bubble->WasPlacedOnRackSinceStart())
    rack->OnRackHasBeenCostructed().RegisterOnce(
        Listen<&BubbleComponentObscured::RackHasBeenConstructed>(this));
  if (obscuredLayerAnimator && obscuredLayerAnimator->Ready()) obscuredLayerAnimator->SetTrigger("Obscured");
  currentState = States::Initialized;
  currentClearingReason = ClearingReasons::None;
}

void BubbleComponentObscured::Clear() {
  currentState = States::Initialized;
  currentClearingReason = ClearingReasons::None;
  if (RackHexField* own = bubble->ParentHexField()) LeftItsField(own, nullptr);
  // LeftItsField misses large bubbles whose proxies are already despawned.
  for (IBubble* neighbour : neighboursListenedTo)
    neighbour->OnPreparingForMatching().DeregisterListener(
        Listen<&BubbleComponentObscured::NeighbourAboutToBeMatched>(this));
  neighboursListenedTo.clear();
}

bool BubbleComponentObscured::StillValidAndPausing() const {
  return ActiveAndEnabled() &&
         (currentState == States::WaitingForReveal || currentState == States::Revealing);
}

// ---- what lies beside it

void BubbleComponentObscured::RackHasBeenConstructed() {
  if (RackHexField* own = bubble->ParentHexField()) ListenToNeighbours(*own);
}

void BubbleComponentObscured::ListenToNeighbours(RackHexField& own) {
  own.OnBubbleWasRemoved.RegisterListener(Listen<&BubbleComponentObscured::LeftItsField>(this));
  for (HexOrientation::Direction d : HexOrientation::AllDirections)
    if (RackHexField* neighbour = own.Neighbour(d); neighbour && neighbour->CurrentBubble())
      ListenTo(*neighbour);
}

void BubbleComponentObscured::ListenTo(RackHexField& neighbour) {
  IBubble& whole = neighbour.CurrentBubble()->Whole();
  whole.OnPreparingForMatching().RegisterListener(
      Listen<&BubbleComponentObscured::NeighbourAboutToBeMatched>(this));
  if (std::ranges::find(neighboursListenedTo, &whole) == neighboursListenedTo.end())
    neighboursListenedTo.push_back(&whole);
  neighbour.OnBubbleWasRemoved.RegisterListener(Listen<&BubbleComponentObscured::Forget>(this));
}

void BubbleComponentObscured::Forget(RackHexField* neighbour, IBubble* formerBubble) {
  neighbour->OnBubbleWasRemoved.DeregisterListener(Listen<&BubbleComponentObscured::Forget>(this));
  if (formerBubble)
    formerBubble->Whole().OnPreparingForMatching().DeregisterListener(
        Listen<&BubbleComponentObscured::NeighbourAboutToBeMatched>(this));
}

void BubbleComponentObscured::LeftItsField(RackHexField* own, IBubble*) {
  own->OnBubbleWasRemoved.DeregisterListener(Listen<&BubbleComponentObscured::LeftItsField>(this));
  for (HexOrientation::Direction d : HexOrientation::AllDirections)
    if (RackHexField* neighbour = own->Neighbour(d)) Forget(neighbour, neighbour->CurrentBubble());
}

// ---- why the layer clears

void BubbleComponentObscured::NeighbourSettled(RackHexField* own, RackHexField* newcomers) {
  if (currentState != States::Initialized || !newcomers->CurrentBubble()) return;
  if (own == newcomers) return ListenToNeighbours(*own);  // this bubble was moved or spawned here
  ListenTo(*newcomers);
  if (!newcomers->CurrentBubbleJustSpawned())
    ScheduleReveal(ClearingReasons::NewNeighbour, clearingDelayOnNewNeighbour);
}

void BubbleComponentObscured::AboutToBeMatched(const PendingMatch& match) {
  const bool waitsForNeighbour =
      currentState == States::WaitingForReveal && currentClearingReason == ClearingReasons::NeighbourMatched;
  if (currentState != States::Initialized && !waitsForNeighbour) return;
  const float length = clearingDelayFactorOnMatch * match.delay;
  clearingDelayOnMatch.SetDurationLength(length);
  auto& longest = LongestClearingDelayForMatchingThisTurn();
  if (!longest.Running() || length > longest.TimeRemaining()) {
    longest.SetDurationLength(length);
    longest.Restart();
  }
  ScheduleReveal(ClearingReasons::BubbleMatched, clearingDelayOnMatch);
}

void BubbleComponentObscured::NeighbourAboutToBeMatched(const PendingMatch& match) {
  if (currentState != States::Initialized) return;
  gapDurationBetweenMatchngAndMatchingOnNeighbours.Reset(false);
  clearingDelayOnMatchOnNeighbour.SetDurationLength(clearingDelayFactorOnMatchOnNeighbour * match.delay);
  ScheduleReveal(ClearingReasons::NeighbourMatched, clearingDelayOnMatchOnNeighbour);
}

void BubbleComponentObscured::ScheduleReveal(ClearingReasons reason, Vexo::DurationGamePlay& clearingDelay) {
  currentClearingDelay = &clearingDelay;
  clearingDelay.Restart();
  currentState = States::WaitingForReveal;
  if (std::exchange(currentClearingReason, reason) != ClearingReasons::None) return;
  rack->PostponeMatchSound();
  gameplayService->BubbleManager().PauseMatching(this);
  if (RackHexField* own = bubble->ParentHexField())
    own->HitByEffectBubble([this] { return WaitForReveal(); });
}

// ---- how it clears

/// Called by the rack in each frame. The turn waits until this function returns true.
bool BubbleComponentObscured::WaitForReveal() {
  auto& longest = LongestClearingDelayForMatchingThisTurn();
  auto& gap = gapDurationBetweenMatchngAndMatchingOnNeighbours;
  switch (currentState) {
    case States::WaitingForReveal:
      if (currentClearingReason == ClearingReasons::NeighbourMatched && longest.Running()) return false;
      if (longest.JustEnded()) {
        gap.Restart();
        return false;
      }
      if (gap.Running()) return false;
      if (gap.JustEnded()) {
        longest.SetDurationLength(0);
        longest.Reset(false);
      }
      if (currentClearingDelay->Ended()) Reveal();
      return false;
    case States::Revealing:
      if (durationForClearing.Ended()) OnAnimationFinished();
      return currentState == States::Revealed;
    case States::Revealed: return true;
    case States::Initialized:  // the bubble is already gone, perhaps blown up
      Engine::Log::Info("WaitForReveal called while in wrong state (States.Initialized)");
      return true;
    case States::Uninitialized:
      Engine::Log::Warning("WaitForReveal called while in wrong state (States.Uninitialized)");
      return true;
  }
  return true;
}

void BubbleComponentObscured::OnAnimationFinished() {
  if (currentState != States::Revealing) return;
  currentState = States::Revealed;
  gameplayService->BubbleManager().PauseMatching(this, false);
}

void BubbleComponentObscured::Reveal() {
  if (obscuredLayerAnimator && obscuredLayerAnimator->Ready()) obscuredLayerAnimator->SetTrigger("Clear");
  currentState = States::Revealing;
  durationForClearing.Restart();
  ShowEffect(revealFX);
  Audio::PlaySound(Audio::AudioActionNames::PlayTapPetReactionSound);
}

}  // namespace QIV::Gameplay::BubbleComponents
