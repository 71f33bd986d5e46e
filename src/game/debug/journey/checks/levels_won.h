// Which main levels a robot has won.
#pragma once

namespace QIV::Debug {

/// Kept per account (Robot::OfAccount). A kill between last shot and result may or may not undo a win.
struct LevelsWon {
  int shown = 0;    // the highest whose result the player has seen
  int reached = 0;  // the highest whose goal the player has reached
  int tries = 0;    // at the level after `shown`
  bool isNew = true;
};

}  // namespace QIV::Debug
