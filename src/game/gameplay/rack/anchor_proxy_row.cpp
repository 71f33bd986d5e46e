/*
 * Finds the row at which a search for the top may stop, and moves it while bubbles ghost. Row 0 is
 * the top, so searches count down and fall back to 0. GhostingBegins saves the row once per turn
 * before moving it, and GhostingEnds brings it back if it gets the same turn number.
 */
#include "game/gameplay/rack/anchor_proxy_row.h"

#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

bool AnchorProxyRow::ContainsCluster(int candidate, int clusterID) const {
  for (int column = 0; column < HexMath::ColumnsOf(candidate); ++column)
    if (const RackHexField* field = rack.Item(column, candidate); field && field->ClusterID() == clusterID)
      return true;
  return false;
}

// Bubbles in columns 2 and 3 pass, but those in 2 and 4 fail at column 4, after the gap. Ghosting
// bubbles count as gaps, and an empty row fails.
bool AnchorProxyRow::IsUnbrokenRun(int candidate) const {
  bool begun = false, ended = false;
  for (int column = 0; column < HexMath::ColumnsOf(candidate); ++column) {
    RackHexField* field = rack.Item(column, candidate);
    const bool solid =
        field && field->CurrentBubble() && field->CurrentBubbleStatus() != BubbleStatus::Ghosting;
    if (!solid) {
      ended |= begun;
      continue;
    }
    if (ended || !field->Anchors().empty()) return false;
    begun = true;
  }
  return begun;
}

void AnchorProxyRow::Recompute(int fromRow, int clusterID, bool forced) {
  int candidate = fromRow;
  while (candidate >= 0 && ContainsCluster(candidate, clusterID)) --candidate;
  if (candidate < 0) {
    row = 0;
    return;
  }
  if (candidate >= row && !forced) return;
  while (candidate > 0 && !IsUnbrokenRun(candidate)) --candidate;
  row = candidate;
}

void AnchorProxyRow::GhostingBegins(int bubbleRow, int currentTurn, int matchedClusterID) {
  if (simulationTurn < currentTurn) {
    simulationTurn = currentTurn;
    changedDuringSimulation = false;
    rowBeforeSimulation = row;
  }
  // With row 5 and a bubble in row 3, the search starts at row 2.
  if (row >= bubbleRow) Recompute(bubbleRow - 1, matchedClusterID, /*forced=*/false);
}

void AnchorProxyRow::GhostingEnds(int currentTurn, int matchedClusterID) {
  if (simulationTurn != currentTurn) return;
  row = rowBeforeSimulation;
  if (changedDuringSimulation) {
    // Recompute only accepts rows above `row`, and the old row may still be the right one.
    row = rowBeforeSimulation + 1;
    Recompute(rowBeforeSimulation, matchedClusterID, /*forced=*/false);
  }
  changedDuringSimulation = false;
  // A later GhostingBegins of this turn doesn't save the row again, so the new one is stored here.
  rowBeforeSimulation = row;
}

}  // namespace QIV::Gameplay
