#include "game/debug/journey/checks/earnings.h"

#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Debug {

Earnings::Amounts Earnings::Expected(int levelsWon) const {
  Amounts sum = first.value_or(Amounts());
  sum += other;
  if (linkRewardPaid) sum += linkReward;
  for (const auto& [level, pay] : levels)
    if (level <= levelsWon) sum += pay;
  return sum;
}

bool Earnings::Explain(const Amounts& owned, int levelsWon) {
  const bool linkRewardIsOpen = !linkRewardPaid && linkReward != Amounts();
  for (unsigned counted = 0; counted < 1u << unsure.size(); ++counted) {
    Amounts extra;
    for (std::size_t i = 0; i < unsure.size(); ++i)
      if (counted >> i & 1) extra += unsure[i];
    Amounts expected = Expected(levelsWon) += extra;
    if (expected != owned) {
      if (!linkRewardIsOpen || (expected += linkReward) != owned) continue;
      linkRewardPaid = true;
    }
    other += extra;
    unsure.clear();
    return true;
  }
  return false;
}

namespace {
/// What every new account begins with.
struct FirstPurse {
  std::optional<Earnings::Amounts> amounts;
};

struct LastCurrentLevel {
  int start = 0, level = 0;
};

Earnings::Amounts AmountsOf(const std::vector<Reward>& rewards) {
  Earnings::Amounts sum;
  for (const Reward& reward : rewards) {
    if (reward.itemType == ItemType::Coins) sum.coins += reward.amount;
    if (reward.itemType == ItemType::Diamonds) sum.gems += reward.amount;
  }
  return sum;
}

/// The coins and gems that the result screen shows.
Earnings::Amounts PayOfLastWin() {
  const Gameplay::PostGameReward& paid = LevelPlay::CurrentPostGameReward();
  return AmountsOf(paid.rewards.value_or(std::vector<Reward>())) += {.coins = std::max(paid.bonusCoins, 0)};
}

const RewardData* Rewards() { return ServiceLocator::GetBackendService()->GetRewardData(); }

/// Starts to count an account's earnings. A new account must have the usual coins and gems. It may also have
/// the reward for connecting with friends.
void OpenPurse(Robot& robot, Earnings& earnings) {
  earnings.linkReward = AmountsOf(Rewards()->FacebookLinkReward());
  const Backend::UserService& user = Backend::UserService::Instance();
  const Earnings::Amounts owned{user.Coins.Value(), user.Gems.Value()};
  earnings.first = owned;
  if (earnings.areUnknown) return;
  auto& usual = robot.Memory<FirstPurse>().amounts;
  if (!usual) usual = owned;
  earnings.first = usual;
  if (!earnings.Explain(owned, /*levelsWon=*/0))
    robot.Fail("a new account has " + std::to_string(owned.coins) + " coins and " +
               std::to_string(owned.gems) + " gems, unlike other new accounts");
  if (!earnings.linkRewardPaid) earnings.linkReward = {};  // set again when the player connects with friends
}

const Check earningsCheck("earnings", [](Robot& robot) {
  if (!Sight::GameIsLoaded()) return;
  const Backend::UserService& user = Backend::UserService::Instance();
  auto& earnings = robot.OfAccount<Earnings>();
  if (Rewards() && !user.FacebookToken.tokenString.empty())
    earnings.linkReward = AmountsOf(Rewards()->FacebookLinkReward());
  if (!earnings.first && Rewards() && user.isCompletelyLoaded && !robot.AccountId().empty())
    OpenPurse(robot, earnings);
  const auto before = std::exchange(robot.OfAccount<LastCurrentLevel>(), {robot.Starts(), user.CurrentLevel});
  if (before.start != robot.Starts() || user.CurrentLevel != before.level + 1 || !Sight::Level()) return;
  const Earnings::Amounts pay = earnings.levels[user.CurrentLevel] = PayOfLastWin();
  robot.Note("is paid " + std::to_string(pay.coins) + " coins for level " +
             std::to_string(user.CurrentLevel));
});
}  // namespace

Earnings::Amounts Earnings::ContentsOf(std::string_view itemId) {
  const auto* rewards = CatalogService::Instance().GetItemRewards(itemId);
  return rewards ? AmountsOf(*rewards) : Amounts();
}

}  // namespace QIV::Debug
