// Finds out whether a field is connected to an anchor. This search is fast enough to run after each change.
// HeldFields (debug/rack_judge.cpp) is a simpler version of it.
#pragma once
#include "game/gameplay/contracts/hex_orientation.h"

namespace QIV::Gameplay {

class RackHexField;

/// Each field has a RackNode, which searches for a connection to an anchor. The result applies to the field's
/// whole cluster. It is valid for one resolution step, which ends when the rack changes.
class RackNode {
 public:
  enum class State {
    Unknown = -1,
    ConnectedToAnchor = 0,
    DissconnectedFromAnchor = 1,
    StillChecking = 2,
    Abandonded = 3
  };

  explicit RackNode(RackHexField& field) : field(field) {}

  /// Finds out whether an anchor (a special bubble) or the top of the rack still holds this field's bubble.
  /// IsDisconnected returns the result. RackInfo explains the parameters.
  void CheckConnectionToAnchor(int resolutionStep, int matchedClusterID, int rowConnectedToTop);
  /// The result of the latest check of this field's cluster.
  bool IsDisconnected() const;
  /// Call this when the field has moved to another cluster. The new cluster takes over what the last search
  /// has found out about the old one, if that is newer.
  void ClusterIDChanged(int oldClusterID);
  void Clear();
  /// Forgets all clusters, at the end of a level.
  static void ClearStatics();

 private:
  /// What a search must know about the rack.
  struct RackInfo {
    bool IsAboutToPop(const RackHexField& field) const;

    int resolutionStep;     // grows with each change of the rack; results of earlier steps are outdated
    int poppingClusterID;   // its bubbles hold nothing any more; noCluster if there is no match
    int rowConnectedToTop;  // all its bubbles hang from the top, so a search for the top can end there
  };

  /// The latest result for the cluster, or ConnectedToAnchor if there is none.
  static State CheckClusterState(int clusterID);
  /// The result of this step, or Unknown if there is none.
  static State CheckClusterState(int clusterID, int resolutionStep);
  static void RecordClusterState(int clusterID, int resolutionStep, State state);
  static void RecordStateOfVisitedClusters(int resolutionStep, State state);
  static bool ClusterIsDisconnected(int clusterID);

  /// Stores the result of a search, both for the cluster and for this node.
  void SetClusterState(int clusterID, int resolutionStep, State state);
  bool HasResultOfStep(int resolutionStep) const;
  void UpdateConnection(const RackInfo& rack);
  void SearchForAnchor(RackInfo rack);
  bool TryToReach(const RackHexField* anchor, const RackInfo& rack);
  void StoreResult(bool isConnected, int resolutionStep);
  State FindPathToAnchor(const RackInfo& rack, const RackHexField* anchor);
  State FindPathThrough(RackNode& neighbour, const RackInfo& rack, const RackHexField* anchor);
  bool IsEndOfPath(int rowConnectedToTop, const RackHexField* anchor) const;
  HexOrientation::Direction DirectionTowards(const RackHexField* anchor) const;
  void CheckConnectionOfGhosts(const RackInfo& rack);
  const std::vector<RackNode*>& CollectLinkedGhosts(const RackInfo& rack);
  bool UpdateSolidNeighbours(const RackInfo& rack) const;
  static void ForgetSearch(int resolutionStep);
  void PassResultToDeadEnds(int resolutionStep) const;
  RackHexField* FindClosestAnchor() const;
  void RemoveAnchorFromAllConnectedNodes(const RackHexField* anchor, int matchedClusterID);
  void PropagateConnectedStatusToDisconnectedNeighbours(int resolutionStep);
  void CollectClusterIDsOfDisconnectedBubbles(int resolutionStep);

  RackHexField& field;
  int lastResolutionStep = -1;  // the step of lastState
  State lastState = State::ConnectedToAnchor;
};

}  // namespace QIV::Gameplay
