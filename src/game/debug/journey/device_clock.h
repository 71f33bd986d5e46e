// Simulates a device whose clock is wrong, or that was switched off.
#pragma once
#include "game/debug/journey/robot.h"

namespace QIV::Debug::DeviceClock {

/// The player puts the game aside, sets the clock, right or wrong, and comes back.
void Turn(Robot& robot, Engine::Random& random);
/// Called at each start: restores the error of the device's clock.
void GameStarts(Robot& robot);
/// Call this after GameStarts. Sometimes acts as if the device had been off since the last start, which may
/// also change its clock.
void MayHaveBeenOff(Robot& robot, Engine::Random& random);

}  // namespace QIV::Debug::DeviceClock
