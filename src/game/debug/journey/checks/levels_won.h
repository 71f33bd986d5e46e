// Which main levels a robot has won.
#pragma once

namespace QIV::Debug {

/// Stored for each account (see Robot::OfAccount). If the game is killed before it shows the result of a won
/// level, the win may be lost.
struct LevelsWon {
  int shown = 0;    // the highest level whose result the player has seen
  int reached = 0;  // the highest level whose goal the player has reached
  int tries = 0;    // at the level after `shown`
  bool isNew = true;
};

}  // namespace QIV::Debug
