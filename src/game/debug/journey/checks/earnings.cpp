#include "game/debug/journey/checks/earnings.h"

#include "game/debug/journey/rule.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/player/user_service.h"

namespace QIV::Debug {

Earnings::Amounts Earnings::Expected(int levelsWon) const {
  Amounts sum = first.value_or(Amounts());
  sum += other;
  for (const auto& [level, pay] : levels)
    if (level <= levelsWon) sum += pay;
  return sum;
}

namespace {
struct LastCurrentLevel {
  int start = 0, level = 0;
};

/// As the result screen is told.
Earnings::Amounts PayOfLastWin() {
  const Gameplay::PostGameReward& paid = LevelPlay::CurrentPostGameReward();
  Earnings::Amounts pay{.coins = std::max(paid.bonusCoins, 0)};
  for (const Reward& reward : paid.rewards.value_or(std::vector<Reward>())) {
    if (reward.itemType == ItemType::Coins) pay.coins += reward.amount;
    if (reward.itemType == ItemType::Diamonds) pay.gems += reward.amount;
  }
  return pay;
}

const Check earningsCheck("earnings", [](Robot& robot) {
  if (!Sight::GameIsLoaded()) return;
  const Backend::UserService& user = Backend::UserService::Instance();
  auto& earnings = robot.Memory<Earnings>();
  if (!earnings.first && user.isCompletelyLoaded) earnings.first = {user.Coins.Value(), user.Gems.Value()};
  const auto before = std::exchange(robot.Memory<LastCurrentLevel>(), {robot.Starts(), user.CurrentLevel});
  if (before.start != robot.Starts() || user.CurrentLevel != before.level + 1 || !Sight::Level()) return;
  const Earnings::Amounts pay = earnings.levels[user.CurrentLevel] = PayOfLastWin();
  robot.Note("is paid " + std::to_string(pay.coins) + " coins for level " +
             std::to_string(user.CurrentLevel));
});
}  // namespace

}  // namespace QIV::Debug
