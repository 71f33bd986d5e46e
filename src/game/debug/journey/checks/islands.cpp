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
  if (robot.AccountId().empty()) return;  // the game is switching accounts
  auto& saved = robot.AccountMemory<SavedBuildings>();
  // After the disk was full, the robot has forgotten its accounts, and the game may load older progress.
  const bool diskWasFull = robot.AccountMemory<Earnings>().diskWasFull;
  if (saved.isFirstLook && count > 0 && !diskWasFull)
    robot.Fail("a new account already has " + std::to_string(count) + " upgrades and islands");
  saved.isFirstLook = false;
  // A game that is killed in this frame may not have saved the latest building.
  if (Engine::Simulation::Killed()) return;
  if (count < saved.count && !diskWasFull)
    robot.Fail("the player had " + std::to_string(saved.count) + " upgrades and islands, but now has only " +
               std::to_string(count));
  saved.count = count;
}

/// Called when the player has built something. Subtracts its price from the Earnings.
void RecordNewBuilding(Robot& robot, int price) {
  robot.Note("builds for " + std::to_string(price) + " coins");
  robot.NoteProgress();
  const bool isSaved = !Engine::Simulation::Killed();  // a killed game may have lost the purchase
  robot.AccountMemory<Earnings>().Add({.coins = -price}, /*isCertain=*/isSaved);
}

/// Runs in every frame. Compares the player's buildings with those of the previous frame.
void UpdateBuildings(Robot& robot) {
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
  // Players build one thing at a time. If there are more new ones, the game has loaded them.
  const bool hasJustBuilt = isSameRun && now.count == before.count + 1;
  if (hasJustBuilt) RecordNewBuilding(robot, /*price=*/now.totalPrice - before.totalPrice);
}

const Check islandsCheck("islands", UpdateBuildings);

/// Reached when the robot arrives on island `number`. The first island is 1.
const Goal islandGoal("island", /*takesNumber=*/true, [](Robot&, int number) {
  const Metagame::MetagameService* metagame = ServiceLocator::GetMetagameService();
  return metagame && metagame->IslandLoaded() && metagame->IslandData()->Index() + 1 >= number;
});

}  // namespace

}  // namespace QIV::Debug
