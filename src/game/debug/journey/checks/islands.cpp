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

/// The upgrades and unlocked islands of an account.
struct Buildings {
  int count = 0, totalPrice = 0;
};

/// The buildings in the previous frame.
struct LastBuildings {
  int startNumber = 0;  // the value of Robot::StartNumber(); 0 if the player wasn't on an island
  Buildings buildings;
};

/// How much the player has built. If the game is killed, upgrades from its last frame don't count, as the
/// game may not have saved them.
struct SavedBuildings {
  bool isFirstLook = true;
  int count = 0;
};

/// Counts the upgrades and islands that the player has bought, and adds up their prices.
Buildings CountBuildings() {
  auto& upgrades = IslandUpgradeService::Instance();
  Buildings buildings;
  const auto add = [&buildings](int price) {
    ++buildings.count;
    buildings.totalPrice += price;
  };
  for (const auto& island : ServiceLocator::GetBackendService()->GetIslandData()) {
    const auto* progress = upgrades.GetIslandUpgradeUserData(island->Index());
    if (!progress) break;                     // the player hasn't reached this island
    for (const bool isMajor : {true, false})  // large and small upgrades
      for (const std::string& id : progress->Built(isMajor))
        add(upgrades.GetIslandUpgradeCost(island->Id(), id));
    if (upgrades.IsIslandUnlocked(island->Index() + 1)) add(island->IslandUpgrade().NextIslandUnlock.Coins);
  }
  return buildings;
}

/// Fails the journey if a new account has buildings, or if a saved building is lost.
void CheckSavedBuildings(Robot& robot, int count) {
  auto& saved = robot.AccountMemory<SavedBuildings>();
  const bool diskWasFull = robot.AccountMemory<Earnings>().diskWasFull;
  if (!robot.AccountId().empty()) {
    if (saved.isFirstLook && count > 0 && !diskWasFull)
      robot.Fail("a new account already has " + std::to_string(count) + " upgrades and islands");
    saved.isFirstLook = false;
  }
  // This is the frame in which the game is killed. It may not have saved the latest building, so don't expect
  // that building after the restart.
  if (Engine::Simulation::Killed()) return;
  // If the disk was full, the game may have loaded older progress from the backend.
  if (count < saved.count && !diskWasFull)
    robot.Fail("the player had " + std::to_string(saved.count) + " upgrades and islands, but now has only " +
               std::to_string(count));
  saved.count = count;
}

/// Subtracts the price of each new building from the Earnings.
void CheckIslands(Robot& robot) {
  const Metagame::MetagameService* metagame = ServiceLocator::GetMetagameService();
  auto& last = robot.AccountMemory<LastBuildings>();
  if (!metagame || !metagame->Activated()) {
    last = {};
    return;
  }
  const Buildings before = last.buildings;
  const Buildings now = CountBuildings();
  const bool isSameRun = last.startNumber == robot.StartNumber();  // a restart may load other progress
  last = {robot.StartNumber(), now};
  CheckSavedBuildings(robot, now.count);
  const bool hasBuilt = isSameRun && now.count == before.count + 1;
  if (!hasBuilt) return;

  const int price = now.totalPrice - before.totalPrice;
  robot.Note("builds for " + std::to_string(price) + " coins");
  robot.NoteProgress();
  auto& earnings = robot.AccountMemory<Earnings>();
  if (Engine::Simulation::Killed())  // the game may not have saved the purchase
    earnings.uncertainChanges.push_back({.coins = -price});
  else
    earnings.certainChanges += {.coins = -price};
}

const Check islandsCheck("islands", CheckIslands);

/// Reached when the robot arrives on island `number`. The first island is 1.
const Goal islandGoal("island", /*takesNumber=*/true, [](Robot&, int number) {
  const Metagame::MetagameService* metagame = ServiceLocator::GetMetagameService();
  return metagame && metagame->IslandLoaded() && metagame->IslandData()->Index() + 1 >= number;
});

}  // namespace

}  // namespace QIV::Debug
