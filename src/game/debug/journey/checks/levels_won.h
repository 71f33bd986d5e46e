// Which main levels a robot has won.
#pragma once

namespace QIV::Debug {

/// Stored for each account (see Robot::OfAccount).
struct LevelsWon {
  int shown = 0;    // the highest level whose result the player has seen: this win must not be lost
  int reached = 0;  // the highest level whose goal the player has reached
  int tries = 0;    // since the last win
  bool isNew = true;
};

}  // namespace QIV::Debug
