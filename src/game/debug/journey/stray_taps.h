// A restless hand between the right taps: it taps anywhere, taps twice, and presses the back key, also while
// screens open and close.
#pragma once
#include "game/debug/journey/robot.h"

namespace QIV::Debug {

class StrayTaps {
 public:
  /// Before the robot acts in this frame.
  void Step(Robot& robot, double seconds);

 private:
  void Strike(Robot& robot);

  double untilNext = 0;
  std::optional<Engine::Vec2> lastFinger;  // of the frame before
  std::optional<Engine::Vec2> again;       // where the next one taps a second time
};

}  // namespace QIV::Debug
