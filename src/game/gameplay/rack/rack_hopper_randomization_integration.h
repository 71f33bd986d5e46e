// Chooses the colours of a level's first shots, so that they match bubbles on the rack.
#pragma once
#include <array>

#include "game/collections/dictionary.h"
#include "game/collections/fast_list_of_uniques.h"
#include "game/gameplay/contracts/bubble_color_type_converter.h"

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
  void FindBestNeighbouringCluster(const RackHexField& field);
  bool CurrentColorIsValid(int index);
  bool UseDirectlyAccessibleCluster(int index);
  bool UseIndirectlyAccessibleCluster(int index);
  /// Whether an earlier bubble of the hopper has the colour of this cluster, and so can remove it.
  bool OpenedBefore(int index, int clusterID) const;
  void Plan(int index, int clusterID);

  Rack& rack;
  IHopperInfoForRack& hopper;
  const BubbleColorTypeConverter& converter;
  int freelyAccesibleSpaceID = -1;
  /// For each cluster, the cluster that blocks the way to it, or freelyAccesibleSpaceID if the way is free.
  Vexo::GCFree::Dictionary<int, int> reachedThrough{32};
  Vexo::GCFree::FastListOfUniques<int> directlyAccessible;
  std::array<BubbleType, 3> initialBubbleTypes{BubbleType::None, BubbleType::None, BubbleType::None};
};

}  // namespace QIV::Gameplay
