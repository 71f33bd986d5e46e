#include "game/debug/journey/checks/earnings.h"

#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Debug {

Earnings::Amounts Earnings::ExpectedBalances(int levelsWon) const {
  Amounts sum = startingAmounts.value_or(Amounts());
  sum += certainChanges;
  if (isLinkRewardPaid) sum += linkReward;
  for (const auto& [level, pay] : payByLevel)
    if (level <= levelsWon) sum += pay;
  return sum;
}

bool Earnings::ResolveUncertainChanges(const Amounts& owned, int levelsWon) {
  const bool mayGetLinkReward = !isLinkRewardPaid && linkReward != Amounts();
  const unsigned combinations = 1u << uncertainChanges.size();
  // Try each combination of the uncertain changes, with and without the link reward. Each change has a bit.
  for (unsigned combination = 0; combination < combinations; ++combination) {
    Amounts uncertain;
    for (std::size_t i = 0; i < uncertainChanges.size(); ++i)
      if (combination >> i & 1) uncertain += uncertainChanges[i];  // assume that this change happened
    Amounts expected = ExpectedBalances(levelsWon);
    expected += uncertain;
    if (expected != owned && mayGetLinkReward) {  // perhaps this reward makes the difference
      expected += linkReward;
      isLinkRewardPaid = expected == owned;
    }
    if (expected != owned) continue;
    certainChanges += uncertain;
    uncertainChanges.clear();
    return true;
  }
  return false;
}

namespace {
/// What every new account begins with.
struct NewAccountBalances {
  std::optional<Earnings::Amounts> amounts;
};

struct LastSeenLevel {
  int startNumber = 0, level = 0;
};

/// Adds up the coins and gems, and ignores other rewards.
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
void StartCounting(Robot& robot, Earnings& earnings) {
  earnings.linkReward = AmountsOf(Rewards()->FacebookLinkReward());  // perhaps already in the balances
  const Backend::UserService& user = Backend::UserService::Instance();
  const Earnings::Amounts owned{user.Coins.Value(), user.Gems.Value()};
  if (earnings.mustRecount) {  // the account isn't new: the disk was full, so the robot has forgotten it
    earnings.startingAmounts = owned;
    return;
  }
  auto& usualAmounts = robot.Memory<NewAccountBalances>().amounts;
  if (!usualAmounts) usualAmounts = owned;  // later accounts are compared with the first one
  earnings.startingAmounts = usualAmounts;
  if (!earnings.ResolveUncertainChanges(owned, /*levelsWon=*/0))
    robot.Fail("a new account has " + std::to_string(owned.coins) + " coins and " +
               std::to_string(owned.gems) + " gems, unlike other new accounts");
  // ResolveUncertainChanges has found out whether the balances contain the link reward. If they don't, the
  // player can't get it before connecting with friends. UpdateEarnings then sets it again.
  if (!earnings.isLinkRewardPaid) earnings.linkReward = {};
}

/// Adds the pay for a level to the Earnings as soon as the player has won it.
void CountLevelPay(Robot& robot, Earnings& earnings) {
  const int level = Backend::UserService::Instance().CurrentLevel;
  const LastSeenLevel now{robot.StartNumber(), level};
  const LastSeenLevel before = std::exchange(robot.AccountMemory<LastSeenLevel>(), now);
  // Outside a level, the level number only grows when the game loads progress.
  const bool hasJustWon =
      before.startNumber == now.startNumber && level == before.level + 1 && Sight::Level() != nullptr;
  if (!hasJustWon) return;
  const Earnings::Amounts pay = PayOfLastWin();
  earnings.payByLevel[level] = pay;
  robot.Note("is paid " + std::to_string(pay.coins) + " coins for level " + std::to_string(level));
}

/// Runs in every frame. Begins to count the earnings of each new account, and adds the pay for won levels.
void UpdateEarnings(Robot& robot) {
  if (!Sight::GameIsLoaded()) return;
  const Backend::UserService& user = Backend::UserService::Instance();
  auto& earnings = robot.AccountMemory<Earnings>();
  // Connecting with friends is rewarded once for each account. ResolveUncertainChanges finds out whether that
  // was paid.
  const bool isConnectedWithFriends = !user.FacebookToken.tokenString.empty();
  if (Rewards() && isConnectedWithFriends) earnings.linkReward = AmountsOf(Rewards()->FacebookLinkReward());
  if (!earnings.startingAmounts && Rewards() && user.isCompletelyLoaded && !robot.AccountId().empty())
    StartCounting(robot, earnings);
  CountLevelPay(robot, earnings);
}

const Check earningsCheck("earnings", UpdateEarnings);
}  // namespace

Earnings::Amounts Earnings::ContentsOf(std::string_view itemId) {
  const auto* rewards = CatalogService::Instance().GetItemRewards(itemId);
  return rewards ? AmountsOf(*rewards) : Amounts();
}

}  // namespace QIV::Debug
