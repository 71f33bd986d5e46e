#include "game/gameplay/rack/rack_hopper_randomization_integration.h"

#include <array>

#include "engine/base/random.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using HexOrientation::Direction;

namespace {
/// Shots come from below, so they can't hit the upper sides of a field.
constexpr std::array sidesThatShotsCanHit{Direction::Right, Direction::DownRight, Direction::DownLeft,
                                          Direction::Left};
constexpr int rowsToSearch = 3;  // from the lowest bubbles upwards
constexpr int maxChangedBubbles = 3;
}  // namespace

void RackHopperRandomizationIntegration::CheckLowestRowsAgainstHopper() {
  FindWaysToLowestClusters();
  const int count = std::min(hopper.AmountOfInitialChangableBubbles(), maxChangedBubbles);
  std::array<BubbleType, maxChangedBubbles> newTypes{};
  for (int i = 0; i < count; ++i) newTypes[static_cast<std::size_t>(i)] = ChooseType(i);
  // Changes the hopper's bubbles only now, because each choice depends on the old colours of earlier bubbles.
  for (int i = 0; i < count; ++i)
    if (const BubbleType type = newTypes[static_cast<std::size_t>(i)]; type != BubbleType::None)
      hopper.SetInitalBubbleType(i, type);
}

void RackHopperRandomizationIntegration::FindWaysToLowestClusters() {
  // Shots fly through the cluster of the empty fields below the bubbles. The last row always belongs to it.
  freelyAccesibleSpaceID = rack.Fields().back()->ClusterID();
  const ClusterInfo& clusters = rack.Clusters();
  const int lowestRow = rack.LowestNotEmptyRow();
  const int highestRow = std::max(0, lowestRow - rowsToSearch + 1);
  for (int row = lowestRow; row >= highestRow; --row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
      const RackHexField& field = *rack.Item(column, row);
      const int clusterID = field.ClusterID();
      const bool canBeMatched = BubbleColorExtension::IsColor(clusters.GetClusterColor(clusterID)) &&
                                clusters.GetClusterSize(clusterID) >= 2;
      if (canBeMatched) FindWayToCluster(field);
    }
}

/// Records whether a shot can hit the field's cluster directly or, if it can't, which cluster is in the way.
void RackHopperRandomizationIntegration::FindWayToCluster(const RackHexField& field) {
  const int clusterID = field.ClusterID();
  if (directlyAccessibleClusters.Contains(clusterID)) return;  // through another field of the cluster
  if (CanBeHitDirectly(field)) {
    directlyAccessibleClusters.Add(clusterID);
    blockerOfCluster.Set(clusterID, ClusterInfo::noCluster);
    return;
  }
  const int blocker = FindBlockingCluster(field);
  if (blocker != ClusterInfo::noCluster) blockerOfCluster.Set(clusterID, blocker);
}

bool RackHopperRandomizationIntegration::CanBeHitDirectly(const RackHexField& field) const {
  return std::ranges::any_of(sidesThatShotsCanHit, [&](Direction direction) {
    const RackHexField* fieldInTheWay = FieldInTheWay(field, direction);
    return fieldInTheWay && fieldInTheWay->ClusterID() == freelyAccesibleSpaceID;
  });
}

/// Returns the neighbouring cluster that shots must remove before they can hit this field's cluster, or
/// noCluster if no neighbour can be removed first. Prefers a cluster that shots can hit directly.
int RackHopperRandomizationIntegration::FindBlockingCluster(const RackHexField& field) const {
  const int clusterID = field.ClusterID();
  int blocker = BlockerOf(clusterID);  // as found for another field of this cluster, or noCluster
  for (Direction direction : sidesThatShotsCanHit) {
    const RackHexField* fieldInTheWay = FieldInTheWay(field, direction);
    if (!fieldInTheWay || !CanBeRemovedFirst(fieldInTheWay->ClusterID(), clusterID)) continue;
    const int candidate = fieldInTheWay->ClusterID();
    const bool onlyBlockerCanBeHit =
        directlyAccessibleClusters.Contains(blocker) && !directlyAccessibleClusters.Contains(candidate);
    if (!onlyBlockerCanBeHit) blocker = candidate;
  }
  return blocker;
}

int RackHopperRandomizationIntegration::BlockerOf(int clusterID) const {
  int blocker = 0;
  return blockerOfCluster.TryGetValue(clusterID, blocker) ? blocker : ClusterInfo::noCluster;
}

/// Whether shots could match the cluster `blocker` before the cluster `clusterID`: it needs at least two
/// bubbles, and must not be behind that cluster itself.
bool RackHopperRandomizationIntegration::CanBeRemovedFirst(int blocker, int clusterID) const {
  return blocker != clusterID && rack.Clusters().GetClusterSize(blocker) >= 2 &&
         BlockerOf(blocker) != clusterID;
}

/// Returns the neighbour in this direction, or null at the edge of the rack. Shots come from below, so they
/// only reach a free field on the left or right through the field below it: then returns that one.
const RackHexField* RackHopperRandomizationIntegration::FieldInTheWay(const RackHexField& field,
                                                                      Direction direction) const {
  const RackHexField* neighbour = field.Neighbour(direction);
  const bool isFree = neighbour && neighbour->ClusterID() == freelyAccesibleSpaceID;
  if (isFree && direction == Direction::Left) return field.Neighbour(Direction::DownLeft);
  if (isFree && direction == Direction::Right) return field.Neighbour(Direction::DownRight);
  return neighbour;
}

BubbleType RackHopperRandomizationIntegration::ChooseType(int bubbleIndex) {
  const BubbleType oldType = hopper.GetInitalBubbleType(bubbleIndex);
  if (!BubbleTypeExtension::IsColoredOrRandom(oldType)) return oldType;
  int target = FindTargetOfSameColor(bubbleIndex);  // the cluster that the shot can match
  const bool levelSetsColor = !hopper.WasInitalBubbleRandom(bubbleIndex);
  if (target == ClusterInfo::noCluster && !levelSetsColor) target = ChooseTarget(bubbleIndex);
  if (target == ClusterInfo::noCluster) return BubbleType::None;
  // Later bubbles get other targets.
  blockerOfCluster.Remove(target);
  directlyAccessibleClusters.Remove(target);
  return converter.Convert(oldType, rack.Clusters().GetClusterColor(target));
}

int RackHopperRandomizationIntegration::FindTargetOfSameColor(int bubbleIndex) const {
  const BubbleColor color = converter.Convert(hopper.GetInitalBubbleType(bubbleIndex));
  for (auto [clusterID, blocker] : blockerOfCluster) {
    if (rack.Clusters().GetClusterColor(clusterID) != color) continue;
    const bool canBeReached =
        directlyAccessibleClusters.Contains(clusterID) || EarlierBubbleRemoves(blocker, bubbleIndex);
    if (canBeReached) return clusterID;
  }
  return ClusterInfo::noCluster;
}

int RackHopperRandomizationIntegration::ChooseTarget(int bubbleIndex) const {
  const int count = directlyAccessibleClusters.Count();
  if (count > 0) return directlyAccessibleClusters[Engine::Random::Gameplay().Int(0, count)];
  for (auto [clusterID, blocker] : blockerOfCluster)
    if (EarlierBubbleRemoves(blocker, bubbleIndex)) return clusterID;
  return ClusterInfo::noCluster;
}

bool RackHopperRandomizationIntegration::EarlierBubbleRemoves(int clusterID, int bubbleIndex) const {
  const BubbleColor color = rack.Clusters().GetClusterColor(clusterID);
  if (!BubbleColorExtension::IsColor(color)) return false;
  for (int i = 0; i < bubbleIndex; ++i)
    if (converter.Convert(hopper.GetInitalBubbleType(i)) == color) return true;
  return false;
}

}  // namespace QIV::Gameplay
