// A row whose bubbles are all connected to the top row, so that searches for loose bubbles can end there.
#pragma once

namespace QIV::Gameplay {

class Rack;

/// All bubbles of this row are connected to the top. So a search for the top can stop at any of them.
class RowConnectedToTop {
 public:
  explicit RowConnectedToTop(const Rack& rack) : rack(rack) {}

  int Row() const { return row; }
  void Reset() {
    row = 0;
    ghostingTurn = rowBeforeGhosting = -1;
    rackChangedSinceGhosting = false;
  }
  /// Chooses a new row whose bubbles are all connected to the top. Searches upwards from `fromRow`, and
  /// starts above the cluster `matchedClusterID`, because this cluster is about to pop. If `mayMoveDown` is
  /// false, keeps the current row unless the new one is above it.
  void Recompute(int fromRow, int matchedClusterID, bool mayMoveDown);

  void RackChanged() { rackChangedSinceGhosting = true; }
  /// Called when a bubble in `bubbleRow` starts or stops ghosting (being see-through). Moves the
  /// connected row above this bubble, because solid bubbles can't hang from a ghosting one. The first call in
  /// a turn remembers the old row.
  void BubbleSwitchesGhosting(int bubbleRow, int currentTurn, int matchedClusterID);
  /// Moves the connected row back if bubbles that
  /// became see-through ("ghosting") or solid again in this turn have moved it up. If the rack has changed
  /// since, searches upwards from the old row for one that is still connected.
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
