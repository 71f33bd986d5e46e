// Kills the game twice at each step of the tutorials: before the step is shown, and while it is shown.
#pragma once
#include "game/debug/journey/robot.h"

namespace QIV::Debug {

class StepKills {
 public:
  /// Call this in every frame. Sometimes kills the game.
  void Update(Robot& robot);

 private:
  struct Moment {
    int step = 0;
    bool isShown = false;
    friend auto operator<=>(const Moment&, const Moment&) = default;
  };
  std::set<Moment> killedAt;
  std::optional<Moment> plannedMoment;  // of the next kill
  double plannedTime = 0;
};

}  // namespace QIV::Debug
