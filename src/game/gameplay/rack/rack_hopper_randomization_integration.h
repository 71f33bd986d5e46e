// Chooses the colours of a level's first shots, so that they match bubbles on the rack.
#pragma once
#include "game/collections/dictionary.h"
#include "game/collections/fast_list_of_uniques.h"
#include "game/gameplay/contracts/bubble_color_type_converter.h"
#include "game/gameplay/contracts/hex_orientation.h"

namespace QIV::Gameplay {

class IHopperInfoForRack;
class Rack;
class RackHexField;

/// Finds the clusters in the lowest rows that a shot can reach, directly or after an earlier shot has opened
/// the way. Gives their colours to the hopper's first bubbles. If the level itself sets a bubble's colour,
/// the bubble keeps it.
class RackHopperRandomizationIntegration {
 public:
  RackHopperRandomizationIntegration(Rack& rack, IHopperInfoForRack& hopper,
                                     const BubbleColorTypeConverter& converter)
      : rack(rack), hopper(hopper), converter(converter) {}
  /// Despite its name, changes the hopper: gives its first bubbles colours that match clusters in the lowest
  /// rows.
  void CheckLowestRowsAgainstHopper();

 private:
  /// Records for each cluster in the lowest rows whether a shot can hit it or, if it can't, which cluster is
  /// in the way.
  void FindWaysToLowestClusters();
  void FindWayToCluster(const RackHexField& field);
  bool CanBeHitDirectly(const RackHexField& field) const;
  int FindBlockingCluster(const RackHexField& field) const;
  /// Returns the entry in blockerOfCluster, or noCluster if there is none.
  int BlockerOf(int clusterID) const;
  bool CanBeRemovedFirst(int blocker, int clusterID) const;
  const RackHexField* FieldInTheWay(const RackHexField& field, HexOrientation::Direction direction) const;
  /// Returns a new type for a bubble of the hopper, with the colour of a cluster that it can reach: its
  /// target. Returns None if the bubble keeps its type.
  BubbleType ChooseType(int bubbleIndex);
  /// Returns a cluster that the hopper bubble can reach and already matches, or noCluster if there is none.
  int FindTargetOfSameColor(int bubbleIndex) const;
  /// Returns a random cluster that shots can hit directly. If there is none, returns one that the hopper
  /// bubble can reach after an earlier one has removed the cluster in the way, or noCluster.
  int ChooseTarget(int bubbleIndex) const;
  /// Whether an earlier bubble of the hopper has the colour of this cluster, and so can remove it.
  bool EarlierBubbleRemoves(int clusterID, int bubbleIndex) const;

  Rack& rack;
  IHopperInfoForRack& hopper;
  const BubbleColorTypeConverter& converter;
  int freelyAccesibleSpaceID = -1;  // the cluster of the empty fields below the bubbles
  /// For each cluster, the cluster that blocks the way to it; noCluster for directlyAccessibleClusters.
  Vexo::GCFree::Dictionary<int, int> blockerOfCluster{32};
  Vexo::GCFree::FastListOfUniques<int> directlyAccessibleClusters;
};

}  // namespace QIV::Gameplay
