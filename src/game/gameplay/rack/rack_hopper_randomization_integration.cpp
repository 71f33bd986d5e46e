#include "game/gameplay/rack/rack_hopper_randomization_integration.h"

#include "engine/base/random.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using HexOrientation::Direction;

void RackHopperRandomizationIntegration::CheckLowestRowsAgainstHopper() {
  FindAccessibleClusters();
  const int count = std::min(hopper.AmountOfInitialChangableBubbles(), static_cast<int>(chosenTypes.size()));
  for (int i = 0; i < count; ++i) ChooseColor(i);
  // Changes the hopper's bubbles only now, because each choice depends on the old colours of earlier bubbles.
  for (int i = 0; i < count; ++i)
    if (const BubbleType type = chosenTypes[static_cast<std::size_t>(i)]; type != BubbleType::None)
      hopper.SetInitalBubbleType(i, type);
}

void RackHopperRandomizationIntegration::FindAccessibleClusters() {
  // Shots fly through the cluster of the empty fields below the bubbles. The last row always belongs to it.
  freelyAccesibleSpaceID = rack.Fields().back()->ClusterID();
  const ClusterInfo& clusters = rack.Clusters();
  const int lowestRow = rack.LowestNotEmptyRow();
  for (int row = lowestRow; row >= std::max(0, lowestRow - 2); --row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
      const RackHexField& field = *rack.Item(column, row);
      const int clusterID = field.ClusterID();
      const bool canBeMatched = BubbleColorExtension::IsColor(clusters.GetClusterColor(clusterID)) &&
                                clusters.GetClusterSize(clusterID) >= 2;
      if (canBeMatched && !directlyAccessibleClusters.Contains(clusterID)) FindBlockingCluster(field);
    }
}

/// Finds out which neighbouring cluster is in the way of a shot at this field's cluster, and stores it in
/// `blockingClusters`. Prefers a neighbour that a shot can reach directly. If nothing is in the way, adds the
/// field's cluster to `directlyAccessibleClusters`.
void RackHopperRandomizationIntegration::FindBlockingCluster(const RackHexField& field) {
  const int clusterID = field.ClusterID();
  // A neighbour in the way that a shot can reach directly, and one that it may not reach.
  int accessibleBlocker = ClusterInfo::noCluster, otherBlocker = ClusterInfo::noCluster;
  // An earlier field of the same cluster may have found a blocker already.
  if (int knownBlocker = 0; blockingClusters.TryGetValue(clusterID, knownBlocker)) {
    if (directlyAccessibleClusters.Contains(knownBlocker))
      accessibleBlocker = knownBlocker;
    else if (blockingClusters.ContainsKey(knownBlocker))  // it is behind another cluster itself
      otherBlocker = knownBlocker;
  }
  // Shots come from below, so nothing above the field can be in the way.
  for (Direction direction : {Direction::Right, Direction::DownRight, Direction::DownLeft, Direction::Left}) {
    const RackHexField* fieldInTheWay = FieldInTheWay(field, direction);
    if (!fieldInTheWay) continue;
    const int neighbourID = fieldInTheWay->ClusterID();
    if (neighbourID == freelyAccesibleSpaceID) {  // the empty space that shots fly through
      blockingClusters.Set(clusterID, freelyAccesibleSpaceID);
      directlyAccessibleClusters.Add(clusterID);
      return;
    }
    if (directlyAccessibleClusters.Contains(neighbourID))
      accessibleBlocker = neighbourID;
    else if (CanBeRemovedFirst(neighbourID, clusterID))
      otherBlocker = neighbourID;
  }
  const int blocker = accessibleBlocker != ClusterInfo::noCluster ? accessibleBlocker : otherBlocker;
  if (blocker != ClusterInfo::noCluster) blockingClusters.Set(clusterID, blocker);
}

/// Whether a shot could match `blocker` before `clusterID`: it needs at least two bubbles, and must not be
/// behind that cluster itself.
bool RackHopperRandomizationIntegration::CanBeRemovedFirst(int blocker, int clusterID) const {
  if (blocker == clusterID || rack.Clusters().GetClusterSize(blocker) < 2) return false;
  int clusterInFront = ClusterInfo::noCluster;
  return !blockingClusters.TryGetValue(blocker, clusterInFront) || clusterInFront != clusterID;
}

/// Returns the neighbour in this direction or, if that is free but can't be reached from below, the field
/// below it. Returns null at the edge of the rack.
const RackHexField* RackHopperRandomizationIntegration::FieldInTheWay(const RackHexField& field,
                                                                      Direction direction) const {
  const RackHexField* neighbour = field.Neighbour(direction);
  const bool isBeside = direction == Direction::Right || direction == Direction::Left;
  if (!neighbour || !isBeside || neighbour->ClusterID() != freelyAccesibleSpaceID) return neighbour;
  return field.Neighbour(direction == Direction::Right ? Direction::DownRight : Direction::DownLeft);
}

void RackHopperRandomizationIntegration::ChooseColor(int bubbleIndex) {
  const BubbleType type = hopper.GetInitalBubbleType(bubbleIndex);
  if (!BubbleTypeExtension::IsColoredOrRandom(type)) {
    chosenTypes[static_cast<std::size_t>(bubbleIndex)] = type;
    return;
  }
  if (KeepColorIfItMatches(bubbleIndex)) return;
  const bool levelSetsColor = !hopper.WasInitalBubbleRandom(bubbleIndex);
  if (levelSetsColor) return;  // without an entry in chosenTypes, the bubble stays as it is
  if (!UseDirectlyAccessibleCluster(bubbleIndex)) UseIndirectlyAccessibleCluster(bubbleIndex);
}

bool RackHopperRandomizationIntegration::KeepColorIfItMatches(int bubbleIndex) {
  const BubbleColor color = converter.Convert(hopper.GetInitalBubbleType(bubbleIndex));
  for (auto [clusterID, blocker] : blockingClusters) {
    const bool canBeReached = blocker == freelyAccesibleSpaceID || EarlierBubbleRemoves(blocker, bubbleIndex);
    if (!canBeReached || rack.Clusters().GetClusterColor(clusterID) != color) continue;
    UseColorOfCluster(clusterID, bubbleIndex);
    return true;
  }
  return false;
}

bool RackHopperRandomizationIntegration::UseDirectlyAccessibleCluster(int bubbleIndex) {
  const int count = directlyAccessibleClusters.Count();
  if (count == 0) return false;
  UseColorOfCluster(directlyAccessibleClusters[Engine::Random::Gameplay().Int(0, count)], bubbleIndex);
  return true;
}

bool RackHopperRandomizationIntegration::UseIndirectlyAccessibleCluster(int bubbleIndex) {
  for (auto [clusterID, blocker] : blockingClusters)
    if (blocker != freelyAccesibleSpaceID && EarlierBubbleRemoves(blocker, bubbleIndex)) {
      UseColorOfCluster(clusterID, bubbleIndex);
      return true;
    }
  return false;
}

bool RackHopperRandomizationIntegration::EarlierBubbleRemoves(int clusterID, int bubbleIndex) const {
  const BubbleColor color = rack.Clusters().GetClusterColor(clusterID);
  if (!BubbleColorExtension::IsColor(color)) return false;
  for (int i = 0; i < bubbleIndex; ++i)
    if (converter.Convert(hopper.GetInitalBubbleType(i)) == color) return true;
  return false;
}

void RackHopperRandomizationIntegration::UseColorOfCluster(int clusterID, int bubbleIndex) {
  chosenTypes[static_cast<std::size_t>(bubbleIndex)] =
      converter.Convert(hopper.GetInitalBubbleType(bubbleIndex), rack.Clusters().GetClusterColor(clusterID));
  blockingClusters.Remove(clusterID);
  directlyAccessibleClusters.Remove(clusterID);
}

}  // namespace QIV::Gameplay
