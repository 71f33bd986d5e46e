// The anchor proxy row: bubbles connected to this row don't fall, so a search needn't go up to the top row.
#pragma once

namespace QIV::Gameplay {

class Rack;

/// All bubbles of this row are connected to the top. So a search for the top can stop at any of them.
class AnchorProxyRow {
 public:
  explicit AnchorProxyRow(const Rack& rack) : rack(rack) {}

  int Row() const { return row; }
  void Reset() {
    row = 0;
    simulationTurn = rowBeforeSimulation = -1;
    changedDuringSimulation = false;
  }
  /// Searches upwards from `fromRow` for a new anchor proxy row. Skips rows with bubbles of the cluster.
  /// Unless `forced` is true, keeps the current row if the new one would be lower.
  void Recompute(int fromRow, int clusterID, bool forced);

  void RackChanged() { changedDuringSimulation = true; }
  void GhostingBegins(int bubbleRow, int currentTurn, int matchedClusterID);
  void GhostingEnds(int currentTurn, int matchedClusterID);

 private:
  bool IsUnbrokenRun(int candidate) const;
  bool ContainsCluster(int candidate, int clusterID) const;

  const Rack& rack;
  int row = 0;
  int simulationTurn = -1, rowBeforeSimulation = -1;
  bool changedDuringSimulation = false;
};

}  // namespace QIV::Gameplay
