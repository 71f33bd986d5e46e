// Makes the robot tap in random places, tap twice and press the back key, even while screens open and close.
#pragma once
#include "game/debug/journey/robot.h"

namespace QIV::Debug {

class StrayTaps {
 public:
  /// Called in every frame, before the robot acts. Makes stray taps in bursts, with longer waits in between.
  void Update(Robot& robot, double seconds);

 private:
  double secondsUntilNext = 0;
  std::optional<Engine::Vec2> fingerBefore;  // the robot's finger in the previous frame
  std::optional<Engine::Vec2> secondTap;     // where to tap a second time
};

}  // namespace QIV::Debug
