// The anchor proxy row: a row that stands in for the top row in the search for an anchor.
#pragma once

namespace QIV::Gameplay {

class Rack;

/// Its bubbles form one unbroken run that hangs on the top, so a bubble that reaches it is held: the search
/// for a hold stays short. While bubbles ghost, their absence is tried out, and the row comes back
/// afterwards.
class AnchorProxyRow {
 public:
  explicit AnchorProxyRow(const Rack& rack) : rack(rack) {}

  int Row() const { return row; }
  void Reset() {
    row = 0;
    simulationTurn = rowBeforeSimulation = -1;
    changedDuringSimulation = false;
  }
  /// Looks upwards from a row for the first one that no field of the cluster reaches. Unless forced, never
  /// downwards.
  void Recompute(int fromRow, int clusterID, bool forced);

  void RackChanged() { changedDuringSimulation = true; }
  void GhostingBegins(int bubbleRow, int currentTurn, int matchedClusterID);
  void GhostingEnds(int currentTurn, int matchedClusterID);

 private:
  bool Qualifies(int candidate) const;
  bool Reaches(int candidate, int clusterID) const;

  const Rack& rack;
  int row = 0;
  int simulationTurn = -1, rowBeforeSimulation = -1;
  bool changedDuringSimulation = false;
};

}  // namespace QIV::Gameplay
