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

/// Every few turns, moves each bubble beside the wheel to the next field around the wheel. The turn waits
/// until they have arrived. Moving the bubbles causes no matches.
class BubbleComponentWheel : public BubbleComponent<BubbleComponentWheelData> {
 public:
  enum class States { Uninitialized, Initialized, Rotating };
  static void Describe(Engine::Description<BubbleComponentWheel>& d);
  BubbleComponentWheel();

  /// Called when the wheel has turned, before the bubbles get their new fields.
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
  void PrepareBubbleMoves();
  void PrepareBubbleMove(const RackHexField& from, const RackHexField& to);
  void WheelRotationFinished();
  void RotateBubbles();
  void MarkLooseBubbles();
  void TurnVisuals(float degrees);
  void Clear();

  Engine::Ref<Engine::SceneObject> visualsToRotate;
  /// The pictures of a clockwise wheel. Other wheels show them mirrored.
  std::vector<Engine::Ref<Engine::SceneObject>> visualsWithDirection;

  Engine::Ref<Engine::SceneObject> wind;  // shown while the wheel turns

  EventList<> onRotate{3};
  std::vector<AnimationData> neighbourBubblesToAnimate;
  // Around the wheel, clockwise from the left. Kept between turns to avoid allocations.
  std::vector<RackHexField*> fieldsInRing;
  std::vector<IBubble*> bubblesInRing;
  Vexo::DurationGamePlay animationDuration;
  RackHexField* rackHexField = nullptr;  // the wheel's own field; null until it first rotates
  int stepsTurned = 0;                   // 0 to 5; a step turns the wheel by 60 degrees
  int lastFullyResolvedTurn = -1;
  States currentState = States::Uninitialized;
};

}  // namespace QIV::Gameplay::BubbleComponents
