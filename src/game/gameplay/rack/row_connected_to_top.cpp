#include "game/gameplay/rack/row_connected_to_top.h"

#include <algorithm>

#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

bool RowConnectedToTop::ContainsCluster(int candidateRow, int clusterID) const {
  for (int column = 0; column < HexMath::ColumnsOf(candidateRow); ++column)
    if (const RackHexField* field = rack.Item(column, candidateRow); field && field->ClusterID() == clusterID)
      return true;
  return false;
}

/// Whether the row's bubbles lie side by side, without a gap. See-through ("ghosting") bubbles count as gaps,
/// because solid bubbles can't hang from them. Returns false if a bubble hangs from an anchor bubble, because
/// it may not be connected to the top.
bool RowConnectedToTop::BubblesFormOneRun(int candidateRow) const {
  int runs = 0;
  bool previousIsSolid = false;
  for (int column = 0; column < HexMath::ColumnsOf(candidateRow); ++column) {
    RackHexField* field = rack.Item(column, candidateRow);
    const bool isSolid =
        field && field->CurrentBubble() && field->CurrentBubbleStatus() != BubbleStatus::Ghosting;
    if (isSolid && !field->Anchors().empty()) return false;
    if (isSolid && !previousIsSolid) ++runs;
    previousIsSolid = isSolid;
  }
  return runs == 1;
}

/// Searches upwards. Returns -1 if the cluster reaches up to the top row.
int RowConnectedToTop::FindRowWithoutCluster(int fromRow, int clusterID) const {
  int candidateRow = fromRow;
  while (candidateRow >= 0 && ContainsCluster(candidateRow, clusterID)) --candidateRow;
  return candidateRow;
}

/// Searches upwards for a row whose bubbles hold each other. Then one of them, which hangs from the row
/// above, is enough to connect them all to the top.
int RowConnectedToTop::FindRowWithoutGaps(int fromRow) const {
  int candidateRow = fromRow;
  while (candidateRow > 0 && !BubblesFormOneRun(candidateRow)) --candidateRow;
  return std::max(candidateRow, 0);  // the top row itself always qualifies
}

void RowConnectedToTop::ChooseFrom(int fromRow, int matchedClusterID) {
  row = FindRowWithoutGaps(FindRowWithoutCluster(fromRow, matchedClusterID));
}

void RowConnectedToTop::MoveAbove(int changedRow, int matchedClusterID) {
  const bool isAbove = row < changedRow;  // rows count from the top
  if (!isAbove) ChooseFrom(changedRow - 1, matchedClusterID);
}

void RowConnectedToTop::MoveAboveCluster(int clusterID, int rowOfCluster) {
  const int rowAboveCluster = FindRowWithoutCluster(rowOfCluster - 1, clusterID);
  const bool isAbove = row <= rowAboveCluster;  // rows count from the top
  if (!isAbove) row = FindRowWithoutGaps(rowAboveCluster);
}

void RowConnectedToTop::MoveAboveTemporarily(int bubbleRow) {
  const bool isFirstInTurn = turnOfRowToRestore < rack.CurrentTurn();
  if (isFirstInTurn) RememberRowToRestore();
  MoveAbove(bubbleRow, rack.MatchedClusterID());
}

void RowConnectedToTop::RememberRowToRestore() {
  rowToRestore = row;
  turnOfRowToRestore = rack.CurrentTurn();
  rackHasChanged = false;
}

/// The rack calls this twice at the end of a turn: before it checks the see-through ("ghosting") bubbles, and
/// after that, because the checks move the row again.
void RowConnectedToTop::UndoTemporaryMove() {
  const bool hasRowToRestore = turnOfRowToRestore == rack.CurrentTurn();
  if (!hasRowToRestore) return;
  if (rackHasChanged)  // the old row may no longer be connected to the top
    ChooseFrom(rowToRestore, rack.MatchedClusterID());
  else
    row = rowToRestore;
  RememberRowToRestore();  // for the second call
}

}  // namespace QIV::Gameplay
