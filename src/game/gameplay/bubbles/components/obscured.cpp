#include "game/gameplay/bubbles/components/obscured.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/contracts/i_gameplay_service_for_bubbles.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

using Engine::Listen;

ENGINE_REGISTER(BubbleComponentObscuredData, BubbleComponentObscured);

namespace {
/// The time until the last matched bubble of this turn loses its oil. Shared by all bubbles under oil.
Vexo::DurationGamePlay& LongestClearingDelayForMatchingThisTurn() {
  struct Shared {
    Vexo::DurationGamePlay delay;
  };
  return Engine::State::Get<Shared>().delay;
}

/// The next match sets a new one.
void ForgetLongestClearingDelay() {
  auto& longestDelay = LongestClearingDelayForMatchingThisTurn();
  longestDelay.SetDurationLength(0);
  longestDelay.Reset(/*restartDirectly=*/false);
}
}  // namespace

void BubbleComponentObscured::Describe(Engine::Description<BubbleComponentObscured>& d) {
  using Self = BubbleComponentObscured;
  d.Base<BubbleComponent>()
      .Fields<&Self::obscuredLayerAnimator, &Self::clearingDelayOnNewNeighbour,
              &Self::clearingDelayFactorOnMatch, &Self::clearingDelayFactorOnMatchOnNeighbour,
              &Self::gapDurationBetweenMatchngAndMatchingOnNeighbours, &Self::durationForClearing,
              &Self::revealFX>()
      .Operations<&Self::OnAnimationFinished>();  // called by animation clips
}

void BubbleComponentObscured::Created() {
  BubbleComponent::Created();
  neighboursListenedTo.reserve(12);  // more than 6, as some stay in the list when they leave the rack
  bubble->OnNotificationAfterBubbleLerpedIntoPlaceInNeighbourHood().RegisterListener(
      Listen<&BubbleComponentObscured::NeighbourSettled>(this));
  bubble->OnPreparingForMatching().RegisterListener(Listen<&BubbleComponentObscured::AboutToBeMatched>(this));
  bubble->OnNeedToBeRevealed().RegisterListener(Listen<&BubbleComponentObscured::NeedsToBeRevealed>(this));
  bubble->OnClear().RegisterListener(Listen<&BubbleComponentObscured::Clear>(this));
}

/// Hides the bubble under oil.
void BubbleComponentObscured::Initialize() {
  ListenToNeighboursOnceRackIsBuilt();
  if (obscuredLayerAnimator && obscuredLayerAnimator->Ready()) obscuredLayerAnimator->SetTrigger("Obscured");
  currentState = States::Initialized;
  currentClearingReason = ClearingReasons::None;
}

void BubbleComponentObscured::Clear() {
  currentState = States::Initialized;
  currentClearingReason = ClearingReasons::None;
  if (RackHexField* ownField = bubble->ParentHexField())
    StopListeningToNeighbours(ownField, /*removedBubble=*/nullptr);
  StopListeningToLeftovers();
}

bool BubbleComponentObscured::StillValidAndPausing() const {
  return ActiveAndEnabled() &&
         (currentState == States::WaitingForReveal || currentState == States::Revealing);
}

// ---- what lies beside it

/// Does nothing for a bubble that is moved to the rack later: NeighbourSettled listens to its neighbours.
void BubbleComponentObscured::ListenToNeighboursOnceRackIsBuilt() {
  const bool isRackBeingBuilt = bubble->WasPlacedOnRackSinceStart();
  if (isRackBeingBuilt)
    rack->OnRackHasBeenCostructed().RegisterOnce(
        Listen<&BubbleComponentObscured::RackHasBeenConstructed>(this));
}

void BubbleComponentObscured::RackHasBeenConstructed() {
  if (RackHexField* ownField = bubble->ParentHexField()) ListenToNeighbours(*ownField);
}

void BubbleComponentObscured::ListenToNeighbours(RackHexField& ownField) {
  ownField.OnBubbleWasRemoved.RegisterListener(
      Listen<&BubbleComponentObscured::StopListeningToNeighbours>(this));
  for (HexOrientation::Direction d : HexOrientation::AllDirections)
    if (RackHexField* neighbour = ownField.Neighbour(d); neighbour && neighbour->CurrentBubble())
      ListenToNeighbour(*neighbour);
}

void BubbleComponentObscured::ListenToNeighbour(RackHexField& neighbour) {
  // The field may hold only a part of a big bubble.
  ListenToMatchOf(neighbour.CurrentBubble()->WholeBubble());
  neighbour.OnBubbleWasRemoved.RegisterListener(
      Listen<&BubbleComponentObscured::StopListeningToNeighbour>(this));
}

/// If the neighbour is matched, the oil on this bubble clears, too. Called several times for a big bubble
/// that covers several of the neighbouring fields. Only the first call has an effect.
void BubbleComponentObscured::ListenToMatchOf(IBubble& neighbour) {
  // The event ignores a listener that it already has.
  neighbour.OnPreparingForMatching().RegisterListener(
      Listen<&BubbleComponentObscured::NeighbourAboutToBeMatched>(this));
  const bool isInList = std::ranges::find(neighboursListenedTo, &neighbour) != neighboursListenedTo.end();
  if (!isInList) neighboursListenedTo.push_back(&neighbour);
}

/// Called when `formerBubble` leaves the neighbouring field, or when this bubble leaves its own.
void BubbleComponentObscured::StopListeningToNeighbour(RackHexField* neighbour, IBubble* formerBubble) {
  neighbour->OnBubbleWasRemoved.DeregisterListener(
      Listen<&BubbleComponentObscured::StopListeningToNeighbour>(this));
  if (!formerBubble) return;
  IBubble& wholeBubble = formerBubble->WholeBubble();  // the field may hold only a part of a big bubble
  std::erase(neighboursListenedTo, &wholeBubble);
  wholeBubble.OnPreparingForMatching().DeregisterListener(
      Listen<&BubbleComponentObscured::NeighbourAboutToBeMatched>(this));
}

/// Called when the bubble leaves its field.
void BubbleComponentObscured::StopListeningToNeighbours(RackHexField* ownField, IBubble*) {
  ownField->OnBubbleWasRemoved.DeregisterListener(
      Listen<&BubbleComponentObscured::StopListeningToNeighbours>(this));
  for (HexOrientation::Direction d : HexOrientation::AllDirections)
    if (RackHexField* neighbour = ownField->Neighbour(d))
      StopListeningToNeighbour(neighbour, neighbour->CurrentBubble());
}

/// When a part of a big bubble is removed, it may no longer know the whole one, which then keeps its
/// listener.
void BubbleComponentObscured::StopListeningToLeftovers() {
  for (IBubble* neighbour : neighboursListenedTo)
    neighbour->OnPreparingForMatching().DeregisterListener(
        Listen<&BubbleComponentObscured::NeighbourAboutToBeMatched>(this));
  neighboursListenedTo.clear();
}

// ---- why the layer clears

/// Called when a bubble has settled beside this one, and also when this one has settled itself. A shot that
/// settles beside this bubble clears the oil that hides its colour.
void BubbleComponentObscured::NeighbourSettled(RackHexField* ownField, RackHexField* newcomerField) {
  if (currentState != States::Initialized || !newcomerField->CurrentBubble()) return;
  const bool isThisBubble = newcomerField == ownField;
  if (isThisBubble) return ListenToNeighbours(*ownField);
  ListenToNeighbour(*newcomerField);
  if (!newcomerField->CurrentBubbleJustSpawned())
    ScheduleReveal(ClearingReasons::NewNeighbour, clearingDelayOnNewNeighbour);
}

/// Called when this bubble is matched. Its oil clears before it pops.
void BubbleComponentObscured::AboutToBeMatched(const PendingMatch& match) {
  if (!MayOwnMatchClearOil()) return;
  const float delay = clearingDelayFactorOnMatch * match.delay;
  clearingDelayOnMatch.SetDurationLength(delay);
  ExtendLongestClearingDelay(delay);  // the oil on neighbours clears after that
  ScheduleReveal(ClearingReasons::BubbleMatched, clearingDelayOnMatch);
}

/// True if nothing has happened to the oil yet. Also true if it only waits because a neighbour was matched:
/// then the match of this bubble clears it sooner.
bool BubbleComponentObscured::MayOwnMatchClearOil() const {
  if (currentState == States::Initialized) return true;
  return currentState == States::WaitingForReveal &&
         currentClearingReason == ClearingReasons::NeighbourMatched;
}

/// The oil on neighbours of matched bubbles waits for the longest delay of all matched bubbles. Makes sure
/// that it lasts at least this long from now on.
void BubbleComponentObscured::ExtendLongestClearingDelay(float seconds) {
  auto& longestDelay = LongestClearingDelayForMatchingThisTurn();
  if (longestDelay.Running() && longestDelay.TimeRemaining() >= seconds) return;
  longestDelay.SetDurationLength(seconds);
  longestDelay.Restart();
}

/// Called when a neighbour is matched. The oil clears after that on the matched bubbles.
void BubbleComponentObscured::NeighbourAboutToBeMatched(const PendingMatch& match) {
  if (currentState != States::Initialized) return;
  gapDurationBetweenMatchngAndMatchingOnNeighbours.Reset(/*restartDirectly=*/false);
  clearingDelayOnMatchOnNeighbour.SetDurationLength(clearingDelayFactorOnMatchOnNeighbour * match.delay);
  ScheduleReveal(ClearingReasons::NeighbourMatched, clearingDelayOnMatchOnNeighbour);
}

/// Lets the oil clear after a delay. A second call replaces the reason and the delay of the first.
void BubbleComponentObscured::ScheduleReveal(ClearingReasons reason, Vexo::DurationGamePlay& clearingDelay) {
  currentClearingDelay = &clearingDelay;
  clearingDelay.Restart();
  currentState = States::WaitingForReveal;
  const bool alreadyWaiting = currentClearingReason != ClearingReasons::None;
  currentClearingReason = reason;
  if (alreadyWaiting) return;
  // Until the oil is gone, no bubble pops or drops, and the turn waits.
  rack->PostponeMatchSound();
  gameplayService->BubbleManager().PauseMatching(this);
  if (RackHexField* ownField = bubble->ParentHexField())
    KeepTurnWaitingUntil(*ownField, [this] { return WaitForReveal(); });
}

// ---- how it clears

/// Called by the rack in each frame. Clears the oil when its time has come. The turn waits until this
/// function returns true, which is when the oil is gone.
bool BubbleComponentObscured::WaitForReveal() {
  switch (currentState) {
    case States::WaitingForReveal: RevealWhenDue(); return false;
    case States::Revealing:
      if (durationForClearing.Ended()) OnAnimationFinished();
      return currentState == States::Revealed;
    case States::Revealed: return true;
    case States::Initialized:  // set by Clear: the bubble has left the rack, perhaps blown up
      Engine::Log::Info("WaitForReveal called while in wrong state (States.Initialized)");
      return true;
    case States::Uninitialized:
      Engine::Log::Warning("WaitForReveal called while in wrong state (States.Uninitialized)");
      return true;
  }
  return true;
}

/// Clears the oil if its delay has ended. After a match, oil on the neighbours of matched bubbles waits until
/// the delays of all these bubbles have ended. Then a short gap follows, in which no oil clears.
void BubbleComponentObscured::RevealWhenDue() {
  const bool isBesideMatch = currentClearingReason == ClearingReasons::NeighbourMatched;
  if (isBesideMatch && LongestClearingDelayForMatchingThisTurn().Running()) return;
  UpdateGapAfterMatchedBubbles();
  const bool isInGap = gapDurationBetweenMatchngAndMatchingOnNeighbours.Running();
  if (isInGap) return;
  if (currentClearingDelay->Ended()) Reveal();
}

/// When the delay of the last matched bubble ends, a short gap begins. Oil that is still there after this
/// delay stays until the gap is over, so that the player sees it clear separately.
void BubbleComponentObscured::UpdateGapAfterMatchedBubbles() {
  auto& delayOfLastMatchedBubble = LongestClearingDelayForMatchingThisTurn();
  auto& gap = gapDurationBetweenMatchngAndMatchingOnNeighbours;
  if (delayOfLastMatchedBubble.JustEnded()) gap.Restart();
  if (gap.JustEnded()) ForgetLongestClearingDelay();
}

void BubbleComponentObscured::OnAnimationFinished() {
  if (currentState != States::Revealing) return;
  currentState = States::Revealed;
  gameplayService->BubbleManager().PauseMatching(this, /*pause=*/false);
}

void BubbleComponentObscured::Reveal() {
  if (obscuredLayerAnimator && obscuredLayerAnimator->Ready()) obscuredLayerAnimator->SetTrigger("Clear");
  currentState = States::Revealing;
  durationForClearing.Restart();
  ShowEffect(revealFX);
  Audio::PlaySound(Audio::AudioActionNames::PlayTapPetReactionSound);  // pets and oil share this sound
}

}  // namespace QIV::Gameplay::BubbleComponents
