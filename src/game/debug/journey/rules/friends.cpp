// Connecting with friends: now and then, and seldom out again.
// In a conflict of accounts the robot keeps what it has played for.
#include "game/debug/journey/rule.h"
#include "game/metagame/dialogs/facebook_conflict_ui.h"
#include "game/player/user_service.h"

namespace QIV::Debug {

static const Rule connectRule(Rule::Rank::Popup, "Connect", [](Robot& robot) {
  constexpr float chanceOfConnecting = 0.3f, chanceOfLoggingOut = 0.05f;
  const std::string view = Sight::NameOfView();
  if (view != "StartScreenUI" && view != "SettingsUI") return false;
  const bool connected = !Backend::UserService::Instance().FacebookToken.tokenString.empty();
  return robot.Chance(connected ? chanceOfLoggingOut : chanceOfConnecting) &&
         robot.Tap(view == "SettingsUI" ? "SettingsUI/Connect" : "StartScreen/Connect");
});

static const ScreenRule<FacebookConflictUI> conflictRule([](Robot& robot, auto&) { robot.Tap("Continue"); });

}  // namespace QIV::Debug
