#include "game/gameplay/rack/rack_hopper_randomization_integration.h"

#include "engine/base/random.h"
#include "game/gameplay/contracts/hex_math.h"
#include "game/gameplay/contracts/i_launcher.h"
#include "game/gameplay/rack/rack.h"

namespace QIV::Gameplay {

using HexOrientation::Direction;

void RackHopperRandomizationIntegration::CheckLowestRowsAgainstHopper() {
  freelyAccesibleSpaceID = rack.Fields().back()->ClusterID();  // the last row is always empty
  const int lowest = rack.LowestNotEmptyRow();
  for (int row = lowest; row >= std::max(0, lowest - 2); --row)
    for (int column = 0; column < HexMath::ColumnsOf(row); ++column) {
      const RackHexField& field = *rack.Item(column, row);
      const int cluster = field.ClusterID();
      int through = 0;
      if (cluster == freelyAccesibleSpaceID ||
          !BubbleColorExtension::IsColor(rack.Clusters().GetClusterColor(cluster)) ||
          rack.Clusters().GetClusterSize(cluster) <= 1)
        continue;
      if (reachedThrough.TryGetValue(cluster, through) && through == freelyAccesibleSpaceID) continue;
      FindBestNeighbouringCluster(field);
    }
  const int count =
      std::min(hopper.AmountOfInitialChangableBubbles(), static_cast<int>(initialBubbleTypes.size()));
  for (int i = 0; i < count; ++i) {
    const BubbleType type = hopper.GetInitalBubbleType(i);
    if (!BubbleTypeExtension::IsColoredOrRandom(type))
      initialBubbleTypes[static_cast<std::size_t>(i)] = type;
    else if (!CurrentColorIsValid(i) && !UseDirectlyAccessibleCluster(i))
      UseIndirectlyAccessibleCluster(i);
  }
  for (int i = 0; i < count; ++i)
    if (const BubbleType type = initialBubbleTypes[static_cast<std::size_t>(i)]; type != BubbleType::None)
      hopper.SetInitalBubbleType(i, type);
}

void RackHopperRandomizationIntegration::FindBestNeighbouringCluster(const RackHexField& field) {
  const int cluster = field.ClusterID(), space = freelyAccesibleSpaceID;
  int accessible = -2, other = -2, through = 0, further = 0;
  if (reachedThrough.TryGetValue(cluster, through)) {
    if (through == space) return;
    if (reachedThrough.TryGetValue(through, further)) (further == space ? accessible : other) = through;
  }
  for (Direction d : {Direction::Right, Direction::DownRight, Direction::DownLeft, Direction::Left}) {
    const RackHexField* neighbour = field.Neighbour(d);
    if (!neighbour) continue;
    if (neighbour->ClusterID() == space && (d == Direction::Right || d == Direction::Left)) {
      // Shots come from below. So they only reach this neighbour if the field below it is free, too.
      const RackHexField* below =
          field.Neighbour(d == Direction::Right ? Direction::DownRight : Direction::DownLeft);
      if (!below) continue;
      if (below->ClusterID() != space) neighbour = below;
    }
    const int next = neighbour->ClusterID();
    if (next == space) {
      reachedThrough.Set(cluster, space);
      directlyAccessible.Add(cluster);
      return;
    }
    const bool known = reachedThrough.TryGetValue(next, further);
    if (known && further == space)
      accessible = next;
    else if (next != cluster && !(known && further == cluster) && rack.Clusters().GetClusterSize(next) > 1)
      other = next;
  }
  const int chosen = accessible != -2 ? accessible : other;
  if (chosen != -2) reachedThrough.Set(cluster, chosen);
}

bool RackHopperRandomizationIntegration::OpenedBefore(int index, int clusterID) const {
  const BubbleColor color = rack.Clusters().GetClusterColor(clusterID);
  for (int i = 0; i < index; ++i)
    if (BubbleColorExtension::IsColor(color) && converter.Convert(hopper.GetInitalBubbleType(i)) == color)
      return true;
  return false;
}

void RackHopperRandomizationIntegration::Plan(int index, int clusterID) {
  initialBubbleTypes[static_cast<std::size_t>(index)] =
      converter.Convert(hopper.GetInitalBubbleType(index), rack.Clusters().GetClusterColor(clusterID));
  reachedThrough.Remove(clusterID);  // so that no other bubble is planned for this cluster
  directlyAccessible.Remove(clusterID);
}

bool RackHopperRandomizationIntegration::CurrentColorIsValid(int index) {
  const BubbleColor color = converter.Convert(hopper.GetInitalBubbleType(index));
  for (auto [cluster, through] : reachedThrough) {
    if (rack.Clusters().GetClusterColor(cluster) != color) continue;
    if (through != freelyAccesibleSpaceID && !OpenedBefore(index, through)) continue;
    Plan(index, cluster);
    return true;
  }
  return false;
}

bool RackHopperRandomizationIntegration::UseDirectlyAccessibleCluster(int index) {
  if (!hopper.WasInitalBubbleRandom(index) || directlyAccessible.Count() == 0) return false;
  Plan(index, directlyAccessible[Engine::Random::Rules().Int(0, directlyAccessible.Count())]);
  return true;
}

bool RackHopperRandomizationIntegration::UseIndirectlyAccessibleCluster(int index) {
  if (!hopper.WasInitalBubbleRandom(index)) return false;
  for (auto [cluster, through] : reachedThrough)
    if (through != freelyAccesibleSpaceID && OpenedBefore(index, through)) {
      Plan(index, cluster);
      return true;
    }
  return false;
}

}  // namespace QIV::Gameplay
