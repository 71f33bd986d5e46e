// The rack's interfaces: a narrow one for each role.
#pragma once
#include <span>

#include "game/core/listeners/event_list.h"
#include "game/gameplay/contracts/bubble_information.h"
#include "game/gameplay/contracts/score_information.h"
#include "game/gameplay/contracts/turn.h"

namespace QIV::Gameplay {

class ClusterInfo;
class IBubble;
class ILaunchableBubble;
class RackHexField;

/// A turn in which bubbles left the rack.
struct ResolvedTurn {
  std::span<const BubbleInformation> matched{};
  int bounces = 0;  // of the shot, off the walls
  int comboChainLength = 0;
  bool soundWasPostponed = false;  // the sound of the match has not been played yet
};

class IDelayingEffectsManager {
 public:
  virtual ~IDelayingEffectsManager() = default;
  virtual EventList<>& OnAllPendingEffectsFinished() = 0;
  virtual bool EffectsArePending() const = 0;
};

class IRackEvents : public virtual IDelayingEffectsManager {
 public:
  virtual EventList<>& OnInitialized() = 0;
  virtual EventList<BubbleType /*of the shot*/, int /*clusterSize*/>& OnBubblesMatched() = 0;
  virtual EventList<BubbleType, int /*count*/>& OnBubblesDropped() = 0;
  virtual EventList<TurnVariables>& OnCompletelyResoloved() = 0;  // called when the rack is idle
  virtual EventList<BubbleType>& OnBubbleDestroyed() = 0;
  virtual EventList<const ResolvedTurn&>& OnBubblesMatchedAndTurnResolved() = 0;
  virtual EventList<>& OnComboChainBroken() = 0;
  virtual EventList<BubbleInformation>& OnBubbleHitRack() = 0;
  virtual EventList<>& OnBubbleGotDespawnedMidFlight() = 0;
  virtual EventList<const std::vector<UIScoreInformation>&>& OnBubblesTriggeredScore() = 0;
  virtual EventList<>& OnRackFinishedScrolling() = 0;
  virtual EventList<Engine::SceneObject*>& OnTopRowSpotCleared() = 0;
  virtual EventList<>& OnAnimalCollected() = 0;
  virtual EventList<Engine::SceneObject*>& OnAnimalCollectedWithInfo() = 0;
  virtual EventList<>& OnBossStageCleared() = 0;
  virtual EventList<Engine::SceneObject*>& OnBossStageClearedWithInfo() = 0;
  virtual bool IsReadyForNextMove() const = 0;
};

class IRackForCharger : public virtual IRackEvents {
 public:
  virtual void EndTurnAfterSacrifice() = 0;
};

class IAvailableBubblesOnRackCheck {
 public:
  virtual ~IAvailableBubblesOnRackCheck() = default;
  virtual bool BubbleColorStillAvailable(BubbleType type) const = 0;
};

/// Screen points are in pixels from the lower left corner.
class IRackForLauncher : public virtual IAvailableBubblesOnRackCheck {
 public:
  virtual Engine::Vec2 TopLeftHexfieldPixelCenterPoint() const = 0;
  virtual Engine::Vec2 BottomRightHexfieldPixelCenterPoint() const = 0;
  virtual Engine::Vec2 RackPixelDimensionInPixel() const = 0;
  virtual void Launched(int bubblesLaunched, ILaunchableBubble* first, ILaunchableBubble* second = nullptr,
                        ILaunchableBubble* third = nullptr) = 0;
  virtual bool IsIdle() const = 0;
};

class IRackForBubbles {
 public:
  virtual ~IRackForBubbles() = default;
  virtual EventList<>& OnRackHasBeenCostructed() = 0;
  /// Returns a row whose bubbles are all connected to the top of the rack.
  virtual int UpWardsAnchorProxyRow() const = 0;
  virtual void AssignNewBubble(RackHexField* target, IBubble* bubble, SpawningState spawningState) = 0;
  /// The next two functions choose a random colour from the screen or, if it shows none, from the whole rack.
  virtual BubbleType GetRandomVisibleBubbleType(BubbleColor exclude = BubbleColor::None) = 0;
  virtual BubbleColor GetRandomVisibleBubbleColor(BubbleColor exclude = BubbleColor::None) = 0;
  virtual BubbleType GetRandomAvailableBubbleType(BubbleColor exclude = BubbleColor::None) = 0;
  virtual BubbleColor GetRandomAvailableBubbleColor(BubbleColor exclude = BubbleColor::None) = 0;
  virtual RackHexField* Item(int column, int row) const = 0;  // null outside the rack
  /// Returns false if the field doesn't exist or is empty.
  virtual bool DestroyBubbleAtPositionIfPossible(int column, int row) = 0;
  virtual void RegisterBarrierBubble(IBubble* bubble) = 0;
  virtual void DeregisterBarrierBubble(IBubble* bubble) = 0;
  virtual EventList<TurnVariables>& OnCompletelyResoloved() = 0;  // called when the rack is idle
  /// Delays the match sound to the end of the turn, so that the sound of a revealed bubble comes first.
  virtual void PostponeMatchSound() = 0;
  virtual void TriggerNextResolutionStep() = 0;
};

class IRackForPathfinding {
 public:
  virtual ~IRackForPathfinding() = default;
  /// Counts the changes on the rack. The search results of RackNode are valid until this number changes.
  virtual int ResolutionStepNumber() const = 0;
  virtual ClusterInfo& Clusters() = 0;
  virtual int AdvanceResolutionStep() = 0;  // returns the new step
};

}  // namespace QIV::Gameplay
