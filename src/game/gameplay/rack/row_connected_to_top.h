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
    turnOfRowToRestore = rowToRestore = -1;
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

  void RackChanged() { rackHasChanged = true; }
  /// Called when a bubble becomes see-through ("ghosting") or solid again. In both cases, the bubbles of its
  /// row may no longer be connected to the top. So moves the row above this bubble until the end of the turn.
  void BubbleSwitchesGhosting(int bubbleRow);
  /// Called at the end of a turn. If BubbleSwitchesGhosting has moved the row up, moves it back.
  void RestoreRowBeforeGhosting();

 private:
  int FindRowWithoutCluster(int fromRow, int clusterID) const;
  int FindRowWithoutGaps(int fromRow) const;
  bool BubblesFormOneRun(int candidateRow) const;
  bool ContainsCluster(int candidateRow, int clusterID) const;

  const Rack& rack;
  int row = 0;
  int turnOfRowToRestore = -1;  // the last turn in which a bubble has started or stopped ghosting
  int rowToRestore = -1;
  bool rackHasChanged = false;
};

}  // namespace QIV::Gameplay
