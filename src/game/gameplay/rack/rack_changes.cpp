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

void Rack::FieldNeedsToCheckConnectionToAnchorBeforeDropping(const RackHexField& f) {
  turn.checkBeforeDropping.Add(IndexOf(f));
}
void Rack::FieldWithGhostingBubbleNeedsCheckingAfterDropping(const RackHexField& f) {
  turn.checkGhostingAfterDropping.Add(IndexOf(f));
}
void Rack::FieldNeedsCheckupAfterDropping(const RackHexField& f) { turn.checkAfterDropping.Add(IndexOf(f)); }

// ---- matches

void Rack::ClusterMatched(int clusterID, RackHexField& field) {
  anchorProxyRow.Recompute(field.Row() - 1, clusterID, /*forced=*/false);
  onBubblesMatched.CallListeners(field.CurrentBubbleType(), clusters.GetClusterSize(clusterID));
}

void Rack::BubbleMatched(int clusterID, IBubble& bubble, RackHexField& formerField) {
  turn.variables.matchedClusterID = clusterID;
  ++turn.variables.bubblesMatched;
  ++turn.matchedByShot;
  if (!bubble.IsProxy()) {
    const GameMode mode = LevelMode();
    const bool counts =
        (mode == GameMode::ClearTopRow && formerField.Row() == 0) ||
        (mode == GameMode::RescueAnimals && BubbleTypeExtension::IsAnimalRescue(bubble.Type())) ||
        (mode == GameMode::BeatTheBoss && BubbleTypeExtension::IsBossBubble(bubble.Type()));
    if (counts) bubble.OnMatched().RegisterOnce(Listen<&Rack::ObjectiveMatched>(this, &formerField));
  }
  bubble.OnDespawnedWithReference().RegisterOnce(Listen<&Rack::FinallyMatched>(this, &formerField));
  bubble.OnAboutToBeMatched().RegisterOnce(Listen<&Rack::StartedMatchingDelay>(this));
  BubbleInformation information;
  information.Position = PositionOf(bubble);
  information.Color = ColourOf(bubble, bubble.DefaultColor());
  turn.matchedBubblesInformation.push_back(information);
}

void Rack::ObjectiveMatched(RackHexField* formerField, IBubble* bubble) {
  TellObjective(bubble->Type(), formerField->Object(), bubble->BubbleObject(), formerField->Row() == 0);
}

void Rack::StartedMatchingDelay(IBubble* bubble) {
  if (!turn.matchSoundPlayed && !turn.postponeSound)
    OnBubblesMatchedSound.CallListeners(static_cast<int>(turn.matchedBubblesInformation.size()));
  turn.matchSoundPlayed = true;
  const float distance = glm::distance(turn.positionOfLastHit, PositionOf(*bubble));
  AddScore(*bubble, ScoreReason::Match, distance * GlobalBubbleComponentSettings::MatchDelay());
  TriggerScore();
}

/// Called when a matched bubble despawns. Doesn't count the bubble if the counters were reset in the
/// meantime, because the player has quit the level.
void Rack::FinallyMatched(RackHexField* formerField, IBubble* bubble) {
  bubble->OnAboutToBeMatched().DeregisterListener(Listen<&Rack::StartedMatchingDelay>(this));
  bubble->OnMatched().DeregisterListener(Listen<&Rack::ObjectiveMatched>(this, formerField));
  if (!turn.AllMatchedBubblesPopped()) ++turn.poppedByShot;
}

// ---- destruction

int Rack::BubbleWasDestroyed(int row, IBubble& bubble, RackHexField& formerField,
                             bool changeScoreAndObjective) {
  const BubbleType type = bubble.Type();
  const bool boss = BubbleTypeExtension::IsBossBubble(type);
  if (changeScoreAndObjective && type != BubbleType::CollectibleBubble)
    AddScore(bubble, boss ? ScoreReason::Match : ScoreReason::Destroy, 0);
  anchorProxyRow.RackChanged();
  ++(boss ? turn.variables.bubblesMatched : turn.variables.bubblesDestroyed);
  const int step = ++turn.resolutionStepNumber;
  if (anchorProxyRow.Row() >= row)
    anchorProxyRow.Recompute(row - 1, turn.variables.matchedClusterID, /*forced=*/false);
  onBubbleDestroyed.CallListeners(type);
  if (changeScoreAndObjective)
    TellObjective(type, formerField.Object(), bubble.BubbleObject(), formerField.Row() == 0);
  TriggerScore();
  return step;
}

void Rack::BubblesAreAboutToMove(int fromRow) {
  anchorProxyRow.RackChanged();
  if (anchorProxyRow.Row() >= fromRow) anchorProxyRow.Recompute(fromRow - 1, -1, /*forced=*/false);
}

void Rack::TellObjective(BubbleType type, Engine::SceneObject& field, Engine::SceneObject& bubble,
                         bool inTopRow) {
  if (inTopRow && LevelMode() == GameMode::ClearTopRow) onTopRowSpotCleared.CallListeners(&field);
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

void Rack::BubbleDropped(IBubble& bubble, RackHexField& formerField) {
  anchorProxyRow.RackChanged();
  ++turn.variables.bubblesDropped;
  onBubblesDropped.CallListeners(bubble.Type(), 1);
  TellObjective(bubble.Type(), formerField.Object(), bubble.BubbleObject(), formerField.Row() == 0);
  ++turn.droppedInTurn;
  bubble.OnDroppedOutOfScreenWithReference().RegisterOnce(Listen<&Rack::DroppedBubbleLeftScreen>(this));
  bubble.OnDespawnedWithReference().RegisterOnce(Listen<&Rack::DroppedBubbleDespawned>(this));
}

void Rack::DroppedBubbleLeftScreen(IBubble* bubble) {
  if (bubble->Type() != BubbleType::CollectibleBubble) AddScore(*bubble, ScoreReason::Drop, 0);
  TriggerScore();
  if (turn.state == State::RemainingBubblesAreDropping && --turn.stillDroppingSinceLevelEnded <= 0)
    FinishWonLevelDrop();
}

void Rack::DroppedBubbleDespawned(IBubble* bubble) {
  bubble->OnDroppedOutOfScreenWithReference().DeregisterListener(
      Listen<&Rack::DroppedBubbleLeftScreen>(this));
  if (turn.BubblesAreFalling()) ++turn.droppedAndGone;
  ScrollWhenSettled();
}

ExecutedTurnAction Rack::DropReason() const { return turn.variables.CurrentExecutedTurnAction(); }

void Rack::DropPass(ExecutedTurnAction action, bool endGhosting) {
  auto field = [this](int index) -> RackHexField& { return *hexFields[static_cast<std::size_t>(index)]; };
  if (endGhosting) anchorProxyRow.GhostingEnds(CurrentTurn(), turn.variables.matchedClusterID);
  if (turn.checkBeforeDropping.Count() || turn.bubblesAboutToDropNeedARecheckFirst)
    ++turn.resolutionStepNumber;
  for (int i = turn.checkBeforeDropping.Count(); i-- > 0;)
    field(turn.checkBeforeDropping[i]).CheckConnectionToAnchor(anchorProxyRow.Row(), 1);
  turn.checkBeforeDropping.Clear();
  if (std::exchange(turn.bubblesAboutToDropNeedARecheckFirst, false))
    for (RackHexField* f : hexFields)
      if (f->CheckDropping()) f->CheckConnectionToAnchor(anchorProxyRow.Row(), 1);

  auto dropWhatIsLoose = [&] {
    for (std::size_t i = hexFields.size(); i-- > 0;)
      if (hexFields[i]->CurrentBubble() && hexFields[i]->CheckDropping()) hexFields[i]->Drop(action);
  };
  dropWhatIsLoose();

  if (endGhosting) {
    for (int i = turn.checkGhostingAfterDropping.Count(); i-- > 0;)
      if (i < turn.checkGhostingAfterDropping.Count())
        field(turn.checkGhostingAfterDropping[i]).CheckGostingBubbleAfterDropping(action);
    dropWhatIsLoose();  // a dropped bubble may have held other ghosting bubbles
    turn.checkGhostingAfterDropping.Clear();
    anchorProxyRow.GhostingEnds(CurrentTurn(), turn.variables.matchedClusterID);
  }
  for (int i = turn.checkAfterDropping.Count(); i-- > 0;) field(turn.checkAfterDropping[i]).CheckNeighbours();
  turn.checkAfterDropping.Clear();
  FindLowestNotEmptyRow();
}

int Rack::ReportTemporarilyGhostingBubble(int row) {
  anchorProxyRow.GhostingBegins(row, CurrentTurn(), turn.variables.matchedClusterID);
  return ++turn.resolutionStepNumber;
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
