#include "game/debug/journey/checks/earnings.h"

#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Debug {

void Earnings::Add(const Amounts& change, bool isCertain) {
  if (isCertain)
    certainChanges += change;
  else if (change != Amounts())
    uncertainChanges.push_back(change);
}

Earnings::Amounts Earnings::ExpectedBalances(int levelsWon) const {
  Amounts sum = startingAmounts.value_or(Amounts());
  sum += certainChanges;
  for (const auto& [level, pay] : payByLevel)
    if (level <= levelsWon) sum += pay;
  return sum;
}

/// A combination has a bit for each change: 1 if the change happened. Returns the sum of these changes.
static Earnings::Amounts SumOfCombination(const std::vector<Earnings::Amounts>& changes,
                                          unsigned combination) {
  Earnings::Amounts sum;
  for (std::size_t i = 0; i < changes.size(); ++i) {
    const bool hasHappened = combination >> i & 1;
    if (hasHappened) sum += changes[i];
  }
  return sum;
}

bool Earnings::ResolveUncertainChanges(const Amounts& balances, int levelsWon, const Amounts& linkReward) {
  std::vector<Amounts> changes{linkReward};
  changes.insert(changes.end(), uncertainChanges.begin(), uncertainChanges.end());
  // Try each combination of the changes, until one explains the balances.
  const unsigned combinations = 1u << changes.size();
  for (unsigned combination = 0; combination < combinations; ++combination) {
    const Amounts happened = SumOfCombination(changes, combination);
    Amounts expected = ExpectedBalances(levelsWon);
    expected += happened;
    if (expected != balances) continue;
    certainChanges += happened;
    uncertainChanges.clear();
    const bool containsLinkReward = combination & 1;  // it is the first of the changes
    if (containsLinkReward) {
      isLinkRewardPaid = true;
      unpaidLinkReward = {};
    }
    return true;
  }
  return false;
}

namespace {
/// What every new account begins with.
struct NewAccountBalances {
  std::optional<Earnings::Amounts> amounts;
};

/// The number of won levels in the previous frame.
struct LastSeenWins {
  int startNumber = 0;  // the value of Robot::StartNumber()
  int levelsWon = 0;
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
  Earnings::Amounts pay = AmountsOf(paid.rewards.value_or(std::vector<Reward>()));
  pay.coins += std::max(paid.bonusCoins, 0);
  return pay;
}

/// Returns null while the game hasn't loaded them.
const RewardData* Rewards() { return ServiceLocator::GetBackendService()->GetRewardData(); }

/// Every new account must begin with the coins and gems of the first account that the robot has seen.
Earnings::Amounts UsualStartingAmounts(Robot& robot, const Earnings::Amounts& balances) {
  auto& usualAmounts = robot.DeviceMemory<NewAccountBalances>().amounts;
  const bool isFirstAccount = !usualAmounts;
  if (isFirstAccount) usualAmounts = balances;
  return *usualAmounts;
}

/// Fails the journey if a new account has other coins and gems than its `startingAmounts`. It may also have
/// the reward for connecting with friends.
void CheckNewAccount(Robot& robot, Earnings& earnings, const Earnings::Amounts& balances) {
  const Earnings::Amounts linkReward = AmountsOf(Rewards()->FacebookLinkReward());
  const bool areBalancesRight = earnings.ResolveUncertainChanges(balances, /*levelsWon=*/0, linkReward);
  if (!areBalancesRight)
    robot.Fail("a new account has " + std::to_string(balances.coins) + " coins and " +
               std::to_string(balances.gems) + " gems, unlike other new accounts");
}

/// Starts to count what the player of this account earns and spends.
void StartCounting(Robot& robot, Earnings& earnings) {
  const Backend::UserService& user = Backend::UserService::Instance();
  const Earnings::Amounts balances{user.Coins.Value(), user.Gems.Value()};
  // After the disk was full, the robot has forgotten its old accounts, and counts again from what they own.
  const bool isForgottenAccount = earnings.mustRecount;
  if (isForgottenAccount) {
    earnings.startingAmounts = balances;
  } else {
    earnings.startingAmounts = UsualStartingAmounts(robot, balances);
    CheckNewAccount(robot, earnings, balances);
  }
}

/// The player gets a reward for connecting with friends. The robot doesn't see when it is paid, so
/// ResolveUncertainChanges finds that out from the player's balances.
void ExpectRewardForConnecting(Earnings& earnings) {
  const bool isConnectedWithFriends = !Backend::UserService::Instance().FacebookToken.tokenString.empty();
  if (isConnectedWithFriends && !earnings.isLinkRewardPaid)
    earnings.unpaidLinkReward = AmountsOf(Rewards()->FacebookLinkReward());
}

/// Adds the pay for a level to the Earnings as soon as the player has won it.
void RecordLevelPay(Robot& robot, Earnings& earnings) {
  const int levelsWon = Backend::UserService::Instance().CurrentLevel;
  const LastSeenWins before = robot.AccountMemory<LastSeenWins>();
  robot.AccountMemory<LastSeenWins>() = {robot.StartNumber(), levelsWon};
  const bool isSameRun = before.startNumber == robot.StartNumber();
  // Outside a level, the number only grows when the game loads progress.
  const bool hasJustWon = isSameRun && levelsWon == before.levelsWon + 1 && Sight::Level() != nullptr;
  if (!hasJustWon) return;
  const int level = levelsWon;  // levels are won in order, and the first one is 1
  const Earnings::Amounts pay = PayOfLastWin();
  earnings.payByLevel[level] = pay;
  robot.Note("is paid " + std::to_string(pay.coins) + " coins for level " + std::to_string(level));
}

/// Runs in every frame. Begins to count the earnings of each new account. Then adds the pay for won levels,
/// and expects a reward when the player connects with friends.
void UpdateEarnings(Robot& robot) {
  if (!Sight::GameIsLoaded()) return;
  auto& earnings = robot.AccountMemory<Earnings>();
  const bool isAccountLoaded =
      Backend::UserService::Instance().isCompletelyLoaded && !robot.AccountId().empty();
  const bool areRewardsLoaded = Rewards() != nullptr;
  if (areRewardsLoaded && isAccountLoaded && !earnings.startingAmounts) StartCounting(robot, earnings);
  if (areRewardsLoaded) ExpectRewardForConnecting(earnings);
  RecordLevelPay(robot, earnings);
}

const Check earningsCheck("earnings", UpdateEarnings);
}  // namespace

Earnings::Amounts Earnings::ContentsOf(std::string_view itemId) {
  const auto* rewards = CatalogService::Instance().GetItemRewards(itemId);
  return rewards ? AmountsOf(*rewards) : Amounts();
}

}  // namespace QIV::Debug
