// Connecting with friends: the robot sometimes logs in, and rarely logs out. If it must choose between two
// accounts, it keeps the current one, unless its AccountPlan wants another.
#include "engine/system/device.h"
#include "game/debug/journey/account_plan.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/dialogs/facebook_conflict_ui.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/player/user_service/user_service.h"
#include "platform/prompt.h"

namespace QIV::Debug {

namespace {
bool WantsAnotherAccount(Robot& robot) {
  return !robot.Memory<AccountPlan>().wanted.empty() &&
         Engine::Device::Network() != Engine::Reachability::None;
}

const Rule connectRule(Rule::Rank::Popup, "Connect", [](Robot& robot) {
  constexpr float chanceOfConnecting = 0.3f, chanceOfLoggingOut = 0.05f;
  const std::string view = Sight::NameOfView();
  if (view != "StartScreenUI" && view != "SettingsUI") return false;
  const bool connected = !Backend::UserService::Instance().FacebookToken.tokenString.empty();
  return (WantsAnotherAccount(robot) || robot.Chance(connected ? chanceOfLoggingOut : chanceOfConnecting)) &&
         robot.Tap(view == "SettingsUI" ? "SettingsUI/Connect" : "StartScreen/Connect");
});

// The robot tries errands in alphabetical order. "MetagameUI" always finds something to tap, so this name
// must come before it.
const Rule changeAccountErrand(Rule::Rank::Errand, "Another account", [](Robot& robot) {
  return WantsAnotherAccount(robot) && dynamic_cast<Metagame::UI::MetagameUI*>(Sight::OpenTopScreen()) &&
         robot.Tap("MetagameUI/Settings");
});

/// Returns the index of the wanted person in the login window's list, or nothing.
std::optional<std::size_t> FindPerson(Robot& robot, const std::vector<Platform::Prompt::Item>& people) {
  const std::string& wanted = robot.Memory<AccountPlan>().wanted;
  const std::string& own = robot.OfAccount<ConnectedPerson>().id;
  std::vector<std::size_t> fits;
  for (std::size_t i = 0; i < people.size(); ++i)
    if (wanted == AccountPlan::anyoneElse ? people[i].id != own : people[i].id == wanted) fits.push_back(i);
  if (fits.empty()) return {};
  return fits[static_cast<std::size_t>(robot.Random().Int(0, static_cast<int>(fits.size())))];
}

struct LoginWindow {
  Platform::Prompts::Id answered = 0;
};

// The robot tries rules in alphabetical order. This name must come before "prompt", the rule for all windows.
const Rule loginRule(Rule::Rank::Prompt, "Login", [](Robot& robot) {
  const Platform::Prompts::Shown* shown = Platform::Prompts::Current();
  if (!shown || shown->prompt.kind != Platform::Prompt::Kind::Login || !WantsAnotherAccount(robot))
    return false;
  if (std::exchange(robot.Memory<LoginWindow>().answered, shown->id) == shown->id)
    return robot.Tap("Prompts/accept");
  const auto person = FindPerson(robot, shown->prompt.items);
  if (!person) {
    robot.Memory<AccountPlan>().wanted.clear();
    robot.PressBackKey();
  } else if (!shown->prompt.items[*person].picked) {
    robot.Tap("Prompts/Item" + std::to_string(*person));
  }
  return true;
});

const ScreenRule<FacebookConflictUI> conflictRule([](Robot& robot, auto&) {
  robot.Tap(WantsAnotherAccount(robot) ? "FacebookConflictUI/Restore" : "FacebookConflictUI/Continue");
});
}  // namespace

}  // namespace QIV::Debug
