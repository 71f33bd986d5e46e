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
  ++turn.matchedByShot;  // the turn goes on when MatchedBubbleDespawned has counted as many
  // The bubble calls these listeners one after the other: when it starts to wait, when it pops, and when it
  // is gone.
  bubble.OnAboutToBeMatched().RegisterOnce(Listen<&Rack::MatchedBubbleWaitsToPop>(this));
  if (CountsForObjective(bubble, formerField))
    bubble.OnMatched().RegisterOnce(Listen<&Rack::ObjectiveBubblePopped>(this, &formerField));
  bubble.OnDespawnedWithReference().RegisterOnce(Listen<&Rack::MatchedBubbleDespawned>(this, &formerField));
  BubbleInformation information;
  information.Position = PositionOf(bubble);
  information.Color = ColourOf(bubble, bubble.DefaultColor());
  turn.matchedBubblesInformation.push_back(information);
}

void Rack::ObjectiveBubblePopped(RackHexField* formerField, IBubble* bubble) {
  ReportToObjective(bubble->Type(), formerField->Object(), bubble->BubbleObject(), formerField->Row() == 0);
}

/// Called when a matched bubble starts to wait until it pops. The further it is from the shot, the longer it
/// waits, and the later its score is shown. The first of these bubbles also starts the sound of the match.
void Rack::MatchedBubbleWaitsToPop(IBubble* bubble) {
  const bool isFirstOfMatch = !turn.matchHasBegun;
  turn.matchHasBegun = true;
  // While oil still hides a matched bubble, the sound is postponed to the end of the turn.
  if (isFirstOfMatch && !turn.postponeSound)
    OnBubblesMatchedSound.CallListeners(static_cast<int>(turn.matchedBubblesInformation.size()));
  const float distance = glm::distance(turn.positionOfLastHit, PositionOf(*bubble));
  AddScore(*bubble, ScoreReason::Match, distance * GlobalBubbleComponentSettings::MatchDelay());
  TriggerScore();  // reports the score that AddScore has noted
}

/// Doesn't count the bubble if the counters were reset in the meantime, because the player has quit the
/// level.
void Rack::MatchedBubbleDespawned(RackHexField* formerField, IBubble* bubble) {
  bubble->OnAboutToBeMatched().DeregisterListener(Listen<&Rack::MatchedBubbleWaitsToPop>(this));
  bubble->OnMatched().DeregisterListener(Listen<&Rack::ObjectiveBubblePopped>(this, formerField));
  if (!turn.AllMatchedBubblesPopped()) ++turn.poppedByShot;
}

// ---- destruction

int Rack::BubbleWasDestroyed(int row, IBubble& bubble, RackHexField& formerField,
                             bool changeScoreAndObjective) {
  const BubbleType type = bubble.Type();
  const bool isBoss = BubbleTypeExtension::IsBossBubble(type);
  if (changeScoreAndObjective && type != BubbleType::CollectibleBubble)
    AddScore(bubble, isBoss ? ScoreReason::Match : ScoreReason::Destroy, /*delay=*/0);
  if (isBoss)  // a defeated boss counts as matched
    ++turn.variables.bubblesMatched;
  else
    ++turn.variables.bubblesDestroyed;
  const int newResolutionStep = ++turn.resolutionStepNumber;
  rowConnectedToTop.RackChanged();
  rowConnectedToTop.MoveAbove(row, MatchedClusterID());
  onBubbleDestroyed.CallListeners(type);
  if (changeScoreAndObjective)
    ReportToObjective(type, formerField.Object(), bubble.BubbleObject(), formerField.Row() == 0);
  TriggerScore();
  return newResolutionStep;
}

void Rack::BubblesAreAboutToMove(int fromRow) {
  rowConnectedToTop.RackChanged();
  rowConnectedToTop.MoveAbove(fromRow);
}

/// Called when a bubble has left the rack, in case this is an objective of the level.
void Rack::ReportToObjective(BubbleType type, Engine::SceneObject& field, Engine::SceneObject& bubble,
                             bool isInTopRow) {
  if (isInTopRow && LevelMode() == GameMode::ClearTopRow) onTopRowSpotCleared.CallListeners(&field);
  if (BubbleTypeExtension::IsAnimalRescue(type)) {
    onAnimalCollected.CallListeners();
    onAnimalCollectedWithInfo.CallListeners(&bubble);
  }
  if (BubbleTypeExtension::IsBossBubble(type)) {
    onBossStageCleared.CallListeners();
    onBossStageClearedWithInfo.CallListeners(&field);
  }
}

// ---- drops

/// Called when a bubble has left its field and begins to fall.
void Rack::BubbleDropped(IBubble& bubble, RackHexField& formerField) {
  rowConnectedToTop.RackChanged();
  ++turn.variables.bubblesDropped;
  onBubblesDropped.CallListeners(bubble.Type(), 1);
  ReportToObjective(bubble.Type(), formerField.Object(), bubble.BubbleObject(), formerField.Row() == 0);
  ++turn.droppedInTurn;  // the rack scrolls when DroppedBubbleDespawned has counted as many
  bubble.OnDroppedOutOfScreenWithReference().RegisterOnce(Listen<&Rack::DroppedBubbleLeftScreen>(this));
  bubble.OnDespawnedWithReference().RegisterOnce(Listen<&Rack::DroppedBubbleDespawned>(this));
}

void Rack::DroppedBubbleLeftScreen(IBubble* bubble) {
  if (bubble->Type() != BubbleType::CollectibleBubble) AddScore(*bubble, ScoreReason::Drop, /*delay=*/0);
  TriggerScore();
  if (turn.state != State::RemainingBubblesAreDropping) return;
  --turn.bubblesStillDropping;
  if (turn.bubblesStillDropping <= 0) FinishWonLevelDrop();
}

void Rack::DroppedBubbleDespawned(IBubble* bubble) {
  bubble->OnDroppedOutOfScreenWithReference().DeregisterListener(
      Listen<&Rack::DroppedBubbleLeftScreen>(this));
  if (turn.BubblesAreFalling()) ++turn.droppedAndDespawned;
  ScrollWhenSettled();
}

/// Drops all bubbles that nothing holds any more. At the end of a turn, also checks the bubbles that
/// have become see-through ("ghosting") or solid again in this turn.
void Rack::DropLooseBubbles(bool isEndOfTurn) {
  const ExecutedTurnAction reason = turn.variables.CurrentExecutedTurnAction();
  // Ghosting bubbles may have moved up the row at which the searches below end. Moves it back.
  if (isEndOfTurn) rowConnectedToTop.RestoreRowBeforeGhosting();
  RecheckConnectionsBeforeDropping();
  DropDisconnectedBubbles(reason);
  if (isEndOfTurn) DropLooseGhosts(reason);
  // Puts the fields that have changed into the right clusters.
  for (int i = turn.fieldsToCheckAfterDropping.Count(); i-- > 0;)
    FieldAt(turn.fieldsToCheckAfterDropping[i]).CheckNeighbours();
  turn.fieldsToCheckAfterDropping.Clear();
  UpdateLowestNotEmptyRow();
}

/// Drops the bubbles that have become see-through ("ghosting") or solid again in this turn, if nothing holds
/// them any more.
void Rack::DropLooseGhosts(ExecutedTurnAction reason) {
  for (int i = turn.ghostingFieldsToCheck.Count(); i-- > 0;)
    FieldAt(turn.ghostingFieldsToCheck[i]).CheckGostingBubbleAfterDropping(reason);
  DropDisconnectedBubbles(reason);  // a dropped bubble may have held other ghosting bubbles
  turn.ghostingFieldsToCheck.Clear();
  rowConnectedToTop.RestoreRowBeforeGhosting();  // the checks may have moved the row
}

/// Checks again whether something holds the bubbles that have been reported for this. If wheels or spawners
/// have moved or added bubbles, also checks all bubbles that are about to fall.
void Rack::RecheckConnectionsBeforeDropping() {
  const bool recheckLooseBubbles = turn.bubblesAboutToDropNeedARecheckFirst;
  turn.bubblesAboutToDropNeedARecheckFirst = false;
  // In a new step, the results of earlier checks are no longer valid.
  if (turn.fieldsToCheckBeforeDropping.Count() || recheckLooseBubbles) ++turn.resolutionStepNumber;
  for (int i = turn.fieldsToCheckBeforeDropping.Count(); i-- > 0;)
    FieldAt(turn.fieldsToCheckBeforeDropping[i])
        .CheckConnectionToAnchor(rowConnectedToTop.Row(), RackHexField::onlyThisField);
  turn.fieldsToCheckBeforeDropping.Clear();
  if (!recheckLooseBubbles) return;
  for (RackHexField* field : hexFields)
    if (field->CheckDropping())
      field->CheckConnectionToAnchor(rowConnectedToTop.Row(), RackHexField::onlyThisField);
}

void Rack::DropDisconnectedBubbles(ExecutedTurnAction reason) {
  for (std::size_t i = hexFields.size(); i-- > 0;)
    if (hexFields[i]->CurrentBubble() && hexFields[i]->CheckDropping()) hexFields[i]->Drop(reason);
}

int Rack::ReportTemporarilyGhostingBubble(int row) {
  rowConnectedToTop.BubbleSwitchesGhosting(row);
  return AdvanceResolutionStep();
}

// ---- score

void Rack::AddScore(const IBubble& bubble, ScoreReason reason, float delay) {
  turn.currentScoreInformation.push_back(
      {PositionOf(bubble), ColourOf(bubble, bubble.DefaultColor()), reason, delay});
}
void Rack::TriggerScore() {
  if (turn.currentScoreInformation.empty()) return;
  onBubblesTriggeredScore.CallListeners(turn.currentScoreInformation);
  turn.currentScoreInformation.clear();
}

}  // namespace QIV::Gameplay
