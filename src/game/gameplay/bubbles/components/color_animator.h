// Tells a bubble's animator which colour the bubble shows.
#pragma once
#include "engine/animate/animator.h"
#include "game/gameplay/contracts/bubble_type.h"

namespace QIV::Gameplay::BubbleComponents {

/// Each colour has a parameter in the animator, such as "Red" or "Random". This parameter is a bool that is
/// true while the colour is shown. With useTriggersInsteadOfBools, it is a trigger. The animator may be null.
struct ColorAnimator {
  static void Describe(Engine::Description<ColorAnimator>& d) {
    d.Fields<&ColorAnimator::animator, &ColorAnimator::useTriggersInsteadOfBools>();
  }
  void Change(BubbleColor from, BubbleColor to) const;
  void Clear(BubbleColor shown) const;

  Engine::Ref<Engine::Animator> animator;
  bool useTriggersInsteadOfBools = false;
};

}  // namespace QIV::Gameplay::BubbleComponents
