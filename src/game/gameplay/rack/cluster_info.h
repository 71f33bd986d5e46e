// Clusters: connected fields that share a colour or a colourless type, or are all empty.
#pragma once
#include "game/collections/dictionary.h"
#include "game/core/listeners/event_list.h"
#include "game/gameplay/contracts/bubble_color_type_converter.h"

namespace QIV::Gameplay {

class IBasicBubbleInfo;

/// Every field has the id of its cluster. Ids count up from 1 and are never reused within a level. Each
/// change updates the clusters' sizes, so that a match doesn't need to count bubbles.
class ClusterInfo {
 public:
  static constexpr int noCluster = -1;

  struct Cluster {
    QIV::Gameplay::BubbleColor BubbleColor = BubbleColor::None;
    QIV::Gameplay::BubbleType BubbleType = BubbleType::None;  // None for a cluster of empty fields
    std::uint32_t Size = 0;                                   // a big bubble counts once
    QIV::Gameplay::BubbleStatus BubbleStatus = BubbleStatus::Default;
    /// Ignores the type.
    bool operator==(const Cluster& other) const {
      return BubbleColor == other.BubbleColor && Size == other.Size && BubbleStatus == other.BubbleStatus;
    }
  };

  EventList<int> OnClusterDestroyed{1};  // called when a cluster has lost its last field

  /// Called at the start of each level.
  void Clear(const BubbleColorTypeConverter& converter);
  int GetNewClusterID(BubbleType type, BubbleStatus status);
  Cluster GetCluster(int id) const { return clusters[id]; }
  int GetClusterSize(int id) const { return static_cast<int>(clusters[id].Size); }
  BubbleColor GetClusterColor(int id) const { return clusters[id].BubbleColor; }
  bool IsAnEmptyFieldCluster(int id) const { return clusters[id].BubbleType == BubbleType::None; }
  bool Exists(int id) const { return id >= 0 && clusters.ContainsKey(id); }
  void GrowCluster(int id, int elementCount);
  void ShrinkCluster(int id, int elementCount);

  /// Whether both types have the same colour or, if they have no colour, are equal. Always false for random
  /// colours.
  bool CheckIfTypesCouldFormACluster(BubbleType a, BubbleType b) const;
  /// Null means an empty field. Frozen bubbles form clusters whatever their type.
  bool CheckIfBubblesCouldFormACluster(const IBasicBubbleInfo* a, const IBasicBubbleInfo* b) const;
  bool CheckIfTypeIsPartOfCluster(int id, BubbleType type, BubbleStatus status) const;

 private:
  bool CheckIfTypeFitsColor(BubbleType type, BubbleColor color) const;

  const BubbleColorTypeConverter* converter = nullptr;
  Vexo::GCFree::Dictionary<int, Cluster> clusters{256};
  int clusterCount = 0;
};

}  // namespace QIV::Gameplay
