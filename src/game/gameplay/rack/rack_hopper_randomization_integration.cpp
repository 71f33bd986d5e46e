#include "game/gameplay/rack/rack_hopper_randomization_integration.h"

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
}  // namespace

void RackHopperRandomizationIntegration::CheckLowestRowsAgainstHopper() {
  RecordAccessToLowestClusters();
  const int count = std::min(hopper.AmountOfInitialChangableBubbles(), static_cast<int>(chosenTypes.size()));
  for (int i = 0; i < count; ++i) ChooseColor(i);  // fills chosenTypes
  // Changes the hopper's bubbles only now, because each choice depends on the old colours of earlier bubbles.
  for (int i = 0; i < count; ++i)
    if (const BubbleType type = chosenTypes[static_cast<std::size_t>(i)]; type != BubbleType::None)
      hopper.SetInitalBubbleType(i, type);
}

void RackHopperRandomizationIntegration::RecordAccessToLowestClusters() {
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
      if (canBeMatched) RecordAccessToCluster(field);
    }
}

/// Records whether a shot can hit the field's cluster directly or, if it can't, which cluster is in the way.
void RackHopperRandomizationIntegration::RecordAccessToCluster(const RackHexField& field) {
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
  int blocker = BlockerOf(clusterID);  // another field of the cluster may have found one already
  for (Direction direction : sidesThatShotsCanHit) {
    const RackHexField* fieldInTheWay = FieldInTheWay(field, direction);
    if (!fieldInTheWay || !CanBeRemovedFirst(fieldInTheWay->ClusterID(), clusterID)) continue;
    const int neighbourID = fieldInTheWay->ClusterID();
    const bool isAccessible = directlyAccessibleClusters.Contains(neighbourID);
    const bool hasAccessibleBlocker = directlyAccessibleClusters.Contains(blocker);
    if (isAccessible || !hasAccessibleBlocker) blocker = neighbourID;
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

void RackHopperRandomizationIntegration::ChooseColor(int bubbleIndex) {
  const bool hasColor = BubbleTypeExtension::IsColoredOrRandom(hopper.GetInitalBubbleType(bubbleIndex));
  if (!hasColor) return;
  // If the bubble already matches a cluster, reserves this cluster: later bubbles get the colours of others.
  const bool alreadyMatches = ReserveClusterOfSameColor(bubbleIndex);
  const bool levelSetsColor = !hopper.WasInitalBubbleRandom(bubbleIndex);
  if (alreadyMatches || levelSetsColor) return;  // the bubble keeps its colour
  if (!UseDirectlyAccessibleCluster(bubbleIndex)) UseIndirectlyAccessibleCluster(bubbleIndex);
}

bool RackHopperRandomizationIntegration::ReserveClusterOfSameColor(int bubbleIndex) {
  const BubbleColor color = converter.Convert(hopper.GetInitalBubbleType(bubbleIndex));
  for (auto [clusterID, blocker] : blockerOfCluster) {
    if (rack.Clusters().GetClusterColor(clusterID) != color) continue;
    const bool canBeReached =
        directlyAccessibleClusters.Contains(clusterID) || EarlierBubbleRemoves(blocker, bubbleIndex);
    if (!canBeReached) continue;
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
  for (auto [clusterID, blocker] : blockerOfCluster)
    if (EarlierBubbleRemoves(blocker, bubbleIndex)) {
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
  blockerOfCluster.Remove(clusterID);
  directlyAccessibleClusters.Remove(clusterID);
}

}  // namespace QIV::Gameplay
