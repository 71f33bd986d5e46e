// Which main levels a robot has won.
#pragma once

namespace QIV::Debug {

/// Stored for each account (see Robot::AccountMemory).
struct LevelsWon {
  int celebrated = 0;  // the highest level whose celebration the player has seen: this win must not be lost
  int shown = 0;       // the highest level whose result the player has seen
  int reached = 0;     // the highest level whose goal the player has reached
  int tries = 0;       // since the last win
  bool isFirstLook = true;
};

}  // namespace QIV::Debug
