// The reward screen: the robot takes what was granted.
#include "game/debug/journey/rule.h"
#include "game/metagame/shop/reward_ui_container.h"

namespace QIV::Debug {

static const ScreenRule<RewardUIContainer> rewardRule([](Robot& robot, auto&) {
  if (robot.Chance(0.2f))
    robot.PressBackKey();
  else
    robot.Tap("Claim");
});

}  // namespace QIV::Debug
