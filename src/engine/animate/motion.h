// Endless small movements that need no clip, such as turning sails or rising steam.
#pragma once
#include "engine/base/curve.h"
#include "engine/scene/behaviour.h"

namespace Engine {

/// Repeats a small movement of its object in cycles of `every` seconds. Directions and angles refer to the
/// object's initial pose. The movement follows a sine wave or, if given, `curve`. Motions with equal cycles
/// keep in step.
class Motion : public Behaviour {
 public:
  static void Describe(Description<Motion>& d) {
    d.Base<Behaviour>()
        .Fields<&Motion::spin, &Motion::sway, &Motion::bob, &Motion::swell, &Motion::drift, &Motion::every,
                &Motion::phase, &Motion::curve, &Motion::grow, &Motion::strength>();
  }

  float strength = 1;  // factor for `spin`, `sway`, `bob` and `swell`

  void Created() override;
  void Update() override;

 private:
  float GrowthAt(float time) const;

  Vec3 spin{0};  // degrees per second
  /// How far the object swings (`sway`, in degrees), moves to and fro (`bob`) and grows (`swell`).
  Vec3 sway{0}, bob{0}, swell{0};
  Vec3 drift{0};  // how far the object moves in a cycle, before it jumps back to the start
  float every = 4;
  float phase = 0;  // head start, as a fraction of a cycle
  Curve curve;      // the movement in each cycle; empty: a sine wave
  Curve grow;       // scale factor in each cycle; empty: a drifting object grows from 0 and shrinks again

  Vec3 restPosition{0}, restScale{1};
  Quat restRotation{1, 0, 0, 0};
  Vec3 spinAngles{0};  // how far `spin` has turned the object
};

}  // namespace Engine
