// What rack and bubbles know of the components that make special bubbles special.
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

/// What the figure of a bubble can show; its template says with which clips.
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
  bool atStart = false;  // the bubble starts in that state; it doesn't change to it
};

class IBubbleComponentMarker {
 public:
  virtual ~IBubbleComponentMarker() = default;
  virtual bool IsComponentActive() const = 0;
  virtual void SetIsComponentActive(bool active) = 0;
};

/// Tells whether it has tried to destroy a bubble that came next to it.
class IDestroyNewNeigbours {
 public:
  virtual ~IDestroyNewNeigbours() = default;
  virtual EventList<bool /*success*/>& OnAttemptedToDestroyNewNeigbour() = 0;
};

/// Its bubble may not break before this has done its work, if suicideDelayingComponents names it.
class ISuicideDelayingComponent {
 public:
  virtual ~ISuicideDelayingComponent() = default;
  /// From the newcomer that gives it work in this turn until that is done.
  virtual bool IsDelayingSuicide() const = 0;
  using DelayEnded = EventList<bool /*commitSuicide*/, RackHexField*, ISuicideDelayingComponent*>;
  /// That work is done. With false the bubble survives the hit, though it costs a point all the same.
  virtual DelayEnded& OnSuicideDelayNoLongerNeeded() = 0;
};

/// A bubble that covers more than its own field.
class IBubbleComponentBiggerThan1Bubble {
 public:
  virtual ~IBubbleComponentBiggerThan1Bubble() = default;
  virtual bool CheckIfBubbleFitsOnRack(RackHexField& center) = 0;
  using DestroyAction = std::function<void(Engine::SceneObject& bubble)>;
  /// Hands every other bubble under its shape to `destroy`.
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

/// A bubble that looks like one of a colour that it hasn't.
class IShowsAnotherColor {
 public:
  virtual ~IShowsAnotherColor() = default;
  virtual BubbleColor CurrentColor() const = 0;
};

}  // namespace QIV::Gameplay
