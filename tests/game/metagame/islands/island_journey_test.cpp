// The journey robot on a finished island, which it would take many levels to reach.
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/journey.h"
#include "game/metagame/islands/island_game.h"

namespace QIV {
namespace {

/// Builds all upgrades, and buys a pet for each place.
void FinishIsland() {
  IslandGame::MarkAllBuilt();
  // The next island is too expensive, so that the robot stays.
  IslandGame::Island().IslandData()->IslandUpgrade().NextIslandUnlock.Coins = 100'000;
  int missingPets = IslandGame::Island().IslandData()->TotalSpawnPoints();
  for (const auto& table : *InventoryService::Instance().PetDropTables())
    for (const auto pet : table.Pets) {
      const auto& item = *CatalogService::Instance().GetItem("Pet" + std::to_string(static_cast<int>(pet)));
      if (missingPets-- <= 0) return IslandGame::Backend().UpdateCombinedPlayerInfo();  // brings the pets' XP
      IslandGame::User().AddCoins(static_cast<int>(IslandGame::User().GetItemPriceAndCurrency(item).price));
      IslandGame::User().PurchasePet(item, {}, {});
    }
}

/// The robot checks that the player's balances are the sum of what was earned and spent. This starts the sum
/// anew.
void CountEarningsFromNowOn(Debug::Robot& robot) {
  const Debug::Earnings::Amounts balances{IslandGame::User().Coins.Value(), IslandGame::User().Gems.Value()};
  robot.AccountMemory<Debug::Earnings>() = {.startingAmounts = balances};
}

// The robot reports a fault if it gets stuck, or if the player's balances are wrong.
TEST(IslandJourney, OnAFinishedIslandTheRobotTapsAndFeedsPetsAndOpensTheChestWithoutAFault) {
  // FinishIsland changes the balances, and the backend answers a little later. Nothing of this was earned in
  // play, so the robot counts earnings only from then on.
  constexpr double secondsToFinishIsland = 8;
  bool isFinished = false, hasTappedPet = false, hasFedPets = false, hasOpenedChest = false;
  const auto beforeFrame = [&](Debug::Robot& robot) {
    const bool isOnIsland = !robot.AccountId().empty() && ServiceLocator::GetMetagameService() &&
                            IslandGame::Metagame().IslandLoaded();
    if (!isOnIsland) return;
    if (!isFinished) FinishIsland();
    isFinished = true;
    if (robot.PlayTime() < secondsToFinishIsland) CountEarningsFromNowOn(robot);

    hasTappedPet |= robot.LastNotes().find("taps a pet") != std::string::npos;
    const auto lastRewardForFeeding = IslandGame::User().dooberingData.lastGranted;  // 0 before the first one
    hasFedPets |= lastRewardForFeeding > 0;
    hasOpenedChest |= IslandGame::Upgrades().WasTreasureChestGranted();
  };
  // The way to level 7 is long enough for the robot to do all of this.
  const Debug::JourneyReport report =
      Debug::RunJourney({.goal = "level:7", .tutorials = false, .beforeFrame = beforeFrame});
  EXPECT_EQ(report.fault, "");
  EXPECT_TRUE(hasTappedPet);
  EXPECT_TRUE(hasFedPets);
  EXPECT_TRUE(hasOpenedChest);
}

}  // namespace
}  // namespace QIV
