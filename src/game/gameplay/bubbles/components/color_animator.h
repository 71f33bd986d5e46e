// Tells a bubble's animator which colour the bubble shows.
#pragma once
#include "engine/animate/animator.h"
#include "game/gameplay/contracts/bubble_type.h"

namespace QIV::Gameplay::BubbleComponents {

/// The animator has a parameter named after each colour, including "Random": a bool that is on while the
/// colour shows, or a trigger. Does nothing without an animator.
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
