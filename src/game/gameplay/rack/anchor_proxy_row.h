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
    ghostingTurn = rowBeforeGhosting = -1;
    rackChangedSinceGhosting = false;
  }
  /// Searches upwards from `fromRow` for a new anchor proxy row. Skips rows with bubbles of the cluster.
  /// Unless `mayMoveDown` is true, keeps the current row if the new one would be lower.
  void Recompute(int fromRow, int clusterID, bool mayMoveDown);

  void RackChanged() { rackChangedSinceGhosting = true; }
  /// Called when a bubble in `bubbleRow` starts or stops ghosting. Remembers the row at the turn's first
  /// call.
  void BubbleSwitchesGhosting(int bubbleRow, int currentTurn, int matchedClusterID);
  /// Returns to the remembered row or, if the rack has changed since, searches for a new one from there.
  void RestoreRowBeforeGhosting(int currentTurn, int matchedClusterID);

 private:
  bool BubblesFormOneRun(int candidateRow) const;
  bool ContainsCluster(int candidateRow, int clusterID) const;

  const Rack& rack;
  int row = 0;
  int ghostingTurn = -1;  // the last turn in which a bubble has started or stopped ghosting
  int rowBeforeGhosting = -1;
  bool rackChangedSinceGhosting = false;
};

}  // namespace QIV::Gameplay
