// Clusters: groups of fields of one colour, of one colourless kind, or of empty ones.
#pragma once
#include "game/collections/dictionary.h"
#include "game/core/listeners/event_list.h"
#include "game/gameplay/contracts/bubble_color_type_converter.h"

namespace QIV::Gameplay {

class IBasicBubbleInfo;

/// Every field carries the id of its cluster. Ids count up from 1 and are never reused within a level. Kept
/// up to date with each change, so that a match reads one number.
class ClusterInfo {
 public:
  struct Cluster {
    QIV::Gameplay::BubbleColor BubbleColor = BubbleColor::None;
    QIV::Gameplay::BubbleType BubbleType =
        BubbleType::None;    // of the bubble that founded it; None: empty fields
    std::uint32_t Size = 0;  // without the parts of big bubbles
    QIV::Gameplay::BubbleStatus BubbleStatus = BubbleStatus::Default;
    /// Whatever their type.
    bool operator==(const Cluster& other) const {
      return BubbleColor == other.BubbleColor && Size == other.Size && BubbleStatus == other.BubbleStatus;
    }
  };

  EventList<int> OnClusterDestroyed{1};  // its last field has left

  /// For the next level. The room for its clusters stays.
  void Clear(const BubbleColorTypeConverter& converter);
  int GetNewClusterID(BubbleType type, BubbleStatus status);
  Cluster GetCluster(int id) const { return clusters[id]; }
  int GetClusterSize(int id) const { return static_cast<int>(clusters[id].Size); }
  BubbleColor GetClusterColor(int id) const { return clusters[id].BubbleColor; }
  bool IsAnEmptyFieldCluster(int id) const { return clusters[id].BubbleType == BubbleType::None; }
  bool Exists(int id) const { return id >= 0 && clusters.ContainsKey(id); }
  void GrowCluster(int id, int elementCount);
  void ShrinkCluster(int id, int elementCount);

  /// A colour joins its like, a colourless kind its own, a random colour none.
  bool CheckIfTypesCouldFormACluster(BubbleType a, BubbleType b) const;
  /// None stands for an empty field. Frozen bubbles stand together whatever they are.
  bool CheckIfBubblesCouldFormACluster(const IBasicBubbleInfo* a, const IBasicBubbleInfo* b) const;
  bool CheckIfTypeIsPartOfCluster(int id, BubbleType type, BubbleStatus status) const;

 private:
  bool CheckIfTypeFitsColor(BubbleType type, BubbleColor color) const;

  const BubbleColorTypeConverter* converter = nullptr;
  Vexo::GCFree::Dictionary<int, Cluster> clusters{256};
  int clusterCount = 0;
};

}  // namespace QIV::Gameplay
