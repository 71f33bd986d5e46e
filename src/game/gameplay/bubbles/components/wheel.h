// A wheel that turns the bubbles around it.
#pragma once
#include "game/core/time/duration.h"
#include "game/gameplay/bubbles/components/bubble_component.h"
#include "game/gameplay/bubbles/components/global_bubble_component_settings.h"

namespace QIV::Gameplay::BubbleComponents {

class BubbleComponentWheelData : public BubbleComponentData {
 public:
  static void Describe(Engine::Description<BubbleComponentWheelData>& d) {
    d.Base<BubbleComponentData>().Fields<&BubbleComponentWheelData::r>();
  }
  bool RotateClockwise() const { return r; }
  static int WheelTurnAmount() { return GlobalBubbleComponentSettings::WheelTurnAmount(); }
  static float WheelTurnAnimationDuration() {
    return GlobalBubbleComponentSettings::WheelTurnAnimationDuration();
  }

 private:
  bool r = false;
};

/// Every few turns all that lies around it, gaps too, moves on by one field. The turn of the level waits.
/// Nothing matches on arrival.
class BubbleComponentWheel : public BubbleComponent<BubbleComponentWheelData> {
 public:
  enum class States { Uninitialized, Initialized, Rotating };
  static void Describe(Engine::Description<BubbleComponentWheel>& d);
  BubbleComponentWheel();

  /// The wheel has turned; the bubbles get their new fields next.
  EventList<>& OnRotate() { return onRotate; }

  void Created() override;
  void Update() override;

 private:
  struct AnimationData {
    IBubble* bubble;
    Engine::Vec3 startPosition, targetPosition;
  };
  void Initialize() override;
  void ResolveBubbleComponents(RackHexField* field);
  void FindBubblesToRotate();
  void WheelRotationFinished();
  void RotateBubbles();
  void TurnVisuals(float degrees);
  void Clear();

  Engine::Ref<Engine::SceneObject> visualsToRotate;
  /// Drawn for a wheel that turns clockwise; seen in a mirror otherwise.
  std::vector<Engine::Ref<Engine::SceneObject>> visualsWithDirection;

  Engine::Ref<Engine::SceneObject> wind;  // shown while it turns

  EventList<> onRotate{3};
  std::vector<AnimationData> neighbourBubblesToAnimate;
  std::vector<IBubble*> ring;  // scratch
  Vexo::DurationGamePlay animationDuration;
  RackHexField* rackHexField = nullptr;  // during a turn
  int rotationRounds = 0, lastFullyResolvedTurn = -1;
  States currentState = States::Uninitialized;
};

}  // namespace QIV::Gameplay::BubbleComponents
