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
  int step;
  RackNode::State state;
};
struct Search {
  Vexo::GCFree::Dictionary<int, ClusterRecord> records{256};
  Vexo::GCFree::FastListOfUniques<int> checkedClusters;  // ids that the current search has visited
  std::vector<RackNode*> abandoned;  // dead ends, which also get the final result of the search
  std::vector<RackNode*> ghosts;     // ghosting bubbles that touch each other
};
Search& Searching() { return Engine::State::Part<Search>(); }

constexpr int Sign(int number) { return number % 2 == 0 ? 1 : -1; }
bool Final(RackNode::State state) {
  return state == RackNode::State::ConnectedToAnchor || state == RackNode::State::DissconnectedFromAnchor;
}
}  // namespace

RackNode::State RackNode::CheckClusterState(int clusterID) {
  ClusterRecord record;
  return Searching().records.TryGetValue(clusterID, record) ? record.state : State::ConnectedToAnchor;
}
RackNode::State RackNode::CheckClusterState(int clusterID, int step) {
  ClusterRecord record;
  return Searching().records.TryGetValue(clusterID, record) && record.step == step ? record.state
                                                                                   : State::Unknown;
}
void RackNode::Record(int clusterID, int step, State state) {
  // A bubble that starts ghosting has left its cluster and has no new one yet.
  if (clusterID >= 0) Searching().records.Set(clusterID, {step, state});
}
bool RackNode::ClusterIsDisconnected(int clusterID) {
  const State state = CheckClusterState(clusterID);
  return state == State::DissconnectedFromAnchor || state == State::StillChecking;
}

void RackNode::SetClusterState(int clusterID, int step, State state) {
  lastStep = step;
  lastState = state;
  Record(clusterID, step, state);
}

bool RackNode::IsDisconnected() const { return ClusterIsDisconnected(field.ClusterID()); }

void RackNode::Clear() {
  lastStep = -1;
  lastState = State::ConnectedToAnchor;
}
void RackNode::ClearStatics() {
  Searching().records.Clear();
  Searching().checkedClusters.Clear();
  Searching().abandoned.clear();
}

bool RackNode::IsHole(const RackHexField& f) {
  return f.CurrentBubbleType() == BubbleType::None || f.CurrentBubbleStatus() == BubbleStatus::Ghosting;
}

void RackNode::CheckConnectionToAnchor(int step, int matched, int proxyRow) {
  auto& search = Searching();
  if ((matched >= 0 && field.ClusterID() == matched) || !field.CurrentBubble()) {
    lastState = State::Unknown;
    return;
  }
  if (field.CurrentBubbleStatus() == BubbleStatus::Ghosting)
    return CheckConnectionOfGhosts(step, matched, proxyRow);
  if (lastStep == step && lastState == CheckClusterState(field.ClusterID())) return;
  search.checkedClusters.Clear();
  const RackHexField* anchor = FindClosestAnchor();
  lastState = FindPathToAnchor(step, matched, proxyRow, anchor);
  if (anchor && lastState != State::ConnectedToAnchor) {
    // This anchor can't be reached. Searches for the next one, or for the top of the rack if no anchor is
    // left.
    for (int id : search.checkedClusters) Record(id, step, State::Unknown);
    search.checkedClusters.Clear();
    for (RackNode* node : search.abandoned)
      node->lastState = State::Unknown;  // so that later searches of this step check it again
    search.abandoned.clear();
    RemoveAnchorFromAllConnectedNodes(anchor, matched);
    CheckConnectionToAnchor(field.Rack()->AdvanceResolutionStep(), matched, proxyRow);
    return;
  }
  if (lastState == State::ConnectedToAnchor) {
    PropagateConnectedStatusToDisconnectedNeighbours(step);
  } else if (lastState == State::Abandonded) {
    for (int id : search.checkedClusters) Record(id, step, State::DissconnectedFromAnchor);
    lastStep = step;
    lastState = State::DissconnectedFromAnchor;
  }
  for (RackNode* node : search.abandoned)
    if (node->lastState == State::Abandonded) node->SetClusterState(node->field.ClusterID(), step, lastState);
  search.abandoned.clear();
}

/// Ghosting bubbles can hang from solid bubbles and from each other, but solid bubbles can't hang from them.
void RackNode::CheckConnectionOfGhosts(int step, int matched, int proxyRow) {
  auto& ghosts = Searching().ghosts;
  ghosts.assign(1, this);
  State answer = State::DissconnectedFromAnchor;
  for (std::size_t i = 0; i < ghosts.size(); ++i) {
    if (ghosts[i]->field.Row() == 0) answer = State::ConnectedToAnchor;
    for (Direction d : HexOrientation::AllDirections) {
      RackHexField* next = ghosts[i]->field.Neighbour(d);
      if (!next || !next->CurrentBubble() || (matched >= 0 && next->ClusterID() == matched)) continue;
      RackNode& node = next->Node();
      if (next->CurrentBubbleStatus() == BubbleStatus::Ghosting) {
        if (std::find(ghosts.begin(), ghosts.end(), &node) == ghosts.end()) ghosts.push_back(&node);
        continue;
      }
      node.CheckConnectionToAnchor(step, matched, proxyRow);
      if (!node.IsDisconnected()) answer = State::ConnectedToAnchor;
    }
  }
  for (RackNode* ghost : ghosts) ghost->SetClusterState(ghost->field.ClusterID(), step, answer);
}

RackNode::State RackNode::FindPathToAnchor(int step, int matched, int proxyRow, const RackHexField* anchor) {
  if (matched >= 0 && field.ClusterID() == matched) return State::Abandonded;
  lastStep = step;
  lastState = State::StillChecking;
  if (const State known = CheckClusterState(field.ClusterID(), step); Final(known)) return lastState = known;

  const int side = Sign(field.Row());
  Direction start = side > 0 ? Direction::UpRight : Direction::UpLeft;
  // Any anchor on the way ends the search, not only `anchor`.
  const bool isAnchor = std::ranges::find(field.Anchors(), &field) != field.Anchors().end();
  const bool arrived = isAnchor || (anchor ? anchor == &field : field.Row() == proxyRow);
  if (arrived) {
    SetClusterState(field.ClusterID(), step, State::ConnectedToAnchor);
    return State::ConnectedToAnchor;
  }
  if (anchor) {
    const auto& own = field.GetTransform();
    const Engine::Vec3 way = anchor->GetTransform().Position() - own.Position();
    start = HexOrientation::ToDirection(Engine::Vec2(way), Engine::Vec2(own.Up()));
  }
  Searching().checkedClusters.Add(field.ClusterID());

  // Tries the directions from `start` outwards: 0, -1, 1, -2, 2, -3.
  for (int i = 0; i < 6; ++i) {
    RackHexField* next = field.Neighbour(HexOrientation::Turned(start, Sign(i) * ((i + 1) / 2) * side));
    if (!next || IsHole(*next) || (matched >= 0 && next->ClusterID() == matched)) continue;
    RackNode& node = next->Node();
    State answer = CheckClusterState(next->ClusterID(), step);
    if (Final(answer)) {
      node.lastState = answer;
    } else if (node.lastStep == step && Final(node.lastState)) {
      answer = node.lastState;
      SetClusterState(next->ClusterID(), step, answer);
    } else if (node.lastStep == step && node.lastState != State::Unknown) {
      continue;  // the search has already been there
    } else {
      answer = node.FindPathToAnchor(step, matched, proxyRow, anchor);
    }
    if (!Final(answer)) continue;
    SetClusterState(field.ClusterID(), step, answer);
    return answer;
  }
  lastState = State::Abandonded;
  Searching().abandoned.push_back(this);
  return State::Abandonded;
}

RackHexField* RackNode::FindClosestAnchor() const {
  RackHexField* closest = nullptr;
  float least = 0;
  for (RackHexField* anchor : field.Anchors()) {
    const float distance = glm::distance(anchor->GetTransform().Position(), field.GetTransform().Position());
    if (closest && distance >= least) continue;
    closest = anchor;
    least = distance;
  }
  return closest;
}

void RackNode::RemoveAnchorFromAllConnectedNodes(const RackHexField* anchor, int matched) {
  std::erase(field.Anchors(), anchor);
  for (Direction d : HexOrientation::AllDirections) {
    RackHexField* next = field.Neighbour(d);
    if (!next || next->ClusterID() == matched) continue;
    auto& anchors = next->Anchors();
    if (std::find(anchors.begin(), anchors.end(), anchor) != anchors.end())
      next->Node().RemoveAnchorFromAllConnectedNodes(anchor, matched);
  }
}

void RackNode::PropagateConnectedStatusToDisconnectedNeighbours(int step) {
  auto& checked = Searching().checkedClusters;
  for (int id : checked) Record(id, step, State::ConnectedToAnchor);
  checked.Clear();
  CollectClusterIDsOfDisconnectedBubbles(step);
  for (int id : checked) Record(id, step, State::ConnectedToAnchor);
}

void RackNode::CollectClusterIDsOfDisconnectedBubbles(int step) {
  for (Direction d : HexOrientation::AllDirections) {
    RackHexField* next = field.Neighbour(d);
    if (!next || IsHole(*next)) continue;
    RackNode& node = next->Node();
    if (node.lastStep >= step || !node.IsDisconnected()) continue;
    node.lastStep = step;
    Searching().checkedClusters.Add(next->ClusterID());
    node.CollectClusterIDsOfDisconnectedBubbles(step);
  }
}

void RackNode::ClusterIDChanged(int oldClusterID) {
  auto& records = Searching().records;
  const int id = field.ClusterID();
  ClusterRecord before, now;
  const bool known = records.TryGetValue(id, now);
  if (!records.TryGetValue(oldClusterID, before) ||
      field.Rack()->Clusters().IsAnEmptyFieldCluster(oldClusterID)) {
    if (!known) SetClusterState(id, -1, State::Unknown);
    return;
  }
  if (!known || before.step > now.step) {
    now = before;
  } else if (before.step == now.step && (ClusterIsDisconnected(id) || ClusterIsDisconnected(oldClusterID))) {
    now.state = State::DissconnectedFromAnchor;
  }
  SetClusterState(id, now.step, now.state);
}

}  // namespace QIV::Gameplay
