#include "game/gameplay/rack/rack_node.h"

#include "engine/base/state.h"
#include "game/collections/dictionary.h"
#include "game/collections/fast_list_of_uniques.h"
#include "game/gameplay/rack/cluster_info.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay {

using HexOrientation::Direction;

namespace {
struct ClusterRecord {
  int resolutionStep;
  RackNode::State state;
};
struct Search {
  Vexo::GCFree::Dictionary<int, ClusterRecord> clusterRecords{256};
  Vexo::GCFree::FastListOfUniques<int> checkedClusters;  // ids that the current search has visited
  std::vector<RackNode*> deadEnds;  // nodes that get the final result of the search when it ends
  std::vector<RackNode*> ghosts;    // ghosting bubbles that touch each other
};
Search& CurrentSearch() { return Engine::State::Get<Search>(); }

/// Returns 1 for even numbers and -1 for odd ones.
constexpr int GetSignFromEvenOrOdd(int number) { return number % 2 == 0 ? 1 : -1; }
bool IsFinal(RackNode::State state) {
  return state == RackNode::State::ConnectedToAnchor || state == RackNode::State::DissconnectedFromAnchor;
}
bool IsBeingMatched(const RackHexField& field, int matchedClusterID) {
  return matchedClusterID != ClusterInfo::noCluster && field.ClusterID() == matchedClusterID;
}
bool HoldsSolidBubble(const RackHexField& field) {
  return field.CurrentBubbleType() != BubbleType::None &&
         field.CurrentBubbleStatus() != BubbleStatus::Ghosting;
}
}  // namespace

RackNode::State RackNode::CheckClusterState(int clusterID) {
  ClusterRecord record;
  return CurrentSearch().clusterRecords.TryGetValue(clusterID, record) ? record.state
                                                                       : State::ConnectedToAnchor;
}
RackNode::State RackNode::CheckClusterState(int clusterID, int resolutionStep) {
  ClusterRecord record;
  const bool isKnown = CurrentSearch().clusterRecords.TryGetValue(clusterID, record);
  return isKnown && record.resolutionStep == resolutionStep ? record.state : State::Unknown;
}
void RackNode::RecordClusterState(int clusterID, int resolutionStep, State state) {
  // A bubble that starts ghosting has left its cluster and has no new one yet.
  if (clusterID != ClusterInfo::noCluster)
    CurrentSearch().clusterRecords.Set(clusterID, {resolutionStep, state});
}
void RackNode::RecordStateOfCheckedClusters(int resolutionStep, State state) {
  for (int id : CurrentSearch().checkedClusters) RecordClusterState(id, resolutionStep, state);
}
bool RackNode::ClusterIsDisconnected(int clusterID) {
  const State state = CheckClusterState(clusterID);
  return state == State::DissconnectedFromAnchor || state == State::StillChecking;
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
  CurrentSearch().clusterRecords.Clear();
  CurrentSearch().checkedClusters.Clear();
  CurrentSearch().deadEnds.clear();
}

void RackNode::CheckConnectionToAnchor(int resolutionStep, int matchedClusterID, int proxyRow) {
  if (!field.CurrentBubble() || IsBeingMatched(field, matchedClusterID)) {
    lastState = State::Unknown;
    return;
  }
  if (field.CurrentBubbleStatus() == BubbleStatus::Ghosting)
    return CheckConnectionOfGhosts(resolutionStep, matchedClusterID, proxyRow);
  if (lastResolutionStep == resolutionStep && lastState == CheckClusterState(field.ClusterID())) return;
  Search& search = CurrentSearch();
  search.checkedClusters.Clear();
  const RackHexField* anchor = FindClosestAnchor();
  lastState = FindPathToAnchor(resolutionStep, matchedClusterID, proxyRow, anchor);
  if (anchor && lastState != State::ConnectedToAnchor) {
    // This anchor can't be reached. Searches for the next one, or for the top of the rack if no anchor is
    // left.
    RecordStateOfCheckedClusters(resolutionStep, State::Unknown);
    search.checkedClusters.Clear();
    for (RackNode* node : search.deadEnds)
      node->lastState = State::Unknown;  // so that later searches of this step check it again
    search.deadEnds.clear();
    RemoveAnchorFromAllConnectedNodes(anchor, matchedClusterID);
    CheckConnectionToAnchor(field.Rack()->AdvanceResolutionStep(), matchedClusterID, proxyRow);
    return;
  }
  if (lastState == State::ConnectedToAnchor) {
    PropagateConnectedStatusToDisconnectedNeighbours(resolutionStep);
  } else if (lastState == State::Abandonded) {
    RecordStateOfCheckedClusters(resolutionStep, State::DissconnectedFromAnchor);
    lastResolutionStep = resolutionStep;
    lastState = State::DissconnectedFromAnchor;
  }
  for (RackNode* node : search.deadEnds)
    if (node->lastState == State::Abandonded)
      node->SetClusterState(node->field.ClusterID(), resolutionStep, lastState);
  search.deadEnds.clear();
}

/// Ghosting bubbles can hang from solid bubbles and from each other, but solid bubbles can't hang from them.
void RackNode::CheckConnectionOfGhosts(int resolutionStep, int matchedClusterID, int proxyRow) {
  auto& ghosts = CurrentSearch().ghosts;
  ghosts.assign(1, this);
  State result = State::DissconnectedFromAnchor;
  for (std::size_t i = 0; i < ghosts.size(); ++i) {  // the loop adds ghosts
    if (ghosts[i]->field.Row() == 0) result = State::ConnectedToAnchor;
    for (Direction direction : HexOrientation::AllDirections) {
      RackHexField* neighbour = ghosts[i]->field.Neighbour(direction);
      if (!neighbour || !neighbour->CurrentBubble() || IsBeingMatched(*neighbour, matchedClusterID)) continue;
      RackNode& node = neighbour->Node();
      if (neighbour->CurrentBubbleStatus() == BubbleStatus::Ghosting) {
        if (std::ranges::find(ghosts, &node) == ghosts.end()) ghosts.push_back(&node);
        continue;
      }
      node.CheckConnectionToAnchor(resolutionStep, matchedClusterID, proxyRow);
      if (!node.IsDisconnected()) result = State::ConnectedToAnchor;
    }
  }
  for (RackNode* ghost : ghosts) ghost->SetClusterState(ghost->field.ClusterID(), resolutionStep, result);
}

/// Searches for a way through solid bubbles to `anchor` or, if that is null, to `proxyRow`. Returns
/// Abandonded if this field is a dead end.
RackNode::State RackNode::FindPathToAnchor(int resolutionStep, int matchedClusterID, int proxyRow,
                                           const RackHexField* anchor) {
  if (IsBeingMatched(field, matchedClusterID)) return State::Abandonded;
  lastResolutionStep = resolutionStep;
  lastState = State::StillChecking;
  if (const State known = CheckClusterState(field.ClusterID(), resolutionStep); IsFinal(known)) {
    lastState = known;
    return known;
  }
  if (IsEndOfPath(proxyRow, anchor)) {
    SetClusterState(field.ClusterID(), resolutionStep, State::ConnectedToAnchor);
    return State::ConnectedToAnchor;
  }
  CurrentSearch().checkedClusters.Add(field.ClusterID());

  const Direction start = DirectionTowards(anchor);
  const int rowSign = GetSignFromEvenOrOdd(field.Row());
  for (int i = 0; i < 6; ++i) {
    // Tries the directions from `start` outwards: 0, -1, 1, -2, 2, -3. In odd rows the signs are reversed.
    const int clockwiseSteps = rowSign * GetSignFromEvenOrOdd(i) * ((i + 1) / 2);
    RackHexField* neighbour = field.Neighbour(HexOrientation::Turned(start, clockwiseSteps));
    if (!neighbour || !HoldsSolidBubble(*neighbour) || IsBeingMatched(*neighbour, matchedClusterID)) continue;
    const State result =
        FindPathThrough(neighbour->Node(), resolutionStep, matchedClusterID, proxyRow, anchor);
    if (!IsFinal(result)) continue;
    SetClusterState(field.ClusterID(), resolutionStep, result);
    return result;
  }
  lastState = State::Abandonded;
  CurrentSearch().deadEnds.push_back(this);
  return State::Abandonded;
}

/// Only searches from the neighbour if this step doesn't know its result yet.
RackNode::State RackNode::FindPathThrough(RackNode& neighbour, int resolutionStep, int matchedClusterID,
                                          int proxyRow, const RackHexField* anchor) {
  const int clusterID = neighbour.field.ClusterID();
  if (const State known = CheckClusterState(clusterID, resolutionStep); IsFinal(known)) {
    neighbour.lastState = known;
    return known;
  }
  const bool wasVisited =
      neighbour.lastResolutionStep == resolutionStep && neighbour.lastState != State::Unknown;
  if (!wasVisited) return neighbour.FindPathToAnchor(resolutionStep, matchedClusterID, proxyRow, anchor);
  if (IsFinal(neighbour.lastState)) SetClusterState(clusterID, resolutionStep, neighbour.lastState);
  return neighbour.lastState;
}

bool RackNode::IsEndOfPath(int proxyRow, const RackHexField* anchor) const {
  // Any anchor on the way ends the search, not only `anchor`. The list of an anchor contains the anchor
  // itself.
  const bool isAnchor = std::ranges::find(field.Anchors(), &field) != field.Anchors().end();
  return isAnchor || (anchor ? anchor == &field : field.Row() == proxyRow);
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

void RackNode::RemoveAnchorFromAllConnectedNodes(const RackHexField* anchor, int matchedClusterID) {
  std::erase(field.Anchors(), anchor);
  for (Direction direction : HexOrientation::AllDirections) {
    RackHexField* neighbour = field.Neighbour(direction);
    if (!neighbour || neighbour->ClusterID() == matchedClusterID) continue;
    if (std::ranges::find(neighbour->Anchors(), anchor) != neighbour->Anchors().end())
      neighbour->Node().RemoveAnchorFromAllConnectedNodes(anchor, matchedClusterID);
  }
}

void RackNode::PropagateConnectedStatusToDisconnectedNeighbours(int resolutionStep) {
  RecordStateOfCheckedClusters(resolutionStep, State::ConnectedToAnchor);
  CurrentSearch().checkedClusters.Clear();
  CollectClusterIDsOfDisconnectedBubbles(resolutionStep);
  RecordStateOfCheckedClusters(resolutionStep, State::ConnectedToAnchor);
}

/// Adds the clusters of all disconnected bubbles that are linked to this one to the checked clusters.
void RackNode::CollectClusterIDsOfDisconnectedBubbles(int resolutionStep) {
  for (Direction direction : HexOrientation::AllDirections) {
    RackHexField* neighbour = field.Neighbour(direction);
    if (!neighbour || !HoldsSolidBubble(*neighbour)) continue;
    RackNode& node = neighbour->Node();
    if (node.lastResolutionStep >= resolutionStep || !node.IsDisconnected()) continue;
    node.lastResolutionStep = resolutionStep;
    CurrentSearch().checkedClusters.Add(neighbour->ClusterID());
    node.CollectClusterIDsOfDisconnectedBubbles(resolutionStep);
  }
}

void RackNode::ClusterIDChanged(int oldClusterID) {
  const auto& clusterRecords = CurrentSearch().clusterRecords;
  const int clusterID = field.ClusterID();
  ClusterRecord record, oldRecord;
  const bool hasRecord = clusterRecords.TryGetValue(clusterID, record);
  const bool hasOldRecord = clusterRecords.TryGetValue(oldClusterID, oldRecord) &&
                            !field.Rack()->Clusters().IsAnEmptyFieldCluster(oldClusterID);
  if (!hasOldRecord) {
    if (!hasRecord) SetClusterState(clusterID, /*resolutionStep=*/-1, State::Unknown);
    return;
  }
  // The newer record is valid. If both are from the same step, it is enough that one is disconnected.
  if (!hasRecord || oldRecord.resolutionStep > record.resolutionStep) {
    record = oldRecord;
  } else if (oldRecord.resolutionStep == record.resolutionStep &&
             (ClusterIsDisconnected(clusterID) || ClusterIsDisconnected(oldClusterID))) {
    record.state = State::DissconnectedFromAnchor;
  }
  SetClusterState(clusterID, record.resolutionStep, record.state);
}

}  // namespace QIV::Gameplay
