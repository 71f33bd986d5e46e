// Chooses the colours of a level's first shots, so that they match bubbles on the rack.
#pragma once
#include <array>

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
  /// Despite its name, changes the hopper: gives its first bubbles colours that match something in the lowest
  /// rows.
  void CheckLowestRowsAgainstHopper();

 private:
  /// Records for each cluster in the lowest rows whether a shot can hit it or, if it can't, which cluster is
  /// in the way.
  void RecordAccessToLowestClusters();
  void RecordAccessToCluster(const RackHexField& field);
  bool CanBeHitDirectly(const RackHexField& field) const;
  int FindBlockingCluster(const RackHexField& field) const;
  /// Returns the entry in blockerOfCluster, or noCluster if there is none.
  int BlockerOf(int clusterID) const;
  bool CanBeRemovedFirst(int blocker, int clusterID) const;
  const RackHexField* FieldInTheWay(const RackHexField& field, HexOrientation::Direction direction) const;
  /// Stores a hopper bubble's new type in chosenTypes. If the level sets its colour, the bubble keeps it.
  void ChooseColor(int bubbleIndex);
  /// If the hopper bubble already has the colour of a cluster that it can reach, reserves this cluster for
  /// it. Otherwise, returns false.
  bool ReserveClusterOfSameColor(int bubbleIndex);
  /// Gives the hopper bubble the colour of a random cluster that it can reach. Returns false if there is
  /// none.
  bool UseDirectlyAccessibleCluster(int bubbleIndex);
  /// Gives the hopper bubble the colour of a cluster that it can reach after an earlier hopper bubble has
  /// removed the cluster in the way. Returns false if there is none.
  bool UseIndirectlyAccessibleCluster(int bubbleIndex);
  /// Whether an earlier bubble of the hopper has the colour of this cluster, and so can remove it.
  bool EarlierBubbleRemoves(int clusterID, int bubbleIndex) const;
  /// Also reserves the cluster, so that no other hopper bubble gets its colour because of it.
  void UseColorOfCluster(int clusterID, int bubbleIndex);

  Rack& rack;
  IHopperInfoForRack& hopper;
  const BubbleColorTypeConverter& converter;
  int freelyAccesibleSpaceID = -1;  // the cluster of the empty fields below the bubbles
  /// For each cluster, the cluster that blocks the way to it; noCluster for directlyAccessibleClusters.
  Vexo::GCFree::Dictionary<int, int> blockerOfCluster{32};
  Vexo::GCFree::FastListOfUniques<int> directlyAccessibleClusters;
  /// The new types of the hopper's first bubbles. None keeps the current type.
  std::array<BubbleType, 3> chosenTypes{BubbleType::None, BubbleType::None, BubbleType::None};
};

}  // namespace QIV::Gameplay
