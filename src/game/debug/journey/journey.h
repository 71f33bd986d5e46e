// The whole game, played by a robot from the first start to a goal, over as many starts as its luck brings.
#pragma once
#include <functional>
#include <map>
#include <string>

#include "game/debug/journey/robot.h"

namespace QIV::Debug {

struct JourneyOptions {
  std::int32_t seed = 1;
  std::string goal = "level:3";  // see Goal
  std::string figures = {};      // a file for what the goal "end" has earned and spent
  std::string player = "robot";  // see Handicap::Of
  /// As in MishapDeck. With any, a second device takes turns on the same services, too.
  std::string mishaps = {};
  bool strayTaps = false;           // it also taps anywhere and presses the back key
  bool killAtEachStep = false;      // of the tutorials, once
  std::string backend = {};         // the address of ./dev backend; empty: the embedded one
  std::string shots = {};           // a folder for a picture of each screen
  int width = 1080, height = 1920;  // of those pictures
  int notch = 0;                    // so many of their rows at the top are outside the safe area
  bool watch = false;               // in a window, at the speed of life
  bool log = false;                 // the game's log and the robot's notes go to stderr
  bool tutorials = true;
  /// For tests: before each frame.
  std::function<void(Robot&)> beforeFrame = {};
};

struct JourneyReport {
  int levels = 0, starts = 0, kills = 0;
  double days = 0;  // of the game's clock
  /// "screen ShopUI", "step PetFeedingTap", "function purchasePet": all there are, and whether it met them.
  std::map<std::string, bool> met;
  std::string fault;  // with all that helps to find it; empty when the goal was reached
};

/// The same options give the same journey. Throws when there is no such goal, or no content.
JourneyReport MakeJourney(const JourneyOptions& options);

}  // namespace QIV::Debug
