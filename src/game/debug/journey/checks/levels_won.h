// Which main levels a robot has won.
#pragma once

namespace QIV::Debug {

/// Known of an account (Robot::OfAccount). A kill between the last shot and the result may take a win away,
/// or leave it.
struct LevelsWon {
  int shown = 0;    // the highest whose result the player has seen
  int reached = 0;  // the highest whose goal the player has reached
  int tries = 0;    // at the level after `shown`
  bool isNew = true;
};

}  // namespace QIV::Debug
