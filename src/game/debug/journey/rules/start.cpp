// The start of the game: the robot accepts the terms of service, retries if loading fails, and taps Play.
#include "engine/scene/frame.h"
#include "game/debug/journey/rule.h"

namespace QIV::Debug {

static const Rule loadingRule(Rule::Rank::Popup, "loading", [](Robot& robot) {
  constexpr float chanceOfRetry = 0.03f;  // in each frame: about one tap a second at 30 frames a second
  return !Sight::GameIsLoaded() &&
         (robot.Tap("Terms/Accept") || (robot.Chance(chanceOfRetry) && robot.Tap("Loading/Retry")));
});

static const Rule startScreenRule(Rule::Rank::Errand, "start screen", [](Robot& robot) {
  return Sight::NameOfView() == "StartScreenUI" && robot.Tap("Play");
});

/// Taps Play even when Robot::Act skips errands. Only after this tap does the game grant open store orders.
static const Rule lateStartRule(Rule::Rank::Popup, "start screen, at last", [](Robot& robot) {
  constexpr double patience = 20;  // seconds
  return Engine::Frame::Time() > patience && Sight::NameOfView() == "StartScreenUI" && robot.Tap("Play");
});

}  // namespace QIV::Debug
