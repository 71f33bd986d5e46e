// A robot plays the whole game, from the first start until it reaches a goal.
#pragma once
#include <functional>
#include <map>
#include <string>

#include "game/debug/journey/robot.h"

namespace QIV::Debug {

struct JourneyOptions {
  std::int32_t seed = 1;
  std::string goal = "level:3";  // see Goal
  std::string figures = {};      // writes earnings and spending into this file; needs the goal "end"
  std::string player = "robot";  // how well the robot plays: a name for Handicap::Of
  /// Names of mishaps, separated by commas, or "all". With mishaps, a second device sometimes plays, too.
  /// Both use the same backend.
  std::string mishaps = {};
  bool strayTaps = false;           // the robot also taps anywhere and presses the back key
  bool killAtEachStep = false;      // kills the game at each step of the tutorials
  std::string backend = {};         // the address of ./dev backend; empty: the embedded one
  std::string shots = {};           // a folder for a picture of each screen
  int width = 1080, height = 1920;  // of the pictures in `shots`
  int notch = 0;                    // rows of pixels at the top, outside the safe area
  bool watch = false;               // in a window, at normal speed
  bool log = false;                 // the game's log and the robot's notes go to stderr
  bool tutorials = true;
  /// For tests: called before each frame.
  std::function<void(Robot&)> beforeFrame = {};
};

struct JourneyReport {
  int levels = 0, starts = 0, kills = 0;
  double days = 0;  // by the game's clock
  /// All that a robot can meet, such as "screen ShopUI" or "step PetFeedingTap", and whether it did.
  std::map<std::string, bool> met;
  std::string fault;  // with details for debugging; empty when the goal was reached
};

/// The same options lead to the same journey. Throws if options.goal is unknown, or if there is no content.
JourneyReport RunJourney(const JourneyOptions& options);

}  // namespace QIV::Debug
