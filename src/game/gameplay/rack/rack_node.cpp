#include "game/gameplay/rack/rack_node.h"

#include "engine/base/state.h"
#include "game/collections/dictionary.h"
#include "game/collections/fast_list_of_uniques.h"
#include "game/gameplay/rack/cluster_info.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {

using HexOrientation::Direction;

namespace {
/// Whether the bubbles of a cluster are connected to an anchor, and in which resolution step this was found.
struct ClusterResult {
  int resolutionStep;
  RackNode::State state;
};
struct Search {
  Vexo::GCFree::Dictionary<int, ClusterResult> clusterResults{256};
  Vexo::GCFree::FastListOfUniques<int> visitedClusters;       // by the current search
  Vexo::GCFree::FastListOfUniques<int> disconnectedClusters;  // according to earlier steps
  std::vector<RackNode*> deadEnds;  // of the current search; they get its result when it ends
  std::vector<RackNode*> ghosts;    // ghosting bubbles that touch each other
};
Search& CurrentSearch() { return Engine::State::Get<Search>(); }

/// Returns 1 for even numbers and -1 for odd ones.
constexpr int GetSignFromEvenOrOdd(int number) { return number % 2 == 0 ? 1 : -1; }
bool IsFinal(RackNode::State state) {
  return state == RackNode::State::ConnectedToAnchor || state == RackNode::State::DissconnectedFromAnchor;
}
bool IsDisconnectedState(RackNode::State state) {
  return state == RackNode::State::DissconnectedFromAnchor || state == RackNode::State::StillChecking;
}
/// Returns the later result. Of two from the same step, the one that is disconnected counts.
ClusterResult LaterResult(const ClusterResult& a, const ClusterResult& b) {
  if (a.resolutionStep != b.resolutionStep) return a.resolutionStep > b.resolutionStep ? a : b;
  const bool isDisconnected = IsDisconnectedState(a.state) || IsDisconnectedState(b.state);
  return {a.resolutionStep, isDisconnected ? RackNode::State::DissconnectedFromAnchor : a.state};
}
bool HoldsSolidBubble(const RackHexField& field) {
  return field.CurrentBubbleType() != BubbleType::None &&
         field.CurrentBubbleStatus() != BubbleStatus::Ghosting;
}
}  // namespace

bool RackNode::RackInfo::IsAboutToPop(const RackHexField& field) const {
  return poppingClusterID != ClusterInfo::noCluster && field.ClusterID() == poppingClusterID;
}

RackNode::State RackNode::CheckClusterState(int clusterID) {
  ClusterResult result;
  return CurrentSearch().clusterResults.TryGetValue(clusterID, result) ? result.state
                                                                       : State::ConnectedToAnchor;
}
RackNode::State RackNode::CheckClusterState(int clusterID, int resolutionStep) {
  ClusterResult result;
  const bool isKnown = CurrentSearch().clusterResults.TryGetValue(clusterID, result);
  return isKnown && result.resolutionStep == resolutionStep ? result.state : State::Unknown;
}
void RackNode::RecordClusterState(int clusterID, int resolutionStep, State state) {
  // A bubble that starts ghosting has left its cluster and has no new one yet.
  if (clusterID != ClusterInfo::noCluster)
    CurrentSearch().clusterResults.Set(clusterID, {resolutionStep, state});
}
void RackNode::RecordStateOfVisitedClusters(int resolutionStep, State state) {
  for (int id : CurrentSearch().visitedClusters) RecordClusterState(id, resolutionStep, state);
}
bool RackNode::ClusterIsDisconnected(int clusterID) {
  return IsDisconnectedState(CheckClusterState(clusterID));
}

void RackNode::SetClusterState(int clusterID, int resolutionStep, State state) {
  lastResolutionStep = resolutionStep;
  lastState = state;
  RecordClusterState(clusterID, resolutionStep, state);
}

bool RackNode::IsDisconnected() const { return ClusterIsDisconnected(field.ClusterID()); }

void RackNode::Clear() {
  lastResolutionStep = -1;
  lastState = State::ConnectedToAnchor;
}
void RackNode::ClearStatics() {
  CurrentSearch().clusterResults.Clear();
  CurrentSearch().visitedClusters.Clear();
  CurrentSearch().deadEnds.clear();
}

void RackNode::CheckConnectionToAnchor(int resolutionStep, int matchedClusterID, int rowConnectedToTop) {
  UpdateConnection({.resolutionStep = resolutionStep,
                    .poppingClusterID = matchedClusterID,
                    .rowConnectedToTop = rowConnectedToTop});
}

/// Finds out whether something still holds this field's bubble, unless this is known already.
void RackNode::UpdateConnection(const RackInfo& rack) {
  const bool staysOnRack = field.CurrentBubble() && !rack.IsAboutToPop(field);
  const bool isGhosting = field.CurrentBubbleStatus() == BubbleStatus::Ghosting;  // see-through
  if (!staysOnRack)
    lastState = State::Unknown;
  else if (isGhosting)  // ghosting bubbles can hold each other
    CheckConnectionOfGhosts(rack);
  else if (!HasResultOfStep(rack.resolutionStep))
    SearchForAnchor(rack);
}

/// Whether this step has already checked the field, and its cluster hasn't got another result since then.
bool RackNode::HasResultOfStep(int resolutionStep) const {
  return lastResolutionStep == resolutionStep && lastState == CheckClusterState(field.ClusterID());
}

/// Searches for an anchor (a special bubble) that holds this field's bubble, beginning with the closest one.
/// If none does, the bubble can still hang from the top of the rack.
void RackNode::SearchForAnchor(RackInfo rack) {
  while (const RackHexField* anchor = FindClosestAnchor()) {
    if (TryToReach(anchor, rack)) return StoreResult(/*isConnected=*/true, rack.resolutionStep);
    ForgetSearch(rack.resolutionStep);
    // FindClosestAnchor then returns the next anchor, or null if none is left.
    RemoveAnchorFromAllConnectedNodes(anchor, rack.poppingClusterID);
    // In a new step, the next search can visit the same fields again.
    rack.resolutionStep = field.Rack()->AdvanceResolutionStep();
  }
  const bool hangsFromTop = TryToReach(/*anchor=*/nullptr, rack);
  StoreResult(/*isConnected=*/hangsFromTop, rack.resolutionStep);
}

/// Returns whether bubbles connect this field to `anchor` or, if that is null, to the top of the rack.
bool RackNode::TryToReach(const RackHexField* anchor, const RackInfo& rack) {
  CurrentSearch().visitedClusters.Clear();
  return FindPathToAnchor(rack, anchor) == State::ConnectedToAnchor;
}

/// Stores the result of a finished search for this field and all clusters that the search has visited.
void RackNode::StoreResult(bool isConnected, int resolutionStep) {
  lastState = isConnected ? State::ConnectedToAnchor : State::DissconnectedFromAnchor;
  RecordStateOfVisitedClusters(resolutionStep, lastState);
  if (isConnected) PropagateConnectedStatusToDisconnectedNeighbours(resolutionStep);
  PassResultToDeadEnds(resolutionStep);
}

/// Forgets what the search has found out, so that later searches of this step check the same fields again.
void RackNode::ForgetSearch(int resolutionStep) {
  Search& search = CurrentSearch();
  RecordStateOfVisitedClusters(resolutionStep, State::Unknown);
  search.visitedClusters.Clear();
  for (RackNode* node : search.deadEnds) node->lastState = State::Unknown;
  search.deadEnds.clear();
}

/// Dead ends of the search have no result of their own. But they are linked to this field, where the search
/// has begun. So its result is valid for them, too.
void RackNode::PassResultToDeadEnds(int resolutionStep) const {
  Search& search = CurrentSearch();
  for (RackNode* node : search.deadEnds)
    if (node->lastState == State::Abandonded)
      node->SetClusterState(node->field.ClusterID(), resolutionStep, lastState);
  search.deadEnds.clear();
}

/// Checks a see-through ("ghosting") bubble and all those that it is linked to. Ghosting bubbles can hang
/// from solid bubbles and from each other, but solid bubbles can't hang from them.
void RackNode::CheckConnectionOfGhosts(const RackInfo& rack) {
  const std::vector<RackNode*>& linkedGhosts = CollectLinkedGhosts(rack);
  State result = State::DissconnectedFromAnchor;
  for (const RackNode* ghost : linkedGhosts) {
    const bool hangsFromTop = ghost->field.Row() == 0;
    const bool hangsFromNeighbour = ghost->UpdateSolidNeighbours(rack);
    if (hangsFromTop || hangsFromNeighbour) result = State::ConnectedToAnchor;  // one holds them all
  }
  for (RackNode* ghost : linkedGhosts)
    ghost->SetClusterState(ghost->field.ClusterID(), rack.resolutionStep, result);
}

/// Returns this ghosting bubble and, neighbour by neighbour, all others that it is linked to. Leaves out
/// bubbles that are about to pop. The list is valid until the next call.
const std::vector<RackNode*>& RackNode::CollectLinkedGhosts(const RackInfo& rack) {
  std::vector<RackNode*>& ghosts = CurrentSearch().ghosts;
  ghosts.assign(1, this);
  for (std::size_t i = 0; i < ghosts.size(); ++i)  // the list grows during the loop
    for (Direction direction : HexOrientation::AllDirections) {
      RackHexField* neighbour = ghosts[i]->field.Neighbour(direction);
      const bool isGhost = neighbour && neighbour->CurrentBubbleStatus() == BubbleStatus::Ghosting;
      if (!isGhost || rack.IsAboutToPop(*neighbour)) continue;
      const bool isListed = std::ranges::find(ghosts, &neighbour->Node()) != ghosts.end();
      if (!isListed) ghosts.push_back(&neighbour->Node());
    }
  return ghosts;
}

/// Finds out for each solid bubble around this ghosting one whether something holds it. Returns true if
/// something holds at least one of them, as the ghosting bubble then hangs from it.
bool RackNode::UpdateSolidNeighbours(const RackInfo& rack) const {
  bool anyIsHeld = false;
  for (Direction direction : HexOrientation::AllDirections) {
    RackHexField* neighbour = field.Neighbour(direction);
    const bool isSolid =
        neighbour && neighbour->CurrentBubble() && neighbour->CurrentBubbleStatus() != BubbleStatus::Ghosting;
    if (!isSolid || rack.IsAboutToPop(*neighbour)) continue;
    neighbour->Node().UpdateConnection(rack);
    const bool isHeld = !neighbour->Node().IsDisconnected();
    if (isHeld) anyIsHeld = true;
  }
  return anyIsHeld;
}

/// Searches for a way through solid bubbles to `anchor` or, if that is null, to the top of the rack. Returns
/// Abandonded if this field is a dead end.
RackNode::State RackNode::FindPathToAnchor(const RackInfo& rack, const RackHexField* anchor) {
  if (rack.IsAboutToPop(field)) return State::Abandonded;
  lastResolutionStep = rack.resolutionStep;
  lastState = State::StillChecking;
  if (const State known = CheckClusterState(field.ClusterID(), rack.resolutionStep); IsFinal(known)) {
    lastState = known;
    return known;
  }
  if (IsEndOfPath(rack.rowConnectedToTop, anchor)) {
    SetClusterState(field.ClusterID(), rack.resolutionStep, State::ConnectedToAnchor);
    return State::ConnectedToAnchor;
  }
  CurrentSearch().visitedClusters.Add(field.ClusterID());

  const Direction start = DirectionTowards(anchor);
  const int rowSign = GetSignFromEvenOrOdd(field.Row());
  for (int i = 0; i < 6; ++i) {
    // Tries the directions from `start` outwards: 0, -1, 1, -2, 2, -3. In odd rows the signs are reversed.
    const int clockwiseSteps = rowSign * GetSignFromEvenOrOdd(i) * ((i + 1) / 2);
    RackHexField* neighbour = field.Neighbour(HexOrientation::TurnedClockwise(start, clockwiseSteps));
    if (!neighbour || !HoldsSolidBubble(*neighbour) || rack.IsAboutToPop(*neighbour)) continue;
    const State result = FindPathThrough(neighbour->Node(), rack, anchor);
    if (!IsFinal(result)) continue;
    SetClusterState(field.ClusterID(), rack.resolutionStep, result);
    return result;
  }
  lastState = State::Abandonded;
  CurrentSearch().deadEnds.push_back(this);
  return State::Abandonded;
}

/// Only searches from the neighbour if this step doesn't know its result yet.
RackNode::State RackNode::FindPathThrough(RackNode& neighbour, const RackInfo& rack,
                                          const RackHexField* anchor) {
  const int clusterID = neighbour.field.ClusterID();
  if (const State known = CheckClusterState(clusterID, rack.resolutionStep); IsFinal(known)) {
    neighbour.lastState = known;
    return known;
  }
  const bool wasVisited =
      neighbour.lastResolutionStep == rack.resolutionStep && neighbour.lastState != State::Unknown;
  if (!wasVisited) return neighbour.FindPathToAnchor(rack, anchor);
  if (IsFinal(neighbour.lastState)) SetClusterState(clusterID, rack.resolutionStep, neighbour.lastState);
  return neighbour.lastState;
}

bool RackNode::IsEndOfPath(int rowConnectedToTop, const RackHexField* anchor) const {
  // Any anchor on the way ends the search, not only `anchor`. The list of an anchor contains the anchor
  // itself.
  const bool isAnchor = std::ranges::find(field.Anchors(), &field) != field.Anchors().end();
  return isAnchor || (anchor ? anchor == &field : field.Row() == rowConnectedToTop);
}

/// Returns an upward direction if `anchor` is null.
Direction RackNode::DirectionTowards(const RackHexField* anchor) const {
  if (!anchor) return field.Row() % 2 == 0 ? Direction::UpRight : Direction::UpLeft;
  const auto& transform = field.GetTransform();
  const Engine::Vec3 towardsAnchor = anchor->GetTransform().Position() - transform.Position();
  return HexOrientation::ToDirection(Engine::Vec2(towardsAnchor), Engine::Vec2(transform.Up()));
}

RackHexField* RackNode::FindClosestAnchor() const {
  RackHexField* closest = nullptr;
  float shortestDistance = 0;
  for (RackHexField* anchor : field.Anchors()) {
    const float distance = glm::distance(anchor->GetTransform().Position(), field.GetTransform().Position());
    if (closest && distance >= shortestDistance) continue;
    closest = anchor;
    shortestDistance = distance;
  }
  return closest;
}

/// Removes the anchor from the list of this field and, neighbour by neighbour, of all fields that are
/// connected to it. Stops at the cluster `matchedClusterID`, which is about to leave the rack.
void RackNode::RemoveAnchorFromAllConnectedNodes(const RackHexField* anchor, int matchedClusterID) {
  std::erase(field.Anchors(), anchor);
  for (Direction direction : HexOrientation::AllDirections) {
    RackHexField* neighbour = field.Neighbour(direction);
    if (!neighbour || neighbour->ClusterID() == matchedClusterID) continue;
    if (std::ranges::find(neighbour->Anchors(), anchor) != neighbour->Anchors().end())
      neighbour->Node().RemoveAnchorFromAllConnectedNodes(anchor, matchedClusterID);
  }
}

/// Called when this bubble turns out to be connected to an anchor. Bubbles that earlier steps have found
/// disconnected are connected, too, if they are linked to this one.
void RackNode::PropagateConnectedStatusToDisconnectedNeighbours(int resolutionStep) {
  auto& disconnectedClusters = CurrentSearch().disconnectedClusters;
  disconnectedClusters.Clear();
  CollectClusterIDsOfDisconnectedBubbles(resolutionStep);
  for (int id : disconnectedClusters) RecordClusterState(id, resolutionStep, State::ConnectedToAnchor);
}

/// Called for a bubble that is connected to an anchor. So the bubbles linked to it are connected, too.
/// Collects, neighbour by neighbour, those that earlier searches have found disconnected. The caller corrects
/// the results of their clusters.
void RackNode::CollectClusterIDsOfDisconnectedBubbles(int resolutionStep) {
  for (Direction direction : HexOrientation::AllDirections) {
    RackHexField* neighbour = field.Neighbour(direction);
    if (!neighbour || !HoldsSolidBubble(*neighbour)) continue;
    RackNode& node = neighbour->Node();
    // Resolution steps count up, so earlier searches have left lower numbers.
    const bool wasVisited = node.lastResolutionStep >= resolutionStep;
    if (wasVisited || !node.IsDisconnected()) continue;
    node.lastResolutionStep = resolutionStep;  // marks the neighbour as visited
    CurrentSearch().disconnectedClusters.Add(neighbour->ClusterID());
    node.CollectClusterIDsOfDisconnectedBubbles(resolutionStep);
  }
}

void RackNode::ClusterIDChanged(int oldClusterID) {
  const auto& clusterResults = CurrentSearch().clusterResults;
  const int clusterID = field.ClusterID();
  const bool hasResult = clusterResults.ContainsKey(clusterID);
  // Results about a cluster of empty fields say nothing about bubbles.
  const bool hasOldResult = clusterResults.ContainsKey(oldClusterID) &&
                            !field.Rack()->Clusters().IsAnEmptyFieldCluster(oldClusterID);
  ClusterResult result{.resolutionStep = -1, .state = State::Unknown};  // if neither cluster has a result
  if (hasResult && hasOldResult)
    result = LaterResult(clusterResults[clusterID], clusterResults[oldClusterID]);
  else if (hasOldResult)
    result = clusterResults[oldClusterID];
  else if (hasResult)
    return;  // the new cluster keeps its own result
  SetClusterState(clusterID, result.resolutionStep, result.state);
}

}  // namespace QIV::Gameplay
