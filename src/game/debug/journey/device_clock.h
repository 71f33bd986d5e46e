// A device whose clock is set wrong, and that is now and then switched off.
#pragma once
#include "game/debug/journey/robot.h"

namespace QIV::Debug::DeviceClock {

/// The player puts the game aside, sets the clock, right or wrong, and comes back.
void Turn(Robot& robot, Engine::Random& random);
/// At each start: the clock stays as it was set.
void GameStarts(Robot& robot);
/// After that: the device may have been switched off meanwhile. With an empty battery its clock is lost.
void MayHaveBeenOff(Robot& robot, Engine::Random& random);

}  // namespace QIV::Debug::DeviceClock
