// Simulates that the device's clock is wrong, or that the device was switched off.
#pragma once
#include "game/debug/journey/robot.h"

namespace QIV::Debug::DeviceClock {

/// Pauses the game while the player sets the device's clock to the right time or to a wrong one.
void SetInSettings(Robot& robot, Engine::Random& random);
/// Called at each start of the game. Makes the device's clock as wrong as it was in the last run.
void RestoreErrors(Robot& robot);
/// Call this after RestoreErrors. Sometimes simulates that the device was switched off before this start. The
/// clock may then show another time.
void MaybeRebootDevice(Robot& robot, Engine::Random& random);

}  // namespace QIV::Debug::DeviceClock
