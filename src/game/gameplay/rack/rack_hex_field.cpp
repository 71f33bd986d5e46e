#include "game/gameplay/rack/rack_hex_field.h"

#include "engine/render/camera.h"
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"
#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_bubble.h"
#include "game/gameplay/rack/hex_circle.h"

namespace QIV::Gameplay {

void HexFieldTemplatePool::Describe(Engine::Description<HexFieldTemplatePool>& d) { d.Base<ScenePool>(); }

using Engine::Vec2, Engine::Vec3;

ENGINE_REGISTER(RackHexField, HexFieldTemplatePool);

namespace {
/// Has room for the clusters of six neighbours and a new one.
struct ClusterIDs {
  void Add(int id) { ids[count++] = id; }
  bool Contains(int id) const { return std::find(begin(), end(), id) != end(); }
  const int* begin() const { return ids.data(); }
  const int* end() const { return ids.data() + count; }

  std::array<int, 7> ids{};
  std::size_t count = 0;
};

/// Counts the bubbles of these clusters by type.
void CountByType(const ClusterIDs& clusterIDs, const ClusterInfo& clusters, BubbleTypeCounter& counter) {
  for (int id : clusterIDs) {
    const auto cluster = clusters.GetCluster(id);
    int countSoFar = 0;
    counter.TryGetValue(cluster.BubbleType, countSoFar);
    counter.Set(cluster.BubbleType, countSoFar + static_cast<int>(cluster.Size));
  }
}

ExecutedTurnAction DropReasonFor(ExecutedTurnAction action) {
  using enum ExecutedTurnAction;
  return action == Match     ? DropByMatch
         : action == Destroy ? DropByDestruction
         : action == WonGame ? DropByWinningGame
                             : action;
}
}  // namespace

void RackHexField::Describe(Engine::Description<RackHexField>& d) {
  d.Base<ScenePoolItem>().Fields<&RackHexField::width, &RackHexField::highlighted>();
}

void RackHexField::Initialize(IRackForFields& newRack, int newColumn, int newRow) {
  rack = &newRack;
  column = newColumn;
  row = newRow;
  anchors.reserve(2);
}

void RackHexField::Despawned() {
  SetTopRowSparkles(nullptr);
  RemoveCurrentBubble();
  rack = nullptr;
  clusterID = ClusterInfo::noCluster;
  column = row = 0;
  node.Clear();
  neighbours.fill(nullptr);
  anchors.clear();
  spawningState = SpawningState::Placed;
  justMatched = highlighted = false;
}

float RackHexField::Height() const { return HexMath::GetHeight(width); }

float RackHexField::SizeInPixels() const {
  if (!rack) {
    Engine::Log::Warning("has this " + Object().Name() + " not been destroyed from last level?");
    return 0;
  }
  const Engine::Camera* camera = rack->GameplayCamera();
  const RackHexField* neighbour = rack->Item(column ? column - 1 : 1, row);
  if (!camera || !neighbour) return 0;
  const Vec3 position = camera->WorldToScreen(GetTransform().Position());
  const Vec3 neighbourPosition = camera->WorldToScreen(neighbour->GetTransform().Position());
  const float widthInPixels = glm::distance(position, neighbourPosition);
  return HexMath::GetOuterRadius(HexMath::GetHeight(widthInPixels));
}

bool RackHexField::IsVisibleOnScreen() const { return rack && rack->IsVisibleOnScreen(*this); }

// ---- neighbours

void RackHexField::SetNeighbour(Direction d, RackHexField& neighbour) {
  if (d == Direction::Undefined) return;
  neighbours[static_cast<std::size_t>(d)] = &neighbour;
  neighbour.neighbours[static_cast<std::size_t>(HexOrientation::Invert(d))] = this;
}

bool RackHexField::HasNeighbourWithBubble() const {
  return std::any_of(neighbours.begin(), neighbours.end(), [](auto* n) { return n && n->currentBubble; });
}

RackHexField* RackHexField::GetFreeNeighbour(Vec2 vector, Direction preferred, Direction toAvoid) const {
  const Vec2 up(GetTransform().Up());
  const Direction direction = HexOrientation::ToDirection(vector, up, preferred, toAvoid);
  RackHexField* neighbour = Neighbour(direction);
  if (neighbour && !neighbour->CurrentBubbleIsNotReplaceable()) return neighbour;
  if (toAvoid != Direction::Undefined) return nullptr;  // this was the second try
  // Tries the second-best direction, and then the next one clockwise.
  RackHexField* freeNeighbour = GetFreeNeighbour(vector, preferred, /*toAvoid=*/direction);
  return freeNeighbour ? freeNeighbour : Neighbour(HexOrientation::Turned(direction, 1));
}

// ---- the bubble

BubbleType RackHexField::CurrentBubbleType() const {
  return currentBubble ? currentBubble->Type() : BubbleType::None;
}
BubbleStatus RackHexField::CurrentBubbleStatus() const {
  return currentBubble ? currentBubble->Status() : BubbleStatus::Default;
}
bool RackHexField::CurrentBubbleIsNotReplaceable() const {
  if (!currentBubble) return false;
  const BubbleStatus status = currentBubble->Status();
  return status == BubbleStatus::Default || status == BubbleStatus::Blocker;
}

void RackHexField::SetTopRowSparkles(Vexo::PoolSystem::ScenePoolItem* effect) {
  if (sparkles) sparkles->Despawn();
  sparkles = effect;
  if (sparkles) sparkles->Object().SetParent(&Object());
}
void RackHexField::ShowTopRowSparkles(bool show) {
  if (sparkles) sparkles->Object().SetActive(show);
}

void RackHexField::AssignBubble(IBubble* bubble, AssignOptions options) {
  currentBubble = bubble;
  ShowTopRowSparkles(!bubble);
  if (bubble) {
    Engine::SceneObject& object = bubble->BubbleObject();
    object.SetParent(&Object());
    if (options.reposition) object.GetTransform().SetLocalPosition({0, 0, 0});
    bubble->AssignParentHexField(this);
  }
  if (options.checkNeighbours) CheckNeighbours();
}

void RackHexField::RemoveCurrentBubble() {
  if (currentBubble) RemoveCurrentBubble({.despawn = true});
}

void RackHexField::RemoveCurrentBubble(ClearOptions options) {
  ShowTopRowSparkles(true);  // they mark the empty fields of the top row
  IBubble* removed = std::exchange(currentBubble, nullptr);
  if (options.despawn && removed) removed->Despawn();
  anchors.clear();
  if (options.checkNeighbours) CheckNeighbours();
  OnBubbleWasRemoved.CallListeners(this, removed);
}

IBubble* RackHexField::TakeCurrentBubbleOut(bool checkNeighbourConnectionToAnchor) {
  IBubble* bubble = currentBubble;
  if (bubble)
    RemoveBubble(rack->ResolutionStepNumber(), {.findLooseNeighbours = checkNeighbourConnectionToAnchor});
  return bubble;
}

IBubble* RackHexField::TakeCurrentBubbleOutAndTreatAsDestruction() {
  if (!currentBubble) return nullptr;
  rack->AdvanceResolutionStep();
  rack->BubbleWasDestroyed(row, *currentBubble, *this, /*changeScoreAndObjective=*/false);
  return TakeCurrentBubbleOut(/*checkNeighbourConnectionToAnchor=*/true);
}

bool RackHexField::DestroyBubble(bool triggerMatchedParticles) {
  if (!currentBubble) return false;
  // If the bubble covers several fields, Destroyed sets this to the one in the middle.
  RackHexField* centerField = this;
  IBubble* destroyed = currentBubble->Destroyed(centerField, triggerMatchedParticles);
  if (!destroyed) return false;
  const int uppermostRow = std::min(row, centerField->row);
  // Starts a new step, because what earlier searches have found out about loose bubbles is outdated.
  const int newResolutionStep =
      rack->BubbleWasDestroyed(uppermostRow, *destroyed, *this, /*changeScoreAndObjective=*/true);
  centerField->RemoveBubble(newResolutionStep, {.findLooseNeighbours = true});
  rack->FieldNeedsCheckupAfterDropping(*centerField);  // to join the cluster of the empty fields around it
  return true;
}

void RackHexField::Drop(ExecutedTurnAction action) {
  if (!currentBubble || currentBubble->IsProxy()) return;
  IBubble* dropped = currentBubble->Drop(DropReasonFor(action));
  if (!dropped) {
    // The bubble is protected, or its state is wrong. It stays, and is checked again.
    if (currentBubble->CurrentState() != BubbleState::Idle) Engine::Log::Error("Failed to drop a bubble");
    CheckConnectionToAnchor(rack->RowConnectedToTop(), onlyThisField);
    return;
  }
  rack->BubbleDropped(*dropped, *this);
  // The dropped bubble may have been the only one that held a see-through ("ghosting") neighbour.
  for (RackHexField* neighbour : neighbours)
    if (neighbour && neighbour->CurrentBubbleStatus() == BubbleStatus::Ghosting)
      rack->FieldWithGhostingBubbleNeedsCheckingAfterDropping(*neighbour);
  dropped->BubbleObject().SetParent(&rack->RackObject());
  RemoveCurrentBubble({.checkNeighbours = true});
}

void RackHexField::SwitchBubbleGhostingMode(bool on) {
  // Searches for the top of the rack end at RowConnectedToTop(). This call moves that row above the bubble if
  // necessary. It also starts a new step, because the results of earlier searches are outdated.
  const int newResolutionStep = rack->ReportTemporarilyGhostingBubble(row);
  if (on)  // the bubble leaves its cluster, but stays in this field
    RemoveBubble(newResolutionStep, {.ghosting = true, .findLooseNeighbours = true});
  else
    node.CheckConnectionToAnchor(newResolutionStep, ClusterInfo::noCluster, rack->RowConnectedToTop());
  // Requests two checks for later in the turn, when loose bubbles have dropped:
  rack->FieldWithGhostingBubbleNeedsCheckingAfterDropping(*this);  // drops the bubble if nothing holds it
  rack->FieldNeedsCheckupAfterDropping(*this);                     // puts the field into the right cluster
}

bool RackHexField::ResolveBubbleComponents() {
  return !currentBubble || currentBubble->IsProxy() || currentBubble->ResolveBubbleComponents(this);
}

void RackHexField::RevealIfNeeded() {
  if (currentBubble && !currentBubble->IsProxy() && BubbleTypeExtension::IsOilBubble(*currentBubble))
    currentBubble->NeedToBeRevealed();
}

// ---- clusters

void RackHexField::JoinCluster(int id) {
  const int oldID = std::exchange(clusterID, id);
  if (oldID == id || !rack) return;
  const bool isProxy = currentBubble && currentBubble->IsProxy();  // a big bubble counts once
  if (!isProxy) rack->Clusters().GrowCluster(id, 1);
  if (oldID != ClusterInfo::noCluster) {
    RegroupNeighbours(oldID, id);
    if (!isProxy) rack->Clusters().ShrinkCluster(oldID, 1);
  }
  node.ClusterIDChanged(oldID);
}

/// Called when this field has moved to another cluster. Takes all matching neighbours along. Neighbours that
/// don't match, but belonged to the old cluster, get a new one.
void RackHexField::RegroupNeighbours(int oldClusterID, int newClusterID) {
  const ClusterInfo& clusters = rack->Clusters();
  for (RackHexField* neighbour : neighbours) {
    if (!neighbour) continue;
    if (clusters.CheckIfBubblesCouldFormACluster(currentBubble, neighbour->currentBubble))
      neighbour->JoinCluster(newClusterID);
    else if (neighbour->clusterID == oldClusterID && neighbour->currentBubble)
      neighbour->MoveToNewCluster();
  }
}

void RackHexField::MoveToNewCluster() {
  JoinCluster(rack->Clusters().GetNewClusterID(CurrentBubbleType(), CurrentBubbleStatus()));
}

void RackHexField::CheckNeighbours(BubbleTypeCounter* counter, bool initialCheck) {
  if (!rack) return;
  ClusterInfo& clusters = rack->Clusters();
  const BubbleType type = CurrentBubbleType();
  const BubbleStatus status = CurrentBubbleStatus();
  ClusterIDs checkedClusters;
  // While the rack is being built, only the fields above and to the left exist.
  const std::size_t directions = initialCheck ? 3 : 6;
  for (std::size_t i = 0; i < directions; ++i) {
    RackHexField* neighbour = neighbours[i];
    if (!neighbour || neighbour->clusterID == ClusterInfo::noCluster) continue;
    if (checkedClusters.Contains(neighbour->clusterID)) continue;
    const bool fitsNeighbour = clusters.CheckIfTypeIsPartOfCluster(neighbour->clusterID, type, status);
    if (fitsNeighbour)
      JoinCluster(neighbour->clusterID);  // joins the neighbour's cluster
    else if (neighbour->clusterID == clusterID && neighbour->currentBubble &&
             !clusters.CheckIfBubblesCouldFormACluster(currentBubble, neighbour->currentBubble))
      neighbour->MoveToNewCluster();  // no longer matches this field
    checkedClusters.Add(neighbour->clusterID);
  }
  const bool fitsOwnCluster = clusters.CheckIfTypeIsPartOfCluster(clusterID, type, status);
  if (!fitsOwnCluster) {  // and none of the neighbours' clusters, or it would have joined that one
    MoveToNewCluster();
    checkedClusters.Add(clusterID);
  }
  if (counter) CountByType(checkedClusters, clusters, *counter);
}

bool RackHexField::NeigbourIsValidMatch(const RackHexField& neighbour, int id) {
  return neighbour.currentBubble && neighbour.clusterID == id &&
         neighbour.currentBubble->Status() == BubbleStatus::Default &&
         dynamic_cast<IColoredBubble*>(neighbour.currentBubble);
}

bool RackHexField::PropagateMatch(int resolutionStepNumber, int id) {
  return NeigbourIsValidMatch(*this, id) &&
         RemoveBubble(resolutionStepNumber, {.wasAMatch = true, .findLooseNeighbours = true});
}

bool RackHexField::RemoveBubble(int resolutionStep, RemoveOptions options) {
  if (!currentBubble) return false;
  if (options.wasAMatch && !options.ghosting)
    return RemoveMatchedBubble(resolutionStep, options.findLooseNeighbours);
  const int oldClusterID = std::exchange(clusterID, ClusterInfo::noCluster);
  if (!options.ghosting)
    RemoveCurrentBubble({.despawn = false});  // a ghosting bubble only leaves its cluster

  // The old cluster may have been split. Its parts need new ids before the check whether something still
  // holds them, because the check stores one result for each id.
  for (RackHexField* neighbour : neighbours)
    if (neighbour && neighbour->currentBubble && neighbour->clusterID == oldClusterID)
      neighbour->MoveToNewCluster();
  for (RackHexField* neighbour : neighbours)
    if (neighbour) CheckNeighbourAfterRemoval(*neighbour, resolutionStep, options.findLooseNeighbours);

  // This field is a cluster of its own until the loose bubbles have dropped. Then it can join others.
  ClusterInfo& clusters = rack->Clusters();
  clusterID = clusters.GetNewClusterID(CurrentBubbleType(), CurrentBubbleStatus());
  clusters.GrowCluster(clusterID, 1);
  rack->FieldNeedsCheckupAfterDropping(*this);
  return true;
}

/// Removes the field's bubble and then, neighbour by neighbour, all other bubbles of its cluster. The further
/// a bubble is from the shot, the later it pops. Returns false if the bubble can't be matched now.
bool RackHexField::RemoveMatchedBubble(int resolutionStep, bool findLooseNeighbours) {
  const Vec3 position = currentBubble->BubbleObject().GetTransform().Position();
  const float delay =
      glm::distance(rack->PositionOfLastHit(), position) * GlobalBubbleComponentSettings::MatchDelay();
  IBubble* matched = currentBubble->Matched(resolutionStep, /*triggerMatchedParticles=*/true, delay);
  if (!matched) return false;
  rack->BubbleMatched(clusterID, *matched, *this);
  if (currentBubble) RemoveCurrentBubble({.despawn = false});  // it despawns when it has popped
  for (RackHexField* neighbour : neighbours) {
    if (!neighbour) continue;
    if (NeigbourIsValidMatch(*neighbour, clusterID))
      neighbour->RemoveMatchedBubble(resolutionStep, findLooseNeighbours);
    else
      CheckNeighbourAfterRemoval(*neighbour, resolutionStep, findLooseNeighbours);
  }
  return true;
}

/// If the neighbour has a bubble, checks whether something still holds it.
void RackHexField::CheckNeighbourAfterRemoval(RackHexField& neighbour, int resolutionStep,
                                              bool findLooseNeighbours) {
  if (!neighbour.currentBubble)
    rack->FieldNeedsCheckupAfterDropping(neighbour);
  else if (findLooseNeighbours)
    neighbour.node.CheckConnectionToAnchor(resolutionStep, clusterID, rack->RowConnectedToTop());
}

void RackHexField::CheckConnectionToAnchor(int upWardsAnchorProxyRow, int radius) {
  for (RackHexField& field : HexCircle::Filled(*this, radius))
    field.node.CheckConnectionToAnchor(rack->ResolutionStepNumber(), ClusterInfo::noCluster,
                                       upWardsAnchorProxyRow);
}

void RackHexField::CheckGostingBubbleAfterDropping(ExecutedTurnAction action) {
  const int resolutionStep = rack->ReportTemporarilyGhostingBubble(row);
  node.CheckConnectionToAnchor(resolutionStep, ClusterInfo::noCluster, rack->RowConnectedToTop());
  if (node.IsDisconnected()) Drop(action);
}

// ---- notifications to the bubbles around

void RackHexField::NotifyNeighboursAboutNewlyAssignedBubble(int resolutionStep, SpawningState state) {
  spawningState = state;
  if (IBubble* newBubble = currentBubble) {  // remembered, as a match empties the field
    if (state == SpawningState::Placed) MatchNewlyPlacedBubble(resolutionStep);
    SendNotificationsAboutNewNeighbour(/*afterMatching=*/true, newBubble);
    CheckNeighbours();
  }
  justMatched = false;
  spawningState = SpawningState::Placed;
}

/// Removes the shot and its cluster if they are at least three bubbles.
void RackHexField::MatchNewlyPlacedBubble(int resolutionStep) {
  constexpr int enoughForAMatch = 3;
  ClusterInfo& clusters = rack->Clusters();
  justMatched = clusters.GetClusterSize(clusterID) >= enoughForAMatch;
  // Despite its name, NeigbourIsValidMatch also tells whether this field's own bubble can pop.
  if (!justMatched || !NeigbourIsValidMatch(*this, clusterID)) return;
  rack->ClusterMatched(clusterID, *this);
  if (!RemoveBubble(resolutionStep, {.wasAMatch = true, .findLooseNeighbours = true})) return;
  // The field is empty now, and joins the cluster of an empty neighbour. (Ring 1 is only the field itself.)
  for (RackHexField& neighbour : HexCircle::Ring(*this, 2))
    if (!neighbour.currentBubble && neighbour.clusterID != ClusterInfo::noCluster)
      return JoinCluster(neighbour.clusterID);
  MoveToNewCluster();
}

void RackHexField::NotifyNeighboursAboutTheNewBubbleAfterLerpingIntoPosition(SpawningState state) {
  spawningState = state;
  SendNotificationsAboutNewNeighbour(/*afterMatching=*/false, currentBubble);
  spawningState = SpawningState::Placed;
}

void RackHexField::SendNotificationsAboutNewNeighbour(bool afterMatching, IBubble* cachedBubble) {
  NotifyBubbleAboutNewBubbleOnNeighbour(*this, afterMatching, cachedBubble);
  for (RackHexField* neighbour : neighbours)
    if (neighbour && neighbour->currentBubble)
      neighbour->NotifyBubbleAboutNewBubbleOnNeighbour(*this, afterMatching, /*cachedBubble=*/nullptr);
}

/// Notifies `cachedBubble` or, if it is null, this field's bubble. `neighbour` can also be this field.
void RackHexField::NotifyBubbleAboutNewBubbleOnNeighbour(RackHexField& neighbour, bool afterMatching,
                                                         IBubble* cachedBubble) {
  IBubble* bubble = cachedBubble ? cachedBubble : currentBubble;
  if (!bubble) return;
  if (&neighbour == this && afterMatching) bubble->NotificationAfterBubbleWasPlaced(this);
  if (afterMatching)
    bubble->NotificationAfterBubbleWasPlacedInNeighbourHood(this, &neighbour);
  else
    bubble->NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(this, &neighbour);
}

// ---- the impact of a shot

struct RackHexField::Impact {
  Vec3 position;
  bool isWeakerFarAway;
  float strength;
  float delay;  // for bubbles at a distance of `depth` units
  int depth;    // number of rings that are pushed
  int neighboursToPush;
};

void RackHexField::PlayImpactAnimation(bool depthFalloff, float rackReactionMultiplier, float timeOffset,
                                       int rackReactionDepth, Vec2 direction, int neighbourAmount) {
  if (!currentBubble) return;
  currentBubble->PlayHitAnimation(/*delay=*/0, this, direction);
  const Impact impact{.position = GetTransform().Position(),
                      .isWeakerFarAway = depthFalloff,
                      .strength = rackReactionMultiplier,
                      .delay = timeOffset,
                      .depth = rackReactionDepth,
                      .neighboursToPush = std::min(neighbourAmount, 6)};
  PushNeighbours(impact, impact.depth);
}

/// Pushes the neighbours away from the impact, and lets their fields do the same with the next ring. This
/// reaches some bubbles several times, but a bubble that is already moving ignores further pushes.
void RackHexField::PushNeighbours(const Impact& impact, int ringsToPush) {
  for (int i = 0; i < impact.neighboursToPush; ++i) {
    RackHexField* neighbour = neighbours[static_cast<std::size_t>(i)];
    if (!neighbour || !neighbour->currentBubble) continue;
    const Vec3 awayFromImpact = neighbour->GetTransform().Position() - impact.position;
    const float distance = glm::length(awayFromImpact);
    const float strength =
        impact.isWeakerFarAway && distance > 0 ? impact.strength / distance : impact.strength;
    const Vec2 push = distance > 0 ? Vec2(awayFromImpact / distance) * strength : Vec2(0);
    const float delay = distance * impact.delay / static_cast<float>(impact.depth);
    neighbour->currentBubble->PlayHitAnimation(delay, neighbour, push);
    if (ringsToPush > 1) neighbour->PushNeighbours(impact, ringsToPush - 1);
  }
}

}  // namespace QIV::Gameplay
