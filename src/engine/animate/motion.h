// Endless small movements that need no clip: sails that turn, washing that sways, steam that rises.
#pragma once
#include "engine/base/curve.h"
#include "engine/scene/behaviour.h"

namespace Engine {

/// Moves, turns and scales its object from its initial pose, along and about the object's own axes. Each
/// round lasts `every` seconds, in which a wave runs once: a sine or, if given, `curve`. Rounds are counted
/// from the program's start, so that motions of the same length keep in step.
class Motion : public Behaviour {
 public:
  static void Describe(Description<Motion>& d) {
    d.Base<Behaviour>()
        .Fields<&Motion::spin, &Motion::sway, &Motion::bob, &Motion::swell, &Motion::drift, &Motion::every,
                &Motion::phase, &Motion::curve, &Motion::grow, &Motion::strength>();
  }

  float strength = 1;  // of wave and spin

  void Created() override;
  void Update() override;

 private:
  Vec3 spin{0};  // degrees a second
  /// How far the wave turns the object (`sway`, in degrees), moves it (`bob`) and enlarges it (`swell`).
  Vec3 sway{0}, bob{0}, swell{0};
  Vec3 drift{0};  // distance per round, then back to the start
  float every = 4;
  float phase = 0;  // head start, as a fraction of a round
  Curve curve;      // the wave over a round, instead of a sine
  Curve grow;       // size over a round; without it, a drifting object grows from 0 and shrinks again

  Vec3 restPosition{0}, restScale{1};
  Quat restRotation{1, 0, 0, 0};
  Vec3 spun{0};
};

}  // namespace Engine
