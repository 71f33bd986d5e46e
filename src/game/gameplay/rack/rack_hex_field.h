// One cell of the rack.
#pragma once
#include <array>

#include "game/core/pools/pool.h"
#include "game/gameplay/contracts/bubble_color_type_converter.h"
#include "game/gameplay/contracts/hex_orientation.h"
#include "game/gameplay/contracts/i_rack_for_fields.h"
#include "game/gameplay/rack/cluster_info.h"
#include "game/gameplay/rack/rack_node.h"

namespace QIV::Gameplay {

class Bubble;

/// A field holds at most one bubble, and knows its six neighbours and its cluster. Fields are pooled: the
/// rack takes them for a level, and returns them afterwards.
class RackHexField : public Vexo::PoolSystem::ScenePoolItem, public Vexo::PoolSystem::IPoolable {
 public:
  static void Describe(Engine::Description<RackHexField>& d);
  using Direction = HexOrientation::Direction;

  EventList<Bubble* /*shot*/, RackHexField*, Engine::Vec2 /*flightDirection*/> OnHitByBubble{1};
  /// Called when an effect reaches the field, with a function that returns true when the effect has finished.
  EventList<std::function<bool()>> OnHitByEffectBubble{1};
  EventList<RackHexField*, IBubble*> OnBubbleWasRemoved{1};

  void Initialize(IRackForFields& rack, int column, int row);
  void Spawned() override {}
  void Despawned() override;

  IRackForFields* Rack() const { return rack; }
  int Column() const { return column; }
  int Row() const { return row; }
  float Width() const { return width; }
  float Height() const;
  float SideLength() const { return Height() * 0.5f; }
  /// Returns the outer radius of the field on the screen.
  float SizeInPixels() const;
  bool IsVisibleOnScreen() const;

  RackHexField* Neighbour(Direction d) const {
    return d == Direction::Undefined ? nullptr : neighbours[static_cast<std::size_t>(d)];
  }
  /// Links both fields to each other.
  void SetNeighbour(Direction d, RackHexField& neighbour);
  bool HasNeighbourWithBubble() const;
  /// Returns the neighbour that the vector points to or, if that isn't free, one beside it. Check the result:
  /// it can be null or occupied. `preferred` wins if the vector points almost as much to that neighbour. If
  /// `toAvoid` is given, only tries a single one of the other neighbours, and returns null if it isn't free.
  RackHexField* GetFreeNeighbour(Engine::Vec2 vector, Direction preferred = Direction::Undefined,
                                 Direction toAvoid = Direction::Undefined) const;

  IBubble* CurrentBubble() const { return currentBubble; }
  BubbleType CurrentBubbleType() const;
  BubbleStatus CurrentBubbleStatus() const;
  /// Whether the field holds a bubble that a new one can't replace. Bubbles that are faded out, ghosting or
  /// frozen can be replaced.
  bool CurrentBubbleIsNotReplaceable() const;
  /// How the bubble arrived. Only valid while its neighbours are notified of it.
  SpawningState CurrentBubbleSpawningState() const { return spawningState; }
  bool CurrentBubbleJustSpawned() const { return spawningState != SpawningState::Placed; }
  bool CurrentBubbleJustMatched() const { return justMatched; }

  struct AssignOptions {
    bool checkNeighbours = false, reposition = false;
  };
  void AssignBubble(IBubble* bubble, AssignOptions options);
  struct ClearOptions {
    bool despawn = false, checkNeighbours = false;
  };
  /// Empties the field. Only despawns the bubble if the options say so.
  void RemoveCurrentBubble(ClearOptions options);
  /// Despawns the field's bubble, if there is one.
  void RemoveCurrentBubble();
  /// Removes the bubble without destroying or despawning it, for use elsewhere.
  IBubble* TakeCurrentBubbleOut(bool checkNeighbourConnectionToAnchor);
  IBubble* TakeCurrentBubbleOutAndTreatAsDestruction();
  /// Returns false when the field is empty or its bubble can't be destroyed.
  bool DestroyBubble(bool triggerMatchedParticles);
  void Drop(ExecutedTurnAction action);
  /// Called when the bubble becomes see-through ("ghosting") or solid again. While it is ghosting, solid
  /// bubbles can't hang from it.
  void SwitchBubbleGhostingMode(bool on);
  /// Lets the bubble's components act. Returns false while they need more time.
  bool ResolveBubbleComponents();
  void RevealIfNeeded();

  int ClusterID() const { return clusterID; }
  /// Moves the field to the existing cluster `id`. Takes all matching fields along that are connected to it,
  /// unless the field is new and has no cluster yet.
  void JoinCluster(int id);
  /// Updates the clusters after this field's bubble has changed: puts the field into one cluster with all
  /// neighbours that match it, and separates it from all others. If `counter` is given, adds the size of each
  /// surrounding cluster to the count of its type of bubble.
  void CheckNeighbours(BubbleTypeCounter* counter = nullptr, bool initialCheck = false);
  /// Puts this field into one cluster with all neighbours that match it. Empty fields match each other.
  void JoinMatchingNeighbours() { CheckNeighbours(); }
  struct RemoveOptions {
    bool wasAMatch = false;            // spreads to the whole cluster, unless `ghosting`
    bool ghosting = false;             // the bubble stays, but solid bubbles can no longer hang from it
    bool findLooseNeighbours = false;  // finds out which neighbours nothing holds any more
  };
  /// Removes the bubble from its cluster and, unless it is `ghosting` (see-through), from the field. Doesn't
  /// despawn it. Returns false if the field is empty, or if its bubble refuses to be matched.
  /// `resolutionStep` is the rack's current one. It tells the search for loose bubbles which of its earlier
  /// results are still valid.
  bool RemoveBubble(int resolutionStep, RemoveOptions options);
  /// Whether the neighbour's bubble pops when this cluster is matched.
  static bool NeigbourIsValidMatch(const RackHexField& neighbour, int clusterID);
  /// Called when a big bubble beside this field is matched. Matches this field, too, if it belongs to the
  /// same cluster.
  bool PropagateMatch(int resolutionStepNumber, int clusterID);

  RackNode& Node() { return node; }
  /// The anchors to which this field's bubble is connected. The list may be outdated until the next search.
  std::vector<RackHexField*>& Anchors() { return anchors; }
  static constexpr int onlyThisField = 1;  // a radius for CheckConnectionToAnchor
  /// Finds out whether something holds the bubbles up to this radius. CheckDropping tells the result. All
  /// bubbles in the row `upWardsAnchorProxyRow` are connected to the top, so the search can end there.
  void CheckConnectionToAnchor(int upWardsAnchorProxyRow, int radius);
  /// Finds out whether something still holds this field's bubble. CheckDropping tells the result. Bubbles of
  /// the cluster `matchedClusterID` hold nothing, because they are about to pop.
  void UpdateIsLoose(int resolutionStep, int matchedClusterID = ClusterInfo::noCluster);
  /// The same for the rack's current resolution step, while no cluster is matched.
  void UpdateIsLoose() { UpdateIsLoose(rack->ResolutionStepNumber()); }
  /// Whether nothing holds the field's bubble, so that it must fall.
  bool CheckDropping() const { return node.IsDisconnected(); }
  /// Drops the field's see-through ("ghosting") bubble if nothing holds it any more.
  void CheckGostingBubbleAfterDropping(ExecutedTurnAction action);

  /// Despite its name, first pops the new bubble and its cluster if it was shot and they are a match. Then
  /// notifies the new bubble and its neighbours.
  void NotifyNeighboursAboutNewlyAssignedBubble(int resolutionStep, SpawningState spawningState);
  /// Notifies the new bubble and its neighbours before a match is looked for.
  void NotifyNeighboursAboutTheNewBubbleAfterLerpingIntoPosition(SpawningState spawningState);

  void HitByBubble(Bubble* bubble, Engine::Vec2 flightDirection) {
    OnHitByBubble.CallListeners(bubble, this, flightDirection);
  }
  void HitByEffectBubble(std::function<bool()> effectFinishedCheck) {
    OnHitByEffectBubble.CallListeners(std::move(effectFinishedCheck));
  }
  /// Pushes the surrounding bubbles aside, ring by ring. Each field pushes only its first `neighbourAmount`
  /// neighbours, clockwise from the left. A shot pushes all six.
  void PlayImpactAnimation(bool depthFalloff, float rackReactionMultiplier, float timeOffset,
                           int rackReactionDepth, Engine::Vec2 direction, int neighbourAmount = 6);

  /// Takes over the effect that marks this field as empty, in levels about clearing the top row.
  void SetTopRowSparkles(Vexo::PoolSystem::ScenePoolItem* sparkles);
  void ShowTopRowSparkles(bool show);

  /// Draws the field in red among the debug lines of RackMarks.
  void Highlight(bool on) { highlighted = on; }
  bool Highlighted() const { return highlighted; }

 private:
  RackHexField* NeighbourBeside(Direction occupied, Engine::Vec2 vector, Direction preferred) const;
  void RegroupNeighbours(int oldClusterID, int newClusterID);
  bool CountsForClusterSize() const;
  bool FitsCluster(int id) const;
  bool NoLongerMatches(const RackHexField& neighbour) const;
  void JoinOrSeparate(RackHexField& neighbour);
  void JoinEmptyNeighbours();
  void MoveToNewCluster();
  void DetachFromNeighbours();
  void SplitCluster(int oldClusterID);
  void UpdateNeighboursAfterRemoval(int resolutionStep, bool findLooseNeighbours);
  void BecomeOwnCluster();
  void QueueClusterUpdate(const RackHexField& field);
  bool HoldsMatchableBubble() const;
  bool RemoveMatchedBubble(int resolutionStep, bool findLooseNeighbours);
  float SecondsUntilPop() const;
  void KeepProtectedBubble();
  void QueueChecksOfGhostingNeighbours();
  void InvalidateSearchesForLooseBubbles();
  void RemoveDestroyedBubble(IBubble& destroyed, RackHexField& hitField);
  void MatchNewlyPlacedBubble(int resolutionStep);
  void PopCluster(int resolutionStep);
  void ForgetHowBubbleArrived();
  void SendNotificationsAboutNewNeighbour(bool afterMatching, IBubble* cachedBubble);
  void NotifyBubbleAboutNewBubbleOnNeighbour(RackHexField& neighbour, bool afterMatching,
                                             IBubble* cachedBubble);
  struct Impact;
  void PushNeighbours(const Impact& impact, int ringsToPush);

  IRackForFields* rack = nullptr;
  int column = 0, row = 0;
  float width = 1;
  int clusterID = ClusterInfo::noCluster;
  std::array<RackHexField*, 6> neighbours{};
  std::vector<RackHexField*> anchors;
  RackNode node{*this};
  IBubble* currentBubble = nullptr;
  SpawningState spawningState = SpawningState::Placed;
  bool justMatched = false, highlighted = false;
  Engine::Ref<Vexo::PoolSystem::ScenePoolItem> sparkles;
};

/// Whether the field exists, and a new bubble can settle in it.
inline bool IsFree(const RackHexField* field) { return field && !field->CurrentBubbleIsNotReplaceable(); }

class HexFieldTemplatePool : public Vexo::PoolSystem::ScenePool<RackHexField> {
 public:
  static void Describe(Engine::Description<HexFieldTemplatePool>& d);
};

}  // namespace QIV::Gameplay
