// The arrow that points at a button, and the cover button that receives the tap instead of that button.
#pragma once
#include "engine/ui/control.h"
#include "game/core/pools/pool.h"
#include "game/ui/animation/ui_animation_helper.h"
#include "game/ui/ui_mask.h"

namespace Vexo::FTUE {

/// The holder's `arrowSide` sets the side from which the arrow points at the holder. By default, the arrow
/// points from above, or from below if the holder is high on the screen.
class UIArrow : public PoolSystem::ScenePoolItem, public PoolSystem::IPoolable {
 public:
  enum class State { Idle, AnimatingOut, Despawned };
  static void Describe(Engine::Description<UIArrow>& d);

  bool Active() const { return currentState == State::Idle; }
  /// A mask that keeps the arrow's holder visible under an overlay. Used if the holder has no mask of its
  /// own.
  UIMask* Spot() const { return spot.Get(); }
  /// Places the arrow at a side of its holder. For example, 0,-1 is the lower side, and 1,1 the upper right
  /// corner.
  void SetSide(Engine::Vec2 value) { side = value; }
  /// Plays the arrow's closing animation, and then returns the arrow to its pool.
  void AnimateOut();

  void LateUpdate() override;
  void Spawned() override { currentState = State::Idle; }
  void Despawned() override { currentState = State::Despawned; }

 private:
  Engine::Vec2 SideOfHolder(const Engine::Canvas& canvas) const;
  void TurnTowardsHolder(Engine::Vec2 holderSide);
  void AnimationEnded(bool) { Despawn(); }

  Engine::Ref<UIAnimationHelper> animateOutHelper;
  Engine::Ref<Engine::Rect> pointer;
  Engine::Ref<UIMask> spot;
  /// The arrow points from below if its holder is higher than this fraction of the screen's height.
  float fromBelowAbove = 0.6f;
  Engine::Vec2 side{0, 0};
  State currentState = State::Despawned;
};

/// Lies over the button that an arrow points at, and receives its taps. The covered button is disabled, but
/// still looks pressed while the player taps. UIFlowElementComponent later enables it again.
class UICoverButton : public PoolSystem::ScenePoolItem, public PoolSystem::IPoolable {
 public:
  static void Describe(Engine::Description<UICoverButton>& d);

  EventList<> OnClick{2};

  void Inject(Engine::Button& buttonToCover);
  Engine::Button* CoveredButton() const { return coveredButton.Get(); }

  void Created() override;
  void LateUpdate() override;
  void Spawned() override {}
  void Despawned() override;

 private:
  void ShowStateOnCoveredButton(Engine::Control::State state);

  Engine::Ref<Engine::Button> coverButton, coveredButton;
};

class UIArrowPool : public PoolSystem::ScenePool<UIArrow> {
 public:
  static void Describe(Engine::Description<UIArrowPool>& d);
};

class UICoverButtonPool : public PoolSystem::ScenePool<UICoverButton> {
 public:
  static void Describe(Engine::Description<UICoverButtonPool>& d);
};

}  // namespace Vexo::FTUE
