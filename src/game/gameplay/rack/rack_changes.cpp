// The functions of Rack that remove bubbles: matches, destruction, drops.
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using Engine::Listen, Engine::Vec3;

namespace {
int IndexOf(const RackHexField& field) { return HexMath::FlatIndex(field.Column(), field.Row()); }
Vec3 PositionOf(const IBubble& bubble) { return bubble.BubbleObject().GetTransform().Position(); }
}  // namespace

void Rack::FieldNeedsToCheckConnectionToAnchorBeforeDropping(const RackHexField& field) {
  turn.fieldsToCheckBeforeDropping.Add(IndexOf(field));
}
void Rack::FieldWithGhostingBubbleNeedsCheckingAfterDropping(const RackHexField& field) {
  turn.ghostingFieldsToCheck.Add(IndexOf(field));
}
void Rack::FieldNeedsCheckupAfterDropping(const RackHexField& field) {
  turn.fieldsToCheckAfterDropping.Add(IndexOf(field));
}

// ---- matches

void Rack::ClusterMatched(int clusterID, RackHexField& field) {
  rowConnectedToTop.MoveAboveCluster(clusterID, /*rowOfCluster=*/field.Row());
  onBubblesMatched.CallListeners(field.CurrentBubbleType(), clusters.GetClusterSize(clusterID));
}

/// Whether the level is won sooner when this bubble pops.
bool Rack::CountsForObjective(const IBubble& bubble, const RackHexField& field) const {
  switch (LevelMode()) {
    case GameMode::ClearTopRow: return field.Row() == 0;
    case GameMode::RescueAnimals: return BubbleTypeExtension::IsAnimalRescue(bubble.Type());
    case GameMode::BeatTheBoss: return BubbleTypeExtension::IsBossBubble(bubble.Type());
  }
  return false;
}

/// Called for each bubble of a match, some time before it pops.
void Rack::BubbleMatched(int clusterID, IBubble& bubble, RackHexField& formerField) {
  turn.variables.matchedClusterID = clusterID;
  ++turn.variables.bubblesMatched;
  ListenToMatchedBubble(bubble, formerField);
  BubbleInformation information;
  information.Position = PositionOf(bubble);
  information.Color = ColourOf(bubble, bubble.DefaultColor());
  turn.matchedBubblesInformation.push_back(information);
}

/// A matched bubble waits for a moment, pops, and despawns. It calls these listeners in this order.
void Rack::ListenToMatchedBubble(IBubble& bubble, RackHexField& formerField) {
  bubble.OnAboutToBeMatched().RegisterOnce(Listen<&Rack::MatchedBubbleWaitsToPop>(this));
  // A big bubble only counts once, not for each of its proxies.
  if (!bubble.IsProxy() && CountsForObjective(bubble, formerField))
    bubble.OnMatched().RegisterOnce(Listen<&Rack::ObjectiveBubblePopped>(this, &formerField));
  bubble.OnDespawnedWithReference().RegisterOnce(Listen<&Rack::MatchedBubbleDespawned>(this, &formerField));
  ++turn.matchedBubblesToPop;  // the turn goes on when all have despawned
}

void Rack::ObjectiveBubblePopped(RackHexField* formerField, IBubble* bubble) {
  ReportToObjective(bubble->Type(), bubble->BubbleObject(), *formerField);
}

/// Called when a matched bubble starts to wait until it pops. The further it is from the shot, the longer it
/// waits, and the later its score is shown.
void Rack::MatchedBubbleWaitsToPop(IBubble* bubble) {
  StartMatchSoundOnce();
  const float distance = glm::distance(turn.positionOfLastHit, PositionOf(*bubble));
  QueueScore(*bubble, ScoreReason::Match, distance * GlobalBubbleComponentSettings::MatchDelay());
  TriggerScore();
}

/// Called for each bubble of a match. Only the first one starts the sound.
void Rack::StartMatchSoundOnce() {
  if (turn.matchHasBegun) return;
  turn.matchHasBegun = true;
  // While oil still hides a matched bubble, the sound is postponed to the end of the turn.
  if (turn.postponeSound) return;
  // BubbleMatched has already added all bubbles of the match to this list, even those that pop later.
  const auto matchedBubbles = static_cast<int>(turn.matchedBubblesInformation.size());
  OnBubblesMatchedSound.CallListeners(matchedBubbles);
}

/// The counter can already be 0, because it is reset when the player quits the level.
void Rack::MatchedBubbleDespawned(RackHexField* formerField, IBubble* bubble) {
  bubble->OnAboutToBeMatched().DeregisterListener(Listen<&Rack::MatchedBubbleWaitsToPop>(this));
  bubble->OnMatched().DeregisterListener(Listen<&Rack::ObjectiveBubblePopped>(this, formerField));
  if (turn.matchedBubblesToPop > 0) --turn.matchedBubblesToPop;
}

// ---- destruction

int Rack::BubbleWasDestroyed(int row, IBubble& bubble, RackHexField& formerField,
                             bool changeScoreAndObjective) {
  const BubbleType type = bubble.Type();
  const bool isBoss = BubbleTypeExtension::IsBossBubble(type);
  if (changeScoreAndObjective && type != BubbleType::CollectibleBubble)
    QueueScore(bubble, isBoss ? ScoreReason::Match : ScoreReason::Destroy, /*delay=*/0);
  if (isBoss)  // a defeated boss counts as matched
    ++turn.variables.bubblesMatched;
  else
    ++turn.variables.bubblesDestroyed;
  const int newResolutionStep = ++turn.resolutionStepNumber;
  rowConnectedToTop.InvalidateRowToRestore();
  rowConnectedToTop.MoveAbove(row, MatchedClusterID());
  onBubbleDestroyed.CallListeners(type);
  if (changeScoreAndObjective) ReportToObjective(type, bubble.BubbleObject(), formerField);
  TriggerScore();
  return newResolutionStep;
}

void Rack::BubblesAreAboutToMove(int fromRow) {
  rowConnectedToTop.InvalidateRowToRestore();
  rowConnectedToTop.MoveAbove(fromRow);
}

/// Called when a bubble has left the rack, in case this is an objective of the level.
void Rack::ReportToObjective(BubbleType type, Engine::SceneObject& bubble, const RackHexField& formerField) {
  const bool wasInTopRow = formerField.Row() == 0;
  if (wasInTopRow && LevelMode() == GameMode::ClearTopRow)
    onTopRowSpotCleared.CallListeners(&formerField.Object());
  if (BubbleTypeExtension::IsAnimalRescue(type)) {
    onAnimalCollected.CallListeners();
    onAnimalCollectedWithInfo.CallListeners(&bubble);
  }
  if (BubbleTypeExtension::IsBossBubble(type)) {
    onBossStageCleared.CallListeners();
    onBossStageClearedWithInfo.CallListeners(&formerField.Object());
  }
}

// ---- drops

/// Called when a bubble has left its field and begins to fall.
void Rack::BubbleDropped(IBubble& bubble, RackHexField& formerField) {
  rowConnectedToTop.InvalidateRowToRestore();  // the row may have hung from this bubble
  ++turn.variables.bubblesDropped;
  onBubblesDropped.CallListeners(bubble.Type(), /*count=*/1);
  ReportToObjective(bubble.Type(), bubble.BubbleObject(), formerField);
  ++turn.fallingBubbles;  // the rack scrolls when all have despawned
  bubble.OnDroppedOutOfScreenWithReference().RegisterOnce(Listen<&Rack::DroppedBubbleLeftScreen>(this));
  bubble.OnDespawnedWithReference().RegisterOnce(Listen<&Rack::DroppedBubbleDespawned>(this));
}

void Rack::DroppedBubbleLeftScreen(IBubble* bubble) {
  if (bubble->Type() != BubbleType::CollectibleBubble) QueueScore(*bubble, ScoreReason::Drop, /*delay=*/0);
  TriggerScore();
  if (turn.state != State::RemainingBubblesAreDropping) return;
  --turn.bubblesStillDropping;
  if (turn.bubblesStillDropping <= 0) FinishWonLevelDrop();
}

void Rack::DroppedBubbleDespawned(IBubble* bubble) {
  bubble->OnDroppedOutOfScreenWithReference().DeregisterListener(
      Listen<&Rack::DroppedBubbleLeftScreen>(this));
  if (turn.fallingBubbles > 0) --turn.fallingBubbles;
  ScrollWhenSettled();
}

/// Called when all matches have popped. Drops the bubbles that nothing holds any more.
void Rack::DropLooseBubbles() {
  const ExecutedTurnAction reason = turn.variables.CurrentExecutedTurnAction();
  RecheckConnectionsBeforeDropping();
  DropDisconnectedBubbles(reason);
  UpdateFieldsAfterDropping();
}

/// Called when the special bubbles have acted. Also drops loose bubbles that have become see-through
/// ("ghosting") or solid again in this turn.
void Rack::DropLooseBubblesAtEndOfTurn() {
  const ExecutedTurnAction reason = turn.variables.CurrentExecutedTurnAction();
  rowConnectedToTop.UndoTemporaryMove();  // ghosting bubbles may have moved this row
  RecheckConnectionsBeforeDropping();
  DropDisconnectedBubbles(reason);
  DropLooseGhosts(reason);
  UpdateFieldsAfterDropping();
}

void Rack::UpdateFieldsAfterDropping() {
  UpdateClustersOfChangedFields();
  UpdateLowestNotEmptyRow();
}

void Rack::UpdateClustersOfChangedFields() {
  for (int i = turn.fieldsToCheckAfterDropping.Count(); i-- > 0;)
    FieldAt(turn.fieldsToCheckAfterDropping[i]).CheckNeighbours();
  turn.fieldsToCheckAfterDropping.Clear();
}

/// Drops the bubbles that have become see-through ("ghosting") or solid again in this turn, if nothing holds
/// them any more.
void Rack::DropLooseGhosts(ExecutedTurnAction reason) {
  for (int i = turn.ghostingFieldsToCheck.Count(); i-- > 0;)
    FieldAt(turn.ghostingFieldsToCheck[i]).CheckGostingBubbleAfterDropping(reason);
  DropDisconnectedBubbles(reason);  // a dropped bubble may have held other ghosting bubbles
  turn.ghostingFieldsToCheck.Clear();
  rowConnectedToTop.UndoTemporaryMove();  // the checks may have moved the row
}

/// Bubbles that have appeared or moved in this turn may be loose. They may also hold bubbles that were loose
/// until now.
void Rack::RecheckConnectionsBeforeDropping() {
  const bool hasNewBubbles = turn.fieldsToCheckBeforeDropping.Count() > 0;
  const bool mayHoldLooseBubbles = turn.bubblesAboutToDropNeedARecheckFirst;
  if (hasNewBubbles || mayHoldLooseBubbles) ++turn.resolutionStepNumber;  // makes earlier results invalid
  if (hasNewBubbles) RecheckNewBubbles();
  if (mayHoldLooseBubbles) RecheckLooseBubbles();
}

void Rack::RecheckNewBubbles() {
  for (int i = turn.fieldsToCheckBeforeDropping.Count(); i-- > 0;)
    FieldAt(turn.fieldsToCheckBeforeDropping[i]).UpdateIsLoose(turn.resolutionStepNumber);
  turn.fieldsToCheckBeforeDropping.Clear();
}

void Rack::RecheckLooseBubbles() {
  turn.bubblesAboutToDropNeedARecheckFirst = false;
  for (RackHexField* field : hexFields)
    if (field->CheckDropping()) field->UpdateIsLoose(turn.resolutionStepNumber);
}

void Rack::DropDisconnectedBubbles(ExecutedTurnAction reason) {
  for (std::size_t i = hexFields.size(); i-- > 0;)
    if (hexFields[i]->CurrentBubble() && hexFields[i]->CheckDropping()) hexFields[i]->Drop(reason);
}

int Rack::ReportTemporarilyGhostingBubble(int row) {
  rowConnectedToTop.MoveAboveTemporarily(row);
  return AdvanceResolutionStep();
}

// ---- score

void Rack::QueueScore(const IBubble& bubble, ScoreReason reason, float delay) {
  turn.currentScoreInformation.push_back(
      {PositionOf(bubble), ColourOf(bubble, bubble.DefaultColor()), reason, delay});
}
/// Reports the queued scores, so that their points pop up.
void Rack::TriggerScore() {
  if (turn.currentScoreInformation.empty()) return;
  onBubblesTriggeredScore.CallListeners(turn.currentScoreInformation);
  turn.currentScoreInformation.clear();
}

}  // namespace QIV::Gameplay
