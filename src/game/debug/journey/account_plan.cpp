#include "game/debug/journey/account_plan.h"

#include "game/debug/journey/rule.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Debug {

void AccountPlan::Want(const Robot& robot, std::string person) {
  wanted = std::move(person);
  wantedSince = robot.Time();
}

namespace {
constexpr double patience = 300;  // seconds, enough for offline times and lost answers

struct AccountInView {
  std::string id;  // of the last account seen
};

void FollowAccounts(Robot& robot) {
  if (robot.AccountId().empty()) return;
  auto& plan = robot.Memory<AccountPlan>();
  if (plan.home.empty()) plan.home = robot.AccountId();
  auto& person = robot.OfAccount<ConnectedPerson>().id;
  if (const auto& now = Backend::UserService::Instance().PlayFabFacebookId; !now.empty()) person = now;
  if (plan.IsHome(robot) && !person.empty()) plan.homePerson = person;

  std::string& last = robot.Memory<AccountInView>().id;
  const bool isAnother = std::exchange(last, robot.AccountId()) != robot.AccountId();
  if (isAnother) {
    robot.NoteProgress();
    robot.NoteDelicateMoment();
  }
  const bool isThere = plan.wanted == AccountPlan::anyoneElse ? isAnother : plan.wanted == person;
  if (isThere || robot.Time() > plan.wantedSince + patience) plan.wanted.clear();
}

const Check accountsCheck("accounts", FollowAccounts);
}  // namespace

}  // namespace QIV::Debug
