// Endless small movements that need no clip: sails that turn, washing that sways, steam that rises.
#pragma once
#include "engine/base/curve.h"
#include "engine/scene/behaviour.h"

namespace Engine {

/// Moves its object from where it stood at first, along and about its own axes. A round lasts `every`
/// seconds, in which a wave goes from 0 to 1, to -1 and back, or as `curve` says. All rounds are counted from
/// the start of the program, so that motions of one length keep in step.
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
  Vec3 spin{0};                    // degrees a second
  Vec3 sway{0}, bob{0}, swell{0};  // degrees, way and growth, times the wave
  Vec3 drift{0};                   // the way of a round, after which it begins again
  float every = 4;
  float phase = 0;  // part of a round that it is ahead
  Curve curve;      // from 0 to 1 over a round
  Curve grow;       // its size, likewise; what drifts without one comes out of nothing and ends in it

  Vec3 restPosition{0}, restScale{1};
  Quat restRotation{1, 0, 0, 0};
  Vec3 spun{0};
};

}  // namespace Engine
