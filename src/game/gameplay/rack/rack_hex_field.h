// One cell of the rack.
#pragma once
#include <array>

#include "game/core/pools/pool.h"
#include "game/gameplay/contracts/bubble_color_type_converter.h"
#include "game/gameplay/contracts/hex_orientation.h"
#include "game/gameplay/contracts/i_rack_for_fields.h"
#include "game/gameplay/rack/rack_node.h"

namespace QIV::Gameplay {

class Bubble;

/// Knows its place, its six neighbours, at most one bubble and the cluster that the bubble stands in. Pooled:
/// the rack takes its fields when it is built and gives them back after the level.
class RackHexField : public Vexo::PoolSystem::ScenePoolItem, public Vexo::PoolSystem::IPoolable {
 public:
  static void Describe(Engine::Description<RackHexField>& d);
  using Direction = HexOrientation::Direction;

  EventList<Bubble* /*shot*/, RackHexField*, Engine::Vec2 /*flightDirection*/> OnHitByBubble{1};
  /// An effect has reached the field; the check tells when it has finished.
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
  float SizeInPixels() const;  // its outer radius on the screen
  bool IsVisibleOnScreen() const;

  RackHexField* Neighbour(Direction d) const {
    return d == Direction::Undefined ? nullptr : neighbours[static_cast<std::size_t>(d)];
  }
  /// Links both.
  void SetNeighbour(Direction d, RackHexField& neighbour);
  bool HasNeighbourWithBubble() const;
  /// Where a bubble that comes along the vector can settle. The answer may be missing or occupied when all is
  /// full.
  RackHexField* GetFreeNeighbour(Engine::Vec2 vector, Direction preferred = Direction::Undefined,
                                 Direction toAvoid = Direction::Undefined) const;

  IBubble* CurrentBubble() const { return currentBubble; }
  BubbleType CurrentBubbleType() const;
  BubbleStatus CurrentBubbleStatus() const;
  /// A bubble that is faded out, ghosting or frozen makes room for a new one.
  bool CurrentBubbleIsNotReplaceable() const;
  /// How the bubble came; told while its arrival is being told.
  SpawningState CurrentBubbleSpawningState() const { return spawningState; }
  bool CurrentBubbleJustSpawned() const { return spawningState != SpawningState::Placed; }
  bool CurrentBubbleJustMatched() const { return justMatched; }

  struct Assigning {
    bool checkNeighbours = false, reposition = false;
  };
  void AssignBubble(IBubble* bubble, Assigning how);
  void RemoveCurrentBubble();
  struct Emptying {
    bool despawn = false, checkNeighbours = false;
  };
  void RemoveCurrentBubble(Emptying how);
  /// Neither destroyed nor despawned: it goes on elsewhere.
  IBubble* TakeCurrentBubbleOut(bool checkNeighbourConnectionToAnchor);
  IBubble* TakeCurrentBubbleOutAndTreatAsDestruction();
  /// False when the field is empty or the bubble refuses.
  bool DestroyBubble(bool triggerMatchedParticles);
  void Drop(ExecutedTurnAction action);
  /// While it ghosts, a bubble holds nothing and belongs to no cluster.
  void SwitchBubbleGhostingMode(bool on);
  /// False: its components need another frame.
  bool ResolveBubbleComponents();
  void RevealIfNeeded();

  int ClusterID() const { return clusterID; }
  /// Takes along all neighbours that fit, and leaves behind those that don't.
  void SetClusterID(int id);
  /// Joins fitting neighbours and parts from others. The counter learns the sizes of the clusters around, by
  /// type.
  void CheckNeighbours(BubbleTypeCounter* counter = nullptr, bool initialCheck = false);
  struct Removing {
    bool wasAMatch = false;
    bool ghosting = false;     // the bubble stays in its field, but holds nothing
    bool checkAnchor = false;  // the neighbours look for their connection to an anchor
  };
  bool RemoveBubble(int resolutionStepNumber, Removing how);
  static bool NeigbourIsValidMatch(const RackHexField& neighbour, int clusterID);
  /// Big bubbles hand a match on to their parts.
  bool PropagateMatch(int resolutionStepNumber, int clusterID);

  RackNode& Node() { return node; }
  /// The anchor bubbles that hold this field just now.
  std::vector<RackHexField*>& Anchors() { return anchors; }
  void CheckConnectionToAnchor(int upWardsAnchorProxyRow, int radius);
  bool CheckDropping() const { return node.IsDisconnected(); }
  void CheckGostingBubbleAfterDropping(ExecutedTurnAction action);

  /// A shot has settled: matches it, if it can, and tells all neighbours.
  void NotifyNeighboursAboutNewlyAssignedBubble(int resolutionStepNumber, SpawningState spawningState);
  void NotifyNeighboursAboutTheNewBubbleAfterLerpingIntoPosition(SpawningState spawningState);

  void HitByBubble(Bubble* bubble, Engine::Vec2 flightDirection) {
    OnHitByBubble.CallListeners(bubble, this, flightDirection);
  }
  void HitByEffectBubble(std::function<bool()> effectFinishedCheck) {
    OnHitByEffectBubble.CallListeners(std::move(effectFinishedCheck));
  }
  /// The bubbles around give way, ring by ring: of each field's neighbours the first so many, clockwise from
  /// the left.
  void PlayImpactAnimation(bool depthFalloff, float rackReactionMultiplier, float timeOffset,
                           int rackReactionDepth, Engine::Vec2 direction, int neighbourAmount = 6);

  /// What shows that this place is free, where the level asks for that. It goes along with the field.
  void SetTopRowSparkles(Vexo::PoolSystem::ScenePoolItem* sparkles);
  void ShowTopRowSparkles(bool show);

  /// In red among the debug lines of RackMarks.
  void Highlight(bool on) { highlighted = on; }
  bool Highlighted() const { return highlighted; }

 private:
  void MatchNewlyPlacedBubble(int resolutionStepNumber);
  void SendNotificationsAboutNewNeighbour(bool afterMatching, IBubble* cachedBubble);
  void NotifyBubbleAboutNewBubbleOnNeighbour(RackHexField& neighbour, bool afterMatching,
                                             IBubble* cachedBubble);
  void PlayImpactAround(const RackHexField& start, bool depthFalloff, float multiplier, float timeOffset,
                        int depth, int reactionDepth, int neighbourAmount);

  IRackForFields* rack = nullptr;
  int column = 0, row = 0;
  float width = 1;
  int clusterID = -1;
  std::array<RackHexField*, 6> neighbours{};
  std::vector<RackHexField*> anchors;
  RackNode node{*this};
  IBubble* currentBubble = nullptr;
  SpawningState spawningState = SpawningState::Placed;
  bool justMatched = false, highlighted = false;
  Engine::Ref<Vexo::PoolSystem::ScenePoolItem> sparkles;
};

class HexFieldTemplatePool : public Vexo::PoolSystem::ScenePool<RackHexField> {
 public:
  static void Describe(Engine::Description<HexFieldTemplatePool>& d);
};

}  // namespace QIV::Gameplay
