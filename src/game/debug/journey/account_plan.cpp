#include "game/debug/journey/account_plan.h"

#include "game/debug/journey/rule.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Debug {

void AccountPlan::SwitchTo(const Robot& robot, std::string person) {
  wantedPerson = std::move(person);
  wantedSince = robot.PlayTime();
}

namespace {
constexpr double maxSecondsUntilSwitch = 300;  // enough for offline times and lost answers

struct LastAccount {
  std::string id;
};

/// Returns whether the robot plays another account than in the last frame. If so, also notes the progress.
bool NoticeAccountSwitch(Robot& robot) {
  std::string& lastId = robot.DeviceMemory<LastAccount>().id;
  if (lastId == robot.AccountId()) return false;
  lastId = robot.AccountId();
  robot.NoteProgress();
  robot.RequestMishap();  // a mishap soon after the switch, such as a kill, could reveal a fault
  return true;
}

/// Remembers which person in the social network belongs to the account, so that the robot can return to it.
void RememberPersonOfAccount(Robot& robot, AccountPlan& plan) {
  std::string& person = robot.AccountMemory<ConnectedPerson>().id;
  const std::string& connectedNow = Backend::UserService::Instance().PlayFabFacebookId;
  if (!connectedNow.empty()) person = connectedNow;  // stays known after a logout
  if (plan.IsAtHome(robot) && !person.empty()) plan.homePerson = person;
}

/// Whether the robot now plays the account that it wanted to switch to.
bool HasReachedWantedAccount(Robot& robot, const AccountPlan& plan, bool hasJustSwitched) {
  const bool wantsAnyOtherAccount = plan.wantedPerson == AccountPlan::anyoneElse;
  if (wantsAnyOtherAccount) return hasJustSwitched;
  return plan.wantedPerson == robot.AccountMemory<ConnectedPerson>().id;
}

/// Runs in every frame. Remembers whose account the robot plays. If the robot wants to switch to another
/// account, ends this plan when it has done so, or has waited too long.
void UpdateAccountPlan(Robot& robot) {
  if (robot.AccountId().empty()) return;
  auto& plan = robot.DeviceMemory<AccountPlan>();
  if (plan.homeAccount.empty()) plan.homeAccount = robot.AccountId();  // the first account is the robot's own
  RememberPersonOfAccount(robot, plan);
  const bool hasJustSwitched = NoticeAccountSwitch(robot);

  const bool wantsToSwitch = !plan.wantedPerson.empty();
  if (!wantsToSwitch) return;
  const bool hasWaitedTooLong = robot.PlayTime() > plan.wantedSince + maxSecondsUntilSwitch;
  if (HasReachedWantedAccount(robot, plan, hasJustSwitched) || hasWaitedTooLong) plan.wantedPerson.clear();
}

const Check accountsCheck("accounts", UpdateAccountPlan);
}  // namespace

}  // namespace QIV::Debug
