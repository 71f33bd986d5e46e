// A device whose clock is set wrong, and that is now and then switched off.
#pragma once
#include "game/debug/journey/robot.h"

namespace QIV::Debug::DeviceClock {

/// The player puts the game aside, sets the clock, right or wrong, and comes back.
void Turn(Robot& robot, Engine::Random& random);
/// Between two starts: the clock stays as it was set, unless the device was switched off for too long.
void GameStarts(Robot& robot, Engine::Random& random);

}  // namespace QIV::Debug::DeviceClock
