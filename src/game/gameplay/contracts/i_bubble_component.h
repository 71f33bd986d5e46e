// The interfaces of components, which give special bubbles their abilities.
#pragma once
#include <functional>

#include "game/core/listeners/event_list.h"
#include "game/gameplay/contracts/bubble_type.h"

namespace Engine {
class SceneObject;
}

namespace QIV::Gameplay {

class BubbleTemplatesPool;
class RackHexField;

/// Events for which a bubble can play clips. The bubble's template names the clips.
enum class BubbleEvent : std::int32_t {
  OnSpawn = 0,
  OnHitByBubble = 1,
  OnDestroy = 2,
  OnSpawnerSpawns = 3,
  OnRotatorRotates = 4,
  OnBossBeeSpawns = 5,
  OnDynamicBlockerChangedStateToColored = 6,
  OnDynamicBlockerChangedStateToBlocker = 7,
  OnGhostMaterializes = 8,
  OnGhostDematerializes = 9,
  OnWoodbubbleGetsDamaged = 10,
  OnHurtBossBee = 11,
};
Engine::Enum<BubbleEvent::OnSpawn, BubbleEvent::OnHurtBossBee> Names(BubbleEvent);

struct AnimationRequest {
  BubbleEvent event;
  bool skipTransition = false;  // true for a new bubble, which has no earlier state to change from
};

class IBubbleComponentMarker {
 public:
  virtual ~IBubbleComponentMarker() = default;
  virtual bool IsComponentActive() const = 0;
  virtual void SetIsComponentActive(bool active) = 0;
};

/// A component that destroys new neighbours of its bubble, and reports each attempt.
class IDestroyNewNeigbours {
 public:
  virtual ~IDestroyNewNeigbours() = default;
  virtual EventList<bool /*success*/>& OnAttemptedToDestroyNewNeigbour() = 0;
};

/// A component that must act on a new neighbour before its own bubble breaks. List it in
/// suicideDelayingComponents of the bubble's BubbleComponentFragileNeighbour.
class ISuicideDelayingComponent {
 public:
  virtual ~ISuicideDelayingComponent() = default;
  /// True from the arrival of a new neighbour until the component has finished with this neighbour.
  virtual bool IsDelayingSuicide() const = 0;
  using DelayEnded = EventList<bool /*commitSuicide*/, RackHexField*, ISuicideDelayingComponent*>;
  /// Called when the component has finished. If `commitSuicide` is false, the bubble survives the hit, but
  /// still loses a hit point.
  virtual DelayEnded& OnSuicideDelayNoLongerNeeded() = 0;
};

class IBubbleComponentBiggerThan1Bubble {
 public:
  virtual ~IBubbleComponentBiggerThan1Bubble() = default;
  virtual bool CheckIfBubbleFitsOnRack(RackHexField& center) = 0;
  using DestroyAction = std::function<void(Engine::SceneObject& bubble)>;
  /// Calls `destroy` for all other bubbles in the fields that this big bubble covers.
  virtual void ClearOutOverlappingNeighbours(RackHexField& center, const DestroyAction& destroy) = 0;
  virtual void FillNeighboursWithProxies(RackHexField& center, BubbleTemplatesPool& factory) = 0;
  virtual void DestroyProxies() = 0;
};

/// A bubble that holds whatever is connected to it.
class IAnchorPoint {
 public:
  virtual ~IAnchorPoint() = default;
  virtual void RackHasBeenConstructed() = 0;
};

class IShowsAnotherColor {
 public:
  virtual ~IShowsAnotherColor() = default;
  virtual BubbleColor CurrentColor() const = 0;
};

}  // namespace QIV::Gameplay
