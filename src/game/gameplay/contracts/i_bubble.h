// The interfaces of bubbles. Proxies also implement them, for bubbles that are larger than one field.
#pragma once
#include <vector>

#include "game/core/i_gameplay_component.h"
#include "game/core/listeners/event_list.h"
#include "game/core/listeners/ordered_event_list.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/contracts/bubble_data.h"
#include "game/gameplay/contracts/bubble_events.h"
#include "game/gameplay/contracts/turn.h"

namespace QIV::Gameplay {

class Bubble;
class IBubble;
class IGameplayServiceForBubbles;
class ILaunchableBubble;
class IRackForBubbles;
class RackHexField;

/// The stages of a bubble's life. The comment on class Bubble lists the usual transitions.
enum class BubbleState : std::int32_t {
  Idle = 0,
  ShotAtRack = 1,
  LerpingToParentHexField = 2,
  AboutToBeMatched = 3,
  WaitForMatching = 4,
  Destroyed = 5,
  Despawned = 6,
  Dropping = 7,
  ResolvingBubbleComponents = 8,
};
Engine::Enum<BubbleState::Idle, BubbleState::ResolvingBubbleComponents> Names(BubbleState);

/// The shape of the fields that a bubble fills in the rack. It selects the aim mark and the pop effect.
enum class HexFieldHighlightTypes : std::int32_t {
  R1 = 0,
  R2 = 1,
  R3 = 2,
  TrianglePointyTop = 3,
  TriangleFlatTop = 4
};
Engine::Enum<HexFieldHighlightTypes::R1, HexFieldHighlightTypes::TriangleFlatTop> Names(
    HexFieldHighlightTypes);

/// Which area an effect bubble hits: a circle or a line.
enum class ImpactType : std::int32_t { None = 0, RadialImpact = 1, LinearImpact = 2 };
Engine::Enum<ImpactType::None, ImpactType::LinearImpact> Names(ImpactType);

/// Implemented by effect components, to tell the aim marks what the shot will reach.
class IImpactInfoProvider {
 public:
  virtual ~IImpactInfoProvider() = default;
  virtual int GetImpactExtent() const = 0;  // radius, or width of a line
  virtual ImpactType GetImpactType() const = 0;
};

/// Implemented by BubblePhysicsController, which counts a shot's bounces off the walls.
class IBounceInfo {
 public:
  virtual ~IBounceInfo() = default;
  virtual int NumberOfBounces() const = 0;
};

class IBasicBubbleInfo {
 public:
  virtual ~IBasicBubbleInfo() = default;
  virtual BubbleType Type() const = 0;  // None if the bubble has no data
  virtual BubbleStatus Status() const = 0;
  virtual void SetStatus(BubbleStatus status) = 0;
  virtual Engine::Colour DefaultColor() const = 0;  // used for score pop-ups if the bubble has no colour
  virtual float Radius() const = 0;                 // 1.27 times the value of SetRadius
  virtual BubbleData* GetData() const = 0;

  /// The scene object that shows the bubble. (Not named Object, which every behaviour has already.)
  virtual Engine::SceneObject& BubbleObject() const = 0;
  /// Returns the bubble to its pool.
  virtual void Despawn() = 0;
};

/// Matched, Destroyed and Drop return null if they had no effect, so that callers don't count the bubble.
class IBubble : public virtual IBasicBubbleInfo, public IGameplayComponent, public BubbleEvents {
 public:
  virtual void SetRadius(float radius) = 0;
  virtual BubbleState CurrentState() const = 0;
  virtual RackHexField* ParentHexField() const = 0;
  /// Sets the field that holds the bubble. Does nothing on a proxy.
  virtual void AssignParentHexField(RackHexField* field) = 0;
  /// Whether this stands in for a bubble that is larger than one field.
  virtual bool IsProxy() const { return false; }
  /// Returns this bubble or, for a proxy, the bubble that it stands in for. Don't leave listeners on a proxy,
  /// because proxies are reused for other bubbles.
  virtual IBubble& WholeBubble() { return *this; }
  virtual bool Initialized() const = 0;
  virtual int NumberOfBounces() const = 0;
  virtual bool WasPlacedOnRackSinceStart() const = 0;
  virtual void SetWasPlacedOnRackSinceStart(bool value) = 0;
  virtual ExecutedTurnAction ReasonForBubbleBeingConvertedToEnergy() const = 0;
  virtual bool IsIndestructible() const = 0;
  virtual HexFieldHighlightTypes HighlightType() const = 0;
  virtual std::vector<BubbleType>& AffectedByHazards() = 0;

  virtual void Initialize(BubbleData* data, IGameplayServiceForBubbles* gameplayService,
                          IRackForBubbles* rack, bool initializationIsDone = true,
                          RackHexField* parentIfDirectlyPlacedOnRack = nullptr) = 0;
  virtual void NeedToBeRevealed() = 0;
  virtual void AddImpactInfoProvider(IImpactInfoProvider* provider) = 0;
  virtual IBubble* Matched(int resolutionStepNumber, bool triggerMatchedParticles = true,
                           float delay = 0) = 0;
  /// Destroys the bubble and returns it. Returns null if the bubble can't be destroyed. Otherwise, sets
  /// `parent` to the field that held the bubble.
  virtual IBubble* Destroyed(RackHexField*& parent, bool triggerMatchedParticles = false) = 0;
  virtual void CollidedWithRack(RackHexField* field, Engine::Vec2 flightDirection,
                                Engine::Vec2 relativeVelocity) = 0;
  virtual IBubble* Drop(ExecutedTurnAction action) = 0;
  virtual void NotificationAfterBubbleWasPlaced(RackHexField* field) = 0;
  virtual void NotificationAfterBubbleLerpedIntoPlaceInNeighbourHood(RackHexField* parent,
                                                                     RackHexField* neighbour) = 0;
  virtual void NotificationAfterBubbleWasPlacedInNeighbourHood(RackHexField* parent,
                                                               RackHexField* neighbour) = 0;
  virtual void PlayHitAnimation(float delay, RackHexField* field, Engine::Vec2 direction) = 0;
  virtual void BubbleWasPlacedInRackAfterCollision() = 0;
  /// Lets the components act at the end of a turn. If it returns false, call it again in the next frame.
  virtual bool ResolveBubbleComponents(RackHexField* parentHexField) = 0;

  /// Returns the object that carries the components. For a proxy, that is the actual bubble's object.
  virtual Engine::SceneObject& ComponentObject() const = 0;
  template <class T>
  T* GetBubbleComponent() const {
    return ComponentObject().template Get<T>();
  }
  /// Returns all components of type T, in the order in which the template names them.
  template <class T>
  std::vector<T*> GetBubbleComponents() const {
    std::vector<T*> components;
    for (auto& behaviour : ComponentObject().Behaviours())
      if (auto* component = dynamic_cast<T*>(behaviour.get()); component && behaviour->Alive())
        components.push_back(component);
    return components;
  }
  template <class T>
  T* GetBubbleComponentInChildren() const {
    return ComponentObject().template FindInSubtree<T>(true);
  }
  template <class T>
  T& AddBubbleComponent() const {
    return ComponentObject().template Add<T>();
  }
  template <class T>
  void RemoveBubbleComponent() const {
    Engine::Destroy(ComponentObject().template Get<T>());
  }
};

class IColoredBubble : public virtual IBasicBubbleInfo {
 public:
  virtual IBubble& AsBubble() = 0;
  virtual EventList<BubbleColor>& OnColorSwitched() = 0;
  virtual BubbleColor Color() const = 0;
  virtual void Initialize(BubbleData* data, IGameplayServiceForBubbles* gameplayService,
                          IRackForBubbles* rack, BubbleColor color,
                          RackHexField* parentIfDirectlyPlacedOnRack = nullptr) = 0;
  virtual void ShowVisuals(bool show) = 0;
  virtual void SwitchColor(BubbleColor color, BubbleType type) = 0;
  virtual void SwitchColor(BubbleColor color) = 0;
};

/// Returns the bubble's colour for effects and pop-ups, or `otherwise` (by default white) if it has none.
Engine::Colour ColourOf(const IBasicBubbleInfo& bubble, Engine::Colour otherwise = {});

class ILaunchableBubble : public virtual IBasicBubbleInfo {
 public:
  virtual IBubble& AsBubble() = 0;
  virtual void PlacedOnLauncher() = 0;
  virtual void Launch(Engine::Vec2 direction, float power) = 0;
  virtual int GetImpactExtent() const = 0;  // -1: hits like a plain bubble
  virtual ImpactType GetImpactType() const = 0;
  virtual float LaunchDelay() const = 0;
  virtual EventList<ILaunchableBubble*>& OnLaunchedBubble() = 0;
  virtual OrderedEventList<IBubble*>& OnDespawnedWithReference() = 0;
};

}  // namespace QIV::Gameplay
