#include "game/gameplay/rack/row_connected_to_top.h"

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
  bool runHasBegun = false, runHasEnded = false;
  for (int column = 0; column < HexMath::ColumnsOf(candidateRow); ++column) {
    RackHexField* field = rack.Item(column, candidateRow);
    const bool isSolid =
        field && field->CurrentBubble() && field->CurrentBubbleStatus() != BubbleStatus::Ghosting;
    if (!isSolid) {
      runHasEnded = runHasBegun;
      continue;
    }
    if (runHasEnded || !field->Anchors().empty()) return false;
    runHasBegun = true;
  }
  return runHasBegun;
}

void RowConnectedToTop::Recompute(int fromRow, int matchedClusterID, bool mayMoveDown) {
  int candidateRow = fromRow;
  while (candidateRow >= 0 && ContainsCluster(candidateRow, matchedClusterID)) --candidateRow;
  if (candidateRow < 0) {
    row = 0;
    return;
  }
  if (candidateRow >= row && !mayMoveDown) return;  // rows count from the top
  while (candidateRow > 0 && !BubblesFormOneRun(candidateRow)) --candidateRow;
  row = candidateRow;
}

void RowConnectedToTop::BubbleSwitchesGhosting(int bubbleRow, int currentTurn, int matchedClusterID) {
  if (ghostingTurn < currentTurn) {
    ghostingTurn = currentTurn;
    rowBeforeGhosting = row;
    rackChangedSinceGhosting = false;
  }
  if (row >= bubbleRow) Recompute(bubbleRow - 1, matchedClusterID, /*mayMoveDown=*/false);
}

void RowConnectedToTop::RestoreRowBeforeGhosting(int currentTurn, int matchedClusterID) {
  if (ghostingTurn != currentTurn) return;
  if (rackChangedSinceGhosting)
    Recompute(rowBeforeGhosting, matchedClusterID, /*mayMoveDown=*/true);
  else
    row = rowBeforeGhosting;
  rowBeforeGhosting = row;           // the next call in this turn returns to this row
  rackChangedSinceGhosting = false;  // until RackChanged is called
}

}  // namespace QIV::Gameplay
