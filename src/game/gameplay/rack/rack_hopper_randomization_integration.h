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
  void CheckLowestRowsAgainstHopper();

 private:
  void FindAccessibleClusters();
  void FindBlockingCluster(const RackHexField& field);
  const RackHexField* FieldInTheWay(const RackHexField& field, HexOrientation::Direction direction) const;
  void ChooseColor(int bubbleIndex);
  // These functions choose a colour that matches a cluster, and return false if they find none.
  bool KeepColorIfItMatches(int bubbleIndex);
  bool UseDirectlyAccessibleCluster(int bubbleIndex);
  bool UseIndirectlyAccessibleCluster(int bubbleIndex);
  /// Whether an earlier bubble of the hopper has the colour of this cluster, and so can remove it.
  bool EarlierBubbleRemoves(int clusterID, int bubbleIndex) const;
  void UseColorOfCluster(int clusterID, int bubbleIndex);

  Rack& rack;
  IHopperInfoForRack& hopper;
  const BubbleColorTypeConverter& converter;
  int freelyAccesibleSpaceID = -1;  // the cluster of the empty fields below the bubbles
  /// For each cluster, the cluster that blocks the way to it, or freelyAccesibleSpaceID if the way is free.
  Vexo::GCFree::Dictionary<int, int> blockingClusters{32};
  Vexo::GCFree::FastListOfUniques<int> directlyAccessibleClusters;
  /// The new types of the hopper's first bubbles. None keeps the current type.
  std::array<BubbleType, 3> chosenTypes{BubbleType::None, BubbleType::None, BubbleType::None};
};

}  // namespace QIV::Gameplay
