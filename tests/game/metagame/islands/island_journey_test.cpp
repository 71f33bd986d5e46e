// The journey robot on a finished island, which it would take many levels to reach.
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/journey.h"
#include "game/metagame/islands/island_game.h"

namespace {

TEST(IslandJourney, TheRobotTapsFeedsAndOpensTheChestAndItsBalancesAgree) {
  using namespace QIV;
  constexpr double secondsOfFurnishing = 8;
  bool furnished = false, tapped = false, fed = false, opened = false;
  const auto furnish = [] {
    IslandGame::MarkAllBuilt();
    // The next island is too expensive, so that the robot stays.
    IslandGame::Island().IslandData()->IslandUpgrade().NextIslandUnlock.Coins = 100'000;
    int missing = IslandGame::Island().IslandData()->TotalSpawnPoints();
    for (const auto& table : *InventoryService::Instance().PetDropTables())
      for (const auto pet : table.Pets) {
        const auto& item = *CatalogService::Instance().GetItem("Pet" + std::to_string(static_cast<int>(pet)));
        if (missing-- <= 0) return IslandGame::Backend().UpdateCombinedPlayerInfo();  // brings the pets' XP
        IslandGame::User().AddCoins(static_cast<int>(IslandGame::User().GetItemPriceAndCurrency(item).price));
        IslandGame::User().PurchasePet(item, {}, {});
      }
  };
  const auto watch = [&](Debug::Robot& robot) {
    if (robot.AccountId().empty() || !ServiceLocator::GetMetagameService() ||
        !IslandGame::Metagame().IslandLoaded())
      return;
    if (!std::exchange(furnished, true)) furnish();
    if (robot.PlayTime() < secondsOfFurnishing)  // the test's gifts don't count
      robot.AccountMemory<Debug::Earnings>() = {
          .startingAmounts =
              Debug::Earnings::Amounts{IslandGame::User().Coins.Value(), IslandGame::User().Gems.Value()}};
    opened = opened || IslandGame::Upgrades().WasTreasureChestGranted();
    fed = fed || IslandGame::User().dooberingData.lastGranted > 0;
    tapped = tapped || robot.LastNotes().find("taps a pet") != std::string::npos;
  };
  EXPECT_EQ(Debug::MakeJourney({.goal = "level:7", .tutorials = false, .beforeFrame = watch}).fault, "");
  EXPECT_TRUE(tapped);
  EXPECT_TRUE(fed);
  EXPECT_TRUE(opened);
}

}  // namespace
