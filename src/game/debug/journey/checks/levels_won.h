// Which main levels a robot has won.
#pragma once

namespace QIV::Debug {

/// Stored for each account (see Robot::AccountMemory).
struct LevelsWon {
  int lastWin = 0;            // the highest level that was won, even if the player hasn't seen the win yet
  int lastWinCelebrated = 0;  // the highest level whose celebration the player has seen
  int lastWinShown = 0;       // the highest level whose result the player has seen
  int tries = 0;              // since the last win
  bool isFirstLook = true;
};

}  // namespace QIV::Debug
