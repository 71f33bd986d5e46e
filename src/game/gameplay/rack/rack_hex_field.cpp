#include "game/gameplay/rack/rack_hex_field.h"

#include <span>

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
  ForgetHowBubbleArrived();
  highlighted = false;
}

float RackHexField::Height() const { return HexMath::GetHeight(width); }

float RackHexField::SizeInPixels() const {
  if (!rack) {  // the level has ended, so nothing should use the field any more
    Engine::Log::Warning("has this " + Object().Name() + " not been destroyed from last level?");
    return 0;
  }
  const Engine::Camera* camera = rack->GameplayCamera();
  const int neighbourColumn = column > 0 ? column - 1 : 1;
  const RackHexField* neighbour = rack->Item(neighbourColumn, row);
  if (!camera || !neighbour) return 0;
  const Vec3 position = camera->WorldToScreen(GetTransform().Position());
  const Vec3 neighbourPosition = camera->WorldToScreen(neighbour->GetTransform().Position());
  const float widthInPixels = glm::distance(position, neighbourPosition);  // of both, as they touch
  const float heightInPixels = HexMath::GetHeight(widthInPixels);
  return HexMath::GetOuterRadius(heightInPixels);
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
  const Direction best = HexOrientation::ToDirection(vector, up, preferred, toAvoid);
  if (IsFree(Neighbour(best))) return Neighbour(best);
  const bool mayTryOthers = toAvoid == Direction::Undefined;
  return mayTryOthers ? NeighbourBeside(best, vector, preferred) : nullptr;
}

/// Called when the best neighbour for a shot is occupied. Returns a free one of the two beside it. If both
/// are occupied, returns one of them anyway, and the caller has to check this.
RackHexField* RackHexField::NeighbourBeside(Direction occupied, Vec2 vector, Direction preferred) const {
  const Vec2 up(GetTransform().Up());
  // Usually, this is the next direction anticlockwise.
  const Direction nextBest = HexOrientation::ToDirection(vector, up, preferred, /*toAvoid=*/occupied);
  if (IsFree(Neighbour(nextBest))) return Neighbour(nextBest);
  const Direction nextClockwise = HexOrientation::TurnedClockwise(occupied, /*steps=*/1);
  return Neighbour(nextClockwise);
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
  ShowTopRowSparkles(!bubble);  // they mark the empty fields of the top row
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
  IBubble* removed = currentBubble;
  currentBubble = nullptr;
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
  // A big bubble covers several fields. Destroyed empties all but one, and sets `lastField` to that one.
  RackHexField* lastField = this;
  IBubble* destroyed = currentBubble->Destroyed(lastField, triggerMatchedParticles);
  if (!destroyed) return false;
  lastField->RemoveDestroyedBubble(*destroyed, /*hitField=*/*this);
  return true;
}

/// Reports the bubble to the rack, and takes it out of this field. `hitField` is the field where the bubble
/// was destroyed. For a big bubble, this can be another field.
void RackHexField::RemoveDestroyedBubble(IBubble& destroyed, RackHexField& hitField) {
  // The report starts a new resolution step: what earlier searches for loose bubbles have found is outdated.
  const int newResolutionStep =
      rack->BubbleWasDestroyed(row, destroyed, hitField, /*changeScoreAndObjective=*/true);
  RemoveBubble(newResolutionStep, {.findLooseNeighbours = true});
  QueueClusterUpdate(*this);
}

void RackHexField::Drop(ExecutedTurnAction action) {
  if (!currentBubble || currentBubble->IsProxy()) return;  // a proxy goes with the big bubble around it
  IBubble& bubble = *currentBubble;
  const bool isFalling = bubble.Drop(DropReasonFor(action)) != nullptr;
  if (!isFalling) return KeepProtectedBubble();
  rack->BubbleDropped(bubble, *this);
  QueueChecksOfGhostingNeighbours();
  bubble.BubbleObject().SetParent(&rack->RackObject());
  RemoveCurrentBubble({.checkNeighbours = true});
}

/// Called when this field's bubble drops. It may have been the only one that held a see-through ("ghosting")
/// neighbour.
void RackHexField::QueueChecksOfGhostingNeighbours() {
  for (RackHexField* neighbour : neighbours)
    if (neighbour && neighbour->CurrentBubbleStatus() == BubbleStatus::Ghosting)
      rack->FieldWithGhostingBubbleNeedsCheckingAfterDropping(*neighbour);
}

/// The bubble stays for now. The rack tries again later if still nothing holds it.
void RackHexField::KeepProtectedBubble() {
  const bool isProtected = currentBubble->CurrentState() == BubbleState::Idle;  // other idle bubbles drop
  if (!isProtected) Engine::Log::Error("Failed to drop a bubble");
  UpdateIsLoose();
}

void RackHexField::SwitchBubbleGhostingMode(bool on) {
  InvalidateSearchesForLooseBubbles();
  if (on)
    DetachFromNeighbours();
  else
    UpdateIsLoose();
  QueueClusterUpdate(*this);  // other neighbours match the bubble now
  // At the end of the turn, the rack drops the bubble if nothing holds it any more.
  rack->FieldWithGhostingBubbleNeedsCheckingAfterDropping(*this);
}

/// To be called when this field's bubble has become see-through ("ghosting") or solid again. This changes
/// which other bubbles hang from it, so the results of earlier searches are no longer valid.
void RackHexField::InvalidateSearchesForLooseBubbles() { rack->ReportTemporarilyGhostingBubble(row); }

bool RackHexField::ResolveBubbleComponents() {
  return !currentBubble || currentBubble->IsProxy() || currentBubble->ResolveBubbleComponents(this);
}

void RackHexField::RevealIfNeeded() {
  if (currentBubble && !currentBubble->IsProxy() && BubbleTypeExtension::IsOilBubble(*currentBubble))
    currentBubble->NeedToBeRevealed();
}

// ---- clusters

void RackHexField::JoinCluster(int id) {
  const int oldID = clusterID;
  clusterID = id;
  if (id == oldID || !rack) return;
  const bool isCounted = CountsForClusterSize();
  if (isCounted) rack->Clusters().GrowCluster(id, 1);
  const bool hadCluster = oldID != ClusterInfo::noCluster;  // false for a new field
  if (hadCluster) RegroupNeighbours(oldID, id);
  if (hadCluster && isCounted) rack->Clusters().ShrinkCluster(oldID, 1);
  // Whether something holds a bubble is stored for its cluster, so the new cluster may need this result.
  node.ClusterIDChanged(oldID);
}

/// A big bubble covers several fields, but only counts once. Its other fields hold proxies.
bool RackHexField::CountsForClusterSize() const { return !currentBubble || !currentBubble->IsProxy(); }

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

/// Whether this field's bubble matches those of the cluster. Empty fields match clusters of empty fields.
bool RackHexField::FitsCluster(int id) const {
  return rack->Clusters().CheckIfTypeIsPartOfCluster(id, CurrentBubbleType(), CurrentBubbleStatus());
}

/// Whether the neighbour's bubble is still in the same cluster as this field, but doesn't match it. This
/// happens when this field gets another bubble, or when its bubble changes.
bool RackHexField::NoLongerMatches(const RackHexField& neighbour) const {
  return neighbour.currentBubble && neighbour.clusterID == clusterID &&
         !rack->Clusters().CheckIfBubblesCouldFormACluster(currentBubble, neighbour.currentBubble);
}

void RackHexField::CheckNeighbours(BubbleTypeCounter* counter, bool initialCheck) {
  if (!rack) return;
  // While the rack is being built, only the fields above and to the left exist.
  const auto existingNeighbours = std::span(neighbours).first(initialCheck ? 3 : 6);
  ClusterIDs clustersAround;
  for (RackHexField* neighbour : existingNeighbours) {
    if (!neighbour || neighbour->clusterID == ClusterInfo::noCluster) continue;
    if (clustersAround.Contains(neighbour->clusterID)) continue;
    JoinOrSeparate(*neighbour);
    clustersAround.Add(neighbour->clusterID);  // a new cluster if the neighbour was separated
  }
  const bool matchesOwnCluster = FitsCluster(clusterID);  // the one that it has just joined, or its old one
  if (!matchesOwnCluster) {
    MoveToNewCluster();
    clustersAround.Add(clusterID);
  }
  if (counter) CountByType(clustersAround, rack->Clusters(), *counter);
}

/// Joins the neighbour's cluster if it matches this field. Otherwise, makes sure that both are in different
/// clusters.
void RackHexField::JoinOrSeparate(RackHexField& neighbour) {
  if (FitsCluster(neighbour.clusterID))
    JoinCluster(neighbour.clusterID);
  else if (NoLongerMatches(neighbour))
    neighbour.MoveToNewCluster();
}

/// Called when a match has emptied this field. Empty fields that touch each other also form a cluster.
void RackHexField::JoinEmptyNeighbours() {
  for (const RackHexField* neighbour : neighbours) {
    const bool isEmpty = neighbour && !neighbour->currentBubble;
    if (!isEmpty || neighbour->clusterID == ClusterInfo::noCluster) continue;
    JoinCluster(neighbour->clusterID);  // takes all other empty neighbours along
    return;
  }
  MoveToNewCluster();  // there is no cluster of empty fields to join
}

/// Lets `field` join the cluster that it matches, but only after the loose bubbles have dropped, because this
/// can still change the clusters around it. Empty fields that touch each other also form a cluster.
void RackHexField::QueueClusterUpdate(const RackHexField& field) {
  rack->FieldNeedsCheckupAfterDropping(field);
}

/// Only coloured bubbles can be matched, and only while they aren't frozen, see-through or the like.
bool RackHexField::HoldsMatchableBubble() const {
  return currentBubble && currentBubble->Status() == BubbleStatus::Default &&
         dynamic_cast<IColoredBubble*>(currentBubble);
}

bool RackHexField::NeigbourIsValidMatch(const RackHexField& neighbour, int id) {
  return neighbour.clusterID == id && neighbour.HoldsMatchableBubble();
}

bool RackHexField::PropagateMatch(int resolutionStepNumber, int id) {
  return NeigbourIsValidMatch(*this, id) &&
         RemoveBubble(resolutionStepNumber, {.wasAMatch = true, .findLooseNeighbours = true});
}

bool RackHexField::RemoveBubble(int resolutionStep, RemoveOptions options) {
  if (!currentBubble) return false;
  const bool isMatch = options.wasAMatch && !options.ghosting;
  if (isMatch) return RemoveMatchedBubble(resolutionStep, options.findLooseNeighbours);
  const int oldClusterID = clusterID;
  clusterID = ClusterInfo::noCluster;
  const bool staysInField = options.ghosting;  // a see-through bubble only leaves its cluster
  if (!staysInField) RemoveCurrentBubble({.despawn = false});
  SplitCluster(oldClusterID);
  UpdateNeighboursAfterRemoval(resolutionStep, options.findLooseNeighbours);
  BecomeOwnCluster();  // each field belongs to a cluster, even if it is empty
  return true;
}

/// Called when other bubbles can no longer hang from this field's bubble, because it has left the field or
/// become see-through.
void RackHexField::UpdateNeighboursAfterRemoval(int resolutionStep, bool findLooseNeighbours) {
  for (RackHexField* neighbour : neighbours) {
    if (!neighbour) continue;
    if (!neighbour->currentBubble)
      QueueClusterUpdate(*neighbour);  // empty fields that touch each other form a cluster
    else if (findLooseNeighbours)
      neighbour->UpdateIsLoose(resolutionStep);
  }
}

/// Called when this field's bubble becomes see-through ("ghosting"). It stays in the field, but other bubbles
/// no longer match it or hang from it.
void RackHexField::DetachFromNeighbours() {
  RemoveBubble(rack->ResolutionStepNumber(), {.ghosting = true, .findLooseNeighbours = true});
}

/// Called when this field has left the cluster, whose other bubbles may no longer touch each other. Gives
/// each part a new id, so that UpdateIsLoose can then store a result for each of them.
void RackHexField::SplitCluster(int oldClusterID) {
  for (RackHexField* neighbour : neighbours)
    if (neighbour && neighbour->currentBubble && neighbour->clusterID == oldClusterID)
      neighbour->MoveToNewCluster();
}

/// Called when this field has left its cluster. It stays alone until the loose bubbles have dropped. Then it
/// joins neighbours that match it.
void RackHexField::BecomeOwnCluster() {
  ClusterInfo& clusters = rack->Clusters();
  clusterID = clusters.GetNewClusterID(CurrentBubbleType(), CurrentBubbleStatus());
  clusters.GrowCluster(clusterID, 1);
  QueueClusterUpdate(*this);
}

/// The further a matched bubble is from the shot, the later it pops.
float RackHexField::SecondsUntilPop() const {
  const Vec3 position = currentBubble->BubbleObject().GetTransform().Position();
  return glm::distance(rack->PositionOfLastHit(), position) * GlobalBubbleComponentSettings::MatchDelay();
}

/// Removes the field's bubble and then, neighbour by neighbour, all other bubbles of its cluster. Returns
/// false if the bubble can't be matched now.
bool RackHexField::RemoveMatchedBubble(int resolutionStep, bool findLooseNeighbours) {
  IBubble* matched =
      currentBubble->Matched(resolutionStep, /*triggerMatchedParticles=*/true, /*delay=*/SecondsUntilPop());
  if (!matched) return false;
  rack->BubbleMatched(clusterID, *matched, *this);
  // The bubble despawns when it has popped. Until all are removed, the field keeps the cluster's id.
  RemoveCurrentBubble({.despawn = false});
  for (RackHexField* neighbour : neighbours) {
    if (!neighbour) continue;
    if (!neighbour->currentBubble)
      QueueClusterUpdate(*neighbour);  // empty fields that touch each other form a cluster
    else if (NeigbourIsValidMatch(*neighbour, clusterID))
      neighbour->RemoveMatchedBubble(resolutionStep, findLooseNeighbours);
    else if (findLooseNeighbours)  // this neighbour may have hung from the matched bubbles
      neighbour->UpdateIsLoose(resolutionStep, /*matchedClusterID=*/clusterID);
  }
  return true;
}

void RackHexField::UpdateIsLoose(int resolutionStep, int matchedClusterID) {
  node.CheckConnectionToAnchor(resolutionStep, matchedClusterID, rack->RowConnectedToTop());
}

void RackHexField::CheckConnectionToAnchor(int upWardsAnchorProxyRow, int radius) {
  for (RackHexField& field : HexCircle::Filled(*this, radius))
    field.node.CheckConnectionToAnchor(rack->ResolutionStepNumber(), ClusterInfo::noCluster,
                                       upWardsAnchorProxyRow);
}

void RackHexField::CheckGostingBubbleAfterDropping(ExecutedTurnAction action) {
  InvalidateSearchesForLooseBubbles();
  UpdateIsLoose();
  if (CheckDropping()) Drop(action);
}

// ---- notifications to the bubbles around

void RackHexField::NotifyNeighboursAboutNewlyAssignedBubble(int resolutionStep, SpawningState state) {
  if (!currentBubble) return;
  IBubble* newBubble = currentBubble;  // is also notified if a match removes it from the field
  spawningState = state;               // the notified bubbles ask for it
  const bool wasShot = state == SpawningState::Placed;
  if (wasShot) MatchNewlyPlacedBubble(resolutionStep);
  SendNotificationsAboutNewNeighbour(/*afterMatching=*/true, newBubble);
  JoinMatchingNeighbours();  // the field may be empty now, or its bubble may have changed
  ForgetHowBubbleArrived();
}

/// Bubbles may only ask how their new neighbour has arrived, and whether it was matched, while they are
/// notified of it.
void RackHexField::ForgetHowBubbleArrived() {
  spawningState = SpawningState::Placed;
  justMatched = false;
}

/// Removes the shot and its cluster if they are at least three bubbles that can be matched.
void RackHexField::MatchNewlyPlacedBubble(int resolutionStep) {
  constexpr int enoughForAMatch = 3;
  // The neighbours ask for this. It only depends on the cluster's size, even if its bubbles can't be matched.
  justMatched = rack->Clusters().GetClusterSize(clusterID) >= enoughForAMatch;
  if (justMatched && HoldsMatchableBubble()) PopCluster(resolutionStep);
}

void RackHexField::PopCluster(int resolutionStep) {
  rack->ClusterMatched(clusterID, *this);
  const bool isEmptyNow = RemoveBubble(resolutionStep, {.wasAMatch = true, .findLooseNeighbours = true});
  if (isEmptyNow) JoinEmptyNeighbours();
}

void RackHexField::NotifyNeighboursAboutTheNewBubbleAfterLerpingIntoPosition(SpawningState state) {
  spawningState = state;
  SendNotificationsAboutNewNeighbour(/*afterMatching=*/false, currentBubble);
  spawningState = SpawningState::Placed;
}

/// Notifies the new bubble of this field, and those beside it. `cachedBubble` is the new one, even if a match
/// has just removed it from the field.
void RackHexField::SendNotificationsAboutNewNeighbour(bool afterMatching, IBubble* cachedBubble) {
  NotifyBubbleAboutNewBubbleOnNeighbour(*this, afterMatching, cachedBubble);
  for (RackHexField* neighbour : neighbours)
    if (neighbour && neighbour->currentBubble)
      neighbour->NotifyBubbleAboutNewBubbleOnNeighbour(*this, afterMatching, /*cachedBubble=*/nullptr);
}

/// Notifies `cachedBubble` or, if it is null, this field's bubble. `neighbour` is the field with the new
/// bubble. It can also be this field.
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
  /// The push moves outwards like a wave.
  float DelayAt(float distance) const { return distance * secondsToSpread / static_cast<float>(rings); }
  Vec2 PushAt(Vec3 awayFromImpact) const;

  Vec3 position;
  bool isWeakerFarAway;
  float strength;
  int rings;                              // of bubbles that are pushed, around the position
  float secondsToSpread;                  // in which the push moves outwards by `rings` units
  std::span<const Direction> directions;  // in which each field pushes its neighbours; all six for a shot
};

/// Returns a vector that points away from the impact.
Vec2 RackHexField::Impact::PushAt(Vec3 awayFromImpact) const {
  const float distance = glm::length(awayFromImpact);
  if (distance == 0) return Vec2(0);
  const float strengthThere = isWeakerFarAway ? strength / distance : strength;
  return Vec2(awayFromImpact / distance) * strengthThere;
}

void RackHexField::PlayImpactAnimation(bool depthFalloff, float rackReactionMultiplier, float timeOffset,
                                       int rackReactionDepth, Vec2 direction, int neighbourAmount) {
  if (!currentBubble) return;
  currentBubble->PlayHitAnimation(/*delay=*/0, this, direction);
  const auto neighboursToPush = static_cast<std::size_t>(std::clamp(neighbourAmount, 0, 6));
  const Impact impact{.position = GetTransform().Position(),
                      .isWeakerFarAway = depthFalloff,
                      .strength = rackReactionMultiplier,
                      .rings = rackReactionDepth,
                      .secondsToSpread = timeOffset,
                      .directions = std::span(HexOrientation::AllDirections).first(neighboursToPush)};
  PushNeighbours(impact, impact.rings);
}

/// Pushes the neighbours away from the impact, and lets their fields do the same with the next ring. This
/// reaches some bubbles several times, but a bubble that is already moving ignores further pushes.
void RackHexField::PushNeighbours(const Impact& impact, int ringsToPush) {
  for (const Direction direction : impact.directions) {
    RackHexField* neighbour = Neighbour(direction);
    if (!neighbour || !neighbour->currentBubble) continue;
    const Vec3 awayFromImpact = neighbour->GetTransform().Position() - impact.position;
    const float delay = impact.DelayAt(glm::length(awayFromImpact));
    neighbour->currentBubble->PlayHitAnimation(delay, neighbour, impact.PushAt(awayFromImpact));
    if (ringsToPush > 1) neighbour->PushNeighbours(impact, ringsToPush - 1);
  }
}

}  // namespace QIV::Gameplay
