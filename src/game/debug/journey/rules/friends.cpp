// Connecting with friends: now and then from the start screen, and never out again, which would begin a new
// account. In a conflict of accounts the robot keeps what it has played for.
#include "game/debug/journey/rule.h"
#include "game/metagame/dialogs/facebook_conflict_ui.h"
#include "game/player/user_service.h"

namespace QIV::Debug {

static const Rule connectRule(Rule::Rank::Popup, "Connect", [](Robot& robot) {
  constexpr float chanceOfConnecting = 0.3f;
  const std::string view = Sight::NameOfView();
  return (view == "StartScreenUI" || view == "SettingsUI") &&
         Backend::UserService::Instance().FacebookToken.tokenString.empty() &&
         robot.Chance(chanceOfConnecting) &&
         robot.Tap(view == "SettingsUI" ? "SettingsUI/Connect" : "StartScreen/Connect");
});

static const ScreenRule<FacebookConflictUI> conflictRule([](Robot& robot, auto&) { robot.Tap("Continue"); });

}  // namespace QIV::Debug
