// Checks that what was built stays built, and is paid for once.
#include "engine/system/simulation.h"
#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/player/islands/island_upgrade_service.h"

namespace QIV::Debug {

namespace {

struct IslandsSeen {
  int start = 0;
  int built = 0, worth = 0;  // number of upgrades and unlocked islands; sum of their prices
};

/// How much the player has built. If the game is killed, upgrades from its last frame don't count, as the
/// game may not have saved them.
struct SurelyBuilt {
  bool isNew = true;
  int count = 0;
};

IslandsSeen CountIslands(int start) {
  auto& upgrades = IslandUpgradeService::Instance();
  IslandsSeen seen{.start = start};
  for (const auto& island : ServiceLocator::GetBackendService()->GetIslandData()) {
    const auto* progress = upgrades.GetIslandUpgradeUserData(island->Index());
    if (!progress) break;
    for (const bool isMajor : {true, false})
      for (const std::string& id : progress->Built(isMajor))
        ++seen.built, seen.worth += upgrades.GetIslandUpgradeCost(island->Id(), id);
    if (upgrades.IsIslandUnlocked(island->Index() + 1))
      ++seen.built, seen.worth += island->IslandUpgrade().NextIslandUnlock.Coins;
  }
  return seen;
}

void LookAtIslands(Robot& robot) {
  const Metagame::MetagameService* metagame = ServiceLocator::GetMetagameService();
  if (!metagame || !metagame->Activated()) {
    robot.OfAccount<IslandsSeen>() = {};
    return;
  }
  const IslandsSeen now = CountIslands(robot.Starts());
  const IslandsSeen before = std::exchange(robot.OfAccount<IslandsSeen>(), now);
  auto& [isNew, surelyBuilt] = robot.OfAccount<SurelyBuilt>();
  if (!robot.AccountId().empty() && std::exchange(isNew, false) && now.built > 0 &&
      !robot.OfAccount<Earnings>().afterFullDisk)
    robot.Fail("a new account already has " + std::to_string(now.built) + " upgrades and islands");
  // If the game is killed while it changes the account, or if the disk was full, the game may have loaded
  // older progress from the backend.
  if (now.built < surelyBuilt && !Engine::Simulation::Killed() && !robot.OfAccount<Earnings>().afterFullDisk)
    robot.Fail("the player had " + std::to_string(surelyBuilt) + " upgrades and islands, but now has only " +
               std::to_string(now.built));
  if (!Engine::Simulation::Killed()) surelyBuilt = now.built;
  if (before.start != now.start) return;

  auto& earnings = robot.OfAccount<Earnings>();
  const auto count = [&](int coins) {
    if (Engine::Simulation::Killed())
      earnings.unsure.push_back({.coins = coins});
    else
      earnings.other += {.coins = coins};
  };
  if (now.built == before.built + 1) {
    robot.Note("builds for " + std::to_string(now.worth - before.worth) + " coins");
    robot.NoteProgress();
    count(before.worth - now.worth);
  }
}

const Check islandsCheck("islands", LookAtIslands);

/// Reached when the robot arrives on island `number`. The first island is 1.
const Goal islandGoal("island", /*takesNumber=*/true, [](Robot&, int number) {
  const Metagame::MetagameService* metagame = ServiceLocator::GetMetagameService();
  return metagame && metagame->IslandLoaded() && metagame->IslandData()->Index() + 1 >= number;
});

}  // namespace

}  // namespace QIV::Debug
