/*
 * Keeps a record of each cluster by id and decides which bubbles may share one. Clear has to come
 * first, because it supplies the converter that turns types into colours. GetNewClusterID then
 * adds a cluster of size 0, which GrowCluster and ShrinkCluster keep up to date.
 */
#include "game/gameplay/rack/cluster_info.h"

#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay {

void ClusterInfo::Clear(const BubbleColorTypeConverter& levelConverter) {
  converter = &levelConverter;
  clusters.Clear();
  clusterCount = 0;
}

int ClusterInfo::GetNewClusterID(BubbleType type, BubbleStatus status) {
  clusters.Add(++clusterCount, {converter->Convert(type), type, 0, status});
  return clusterCount;
}

void ClusterInfo::GrowCluster(int id, int elementCount) {
  clusters.Find(id)->Size += static_cast<unsigned>(elementCount);
}

void ClusterInfo::ShrinkCluster(int id, int elementCount) {
  Cluster* cluster = clusters.Find(id);
  if (!cluster) return;
  const auto count = static_cast<unsigned>(elementCount);
  // Taking 3 from a size of 5 leaves 2. Taking 5 or more destroys the cluster, so the unsigned
  // size can't wrap around.
  if (count < cluster->Size) {
    cluster->Size -= count;
    return;
  }
  OnClusterDestroyed.CallListeners(id);
  // The entry stays, so Exists is still true for this id.
  clusters.Find(id)->Size = 0;  // `cluster` is invalid if a listener has added a cluster
}

bool ClusterInfo::CheckIfTypeFitsColor(BubbleType type, BubbleColor color) const {
  const BubbleColor typeColor = converter->Convert(type);
  // Without this, a colourless bubble could fit an empty field, because both may convert to None.
  const bool isColorlessBubble = typeColor == BubbleColor::None && type != BubbleType::None;
  return typeColor == color && typeColor != BubbleColor::Random && !isColorlessBubble;
}

bool ClusterInfo::CheckIfTypesCouldFormACluster(BubbleType a, BubbleType b) const {
  const BubbleColor colorOfB = converter->Convert(b);
  const bool isColorlessBubble = colorOfB == BubbleColor::None && b != BubbleType::None;
  return isColorlessBubble ? a == b : CheckIfTypeFitsColor(a, colorOfB);
}

bool ClusterInfo::CheckIfBubblesCouldFormACluster(const IBasicBubbleInfo* a,
                                                  const IBasicBubbleInfo* b) const {
  // Two empty fields match, but an empty field and a bubble don't.
  if (!a || !b) return a == b;
  if (a->Status() != b->Status()) return false;
  return a->Status() == BubbleStatus::Frozen || CheckIfTypesCouldFormACluster(a->Type(), b->Type());
}

bool ClusterInfo::CheckIfTypeIsPartOfCluster(int id, BubbleType type, BubbleStatus status) const {
  Cluster cluster;
  // Rejects noCluster and ids that have no entry.
  if (id < 0 || !clusters.TryGetValue(id, cluster)) return false;
  return CheckIfTypesCouldFormACluster(type, cluster.BubbleType) && cluster.BubbleStatus == status;
}

}  // namespace QIV::Gameplay
