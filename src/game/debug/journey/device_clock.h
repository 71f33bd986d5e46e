// Simulates that the device's clock is wrong, or that the device was switched off.
#pragma once
#include "game/debug/journey/robot.h"

namespace QIV::Debug::DeviceClock {

/// The player puts the game aside, sets the clock, right or wrong, and comes back.
void Turn(Robot& robot, Engine::Random& random);
/// Called at each start of the game. Keeps the device's clock as wrong as it was.
void GameStarts(Robot& robot);
/// Call this after GameStarts. Sometimes simulates that the device was switched off before this start. The
/// clock may then show another time.
void MayHaveBeenOff(Robot& robot, Engine::Random& random);

}  // namespace QIV::Debug::DeviceClock
