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
  return !robot.DeviceMemory<AccountPlan>().wantedPerson.empty() &&
         Engine::Device::Network() != Engine::Reachability::None;
}

/// On the start screen and in the settings, the robot sometimes logs in to the social network, or logs out.
/// It always taps the button if it wants to switch to another account.
const Rule connectRule(Rule::Rank::Popup, "Connect", [](Robot& robot) {
  constexpr float chanceOfConnecting = 0.3f, chanceOfLoggingOut = 0.05f;
  const std::string view = Sight::NameOfView();
  if (view != "StartScreenUI" && view != "SettingsUI") return false;
  const bool isConnected = !Backend::UserService::Instance().FacebookToken.tokenString.empty();
  const bool wantsToTap =
      WantsAnotherAccount(robot) || robot.Chance(isConnected ? chanceOfLoggingOut : chanceOfConnecting);
  return wantsToTap && robot.Tap(view == "SettingsUI" ? "SettingsUI/Connect" : "StartScreen/Connect");
});

// To switch to another account, the robot first opens the settings.
// Rules of the same rank are tried in alphabetical order. This one must come before "MetagameUI", which
// always finds something to tap.
const Rule changeAccountErrand(Rule::Rank::Errand, "Another account", [](Robot& robot) {
  return WantsAnotherAccount(robot) && dynamic_cast<Metagame::UI::MetagameUI*>(Sight::TopScreen()) &&
         robot.Tap("MetagameUI/Settings");
});

/// Returns the index of the wanted person in the login window's list, or nothing. If the robot wants to be
/// anyone else, chooses one at random.
std::optional<std::size_t> ChoosePerson(Robot& robot, const std::vector<Platform::Prompt::Item>& people) {
  const std::string& wanted = robot.DeviceMemory<AccountPlan>().wantedPerson;
  const std::string& currentPerson = robot.AccountMemory<ConnectedPerson>().id;
  std::vector<std::size_t> candidates;
  for (std::size_t i = 0; i < people.size(); ++i)
    if (wanted == AccountPlan::anyoneElse ? people[i].id != currentPerson : people[i].id == wanted)
      candidates.push_back(i);
  if (candidates.empty()) return {};
  return PickRandom(robot.Random(), candidates);
}

/// Picks the person whose account the robot wants. If there is no such person, the robot keeps its account.
void PickWantedPerson(Robot& robot, const std::vector<Platform::Prompt::Item>& people) {
  const std::optional<std::size_t> index = ChoosePerson(robot, people);
  if (!index) {
    robot.DeviceMemory<AccountPlan>().wantedPerson.clear();
    robot.PressBackKey();
  } else if (!people[*index].picked) {
    robot.Tap("Prompts/Item" + std::to_string(*index));
  }
}

struct LastLoginWindow {
  Platform::Prompts::Id id = 0;
};

// In the login window, picks the person whose account the robot wants, and then confirms.
// Rules of the same rank are tried in alphabetical order. This one must come before "prompt", the rule for
// all windows.
const Rule loginRule(Rule::Rank::Prompt, "Login", [](Robot& robot) {
  const Platform::Prompts::Shown* window = Platform::Prompts::Current();
  const bool isLogin = window && window->prompt.kind == Platform::Prompt::Kind::Login;
  if (!isLogin || !WantsAnotherAccount(robot)) return false;
  auto& lastWindow = robot.DeviceMemory<LastLoginWindow>();
  const bool hasPickedPerson = lastWindow.id == window->id;
  if (hasPickedPerson) return robot.Tap("Prompts/accept");
  lastWindow.id = window->id;
  PickWantedPerson(robot, window->prompt.items);
  return true;
});

const ScreenRule<FacebookConflictUI> conflictRule([](Robot& robot, auto&) {
  robot.Tap(WantsAnotherAccount(robot) ? "FacebookConflictUI/Restore" : "FacebookConflictUI/Continue");
});
}  // namespace

}  // namespace QIV::Debug
