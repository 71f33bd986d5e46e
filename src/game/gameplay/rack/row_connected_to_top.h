// A row whose bubbles are all connected to the top row, so that searches for loose bubbles can end there.
#pragma once
#include "game/gameplay/rack/cluster_info.h"

namespace QIV::Gameplay {

class Rack;

/// All bubbles of this row are connected to the top. So a search for the top can stop at any of them.
class RowConnectedToTop {
 public:
  explicit RowConnectedToTop(const Rack& rack) : rack(rack) {}

  int Row() const { return row; }
  void Reset() {
    row = 0;
    rowToRestore = turnOfRowToRestore = -1;
    rackHasChanged = false;
  }
  /// Chooses the first row from `fromRow` upwards whose bubbles are all connected to the top. If a cluster is
  /// given, starts above it, because it is about to leave the rack.
  void ChooseFrom(int fromRow, int matchedClusterID = ClusterInfo::noCluster);
  /// Called when the bubbles of `changedRow` may no longer be connected to the top. Chooses a row above it,
  /// unless the current one is above it already.
  void MoveAbove(int changedRow, int matchedClusterID = ClusterInfo::noCluster);
  /// Called before a cluster pops. Moves the row above this cluster if necessary.
  void MoveAboveCluster(int clusterID, int rowOfCluster);

  /// Called when bubbles leave the rack or move. UndoTemporaryMove then can't simply go back to the old row,
  /// as it may no longer be connected to the top.
  void InvalidateRowToRestore() { rackHasChanged = true; }
  /// Called when a bubble becomes see-through ("ghosting") or solid again. Other bubbles can't hang from a
  /// see-through one, so its row may no longer be connected to the top. Chooses a row above it until
  /// UndoTemporaryMove is called.
  void MoveAboveTemporarily(int bubbleRow);
  /// Called at the end of a turn. If MoveAboveTemporarily was called in this turn, goes back to the row
  /// from before the first call.
  void UndoTemporaryMove();

 private:
  void RememberRowToRestore();
  int FindRowWithoutCluster(int fromRow, int clusterID) const;
  int FindRowWithoutGaps(int fromRow) const;
  bool BubblesFormOneRun(int candidateRow) const;
  bool ContainsCluster(int candidateRow, int clusterID) const;

  const Rack& rack;
  int row = 0;
  int rowToRestore = -1;
  int turnOfRowToRestore = -1;  // in other turns, there is no row to restore
  bool rackHasChanged = false;  // since the row to restore was stored
};

}  // namespace QIV::Gameplay
