// The whole game against the served backend, with the packed catalog and title data.
#include <gtest/gtest.h>

#include "backend/http_server.h"
#include "engine/system/files.h"
#include "game/account_game.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/economy/lives_service.h"
#include "platform/addresses.h"
#include "platform/crash_reports_for_tests.h"

namespace {

using QIV::CatalogService, QIV::InventoryService;

/// The game has loaded and is connected to a backend server of its own.
class ServedGame : public testing::Test {
 protected:
  void SetUp() override {
    game.Launch();
    reports.emplace();
    options = Platform::EmbeddedBackend::Options::For(serverData.Path());
    options.allowsCheats = true;
    server.emplace(/*port=*/0, options, Platform::EmbeddedLevelServer::Options::For(serverData.Path()));
    Platform::Addresses::UseServer(server->Address());
    ASSERT_TRUE(game.Load());
  }
  void TearDown() override {
    EXPECT_EQ(reports->Take(), std::vector<std::string>{});
    EXPECT_EQ(game.Errors(), std::vector<std::string>{});
  }

  const Engine::TemporaryFolder serverData;
  AccountGame game;
  std::optional<CrashReportsForTests> reports;
  Platform::EmbeddedBackend::Options options;
  std::optional<Served::HttpServer> server;
};

TEST_F(ServedGame, SendsTheReportOfAWonLevelToTheServer) {
  ASSERT_TRUE(game.EnterLevel());
  ASSERT_TRUE(game.WinLevel());
  ASSERT_TRUE(game.EmptyQueue());
  EXPECT_TRUE(Engine::Files::Exists(serverData.Path() + "/level_server.db"))
      << "the level server must store the level's report";
  EXPECT_FALSE(Engine::Files::Exists(game.Home() + "/backend.db"))
      << "the backend inside the game must not be used";
}

TEST_F(ServedGame, HasTheSameBalancesAndItemsAsTheServerAfterAWinAndAPurchaseOfEachItem) {
  ASSERT_TRUE(game.EnterLevel());
  ASSERT_TRUE(game.WinLevel());
  auto& user = game.User();
  QIV::Backend::BackendClient::Instance().ExecuteCloudScript("cheatGems", {{"Amount", 5000}}, {}, {});
  user.AddCoins(100'000);
  QIV::LivesService::Instance().SetLives(0);  // or else no refill is sold
  ASSERT_TRUE(game.EmptyQueue());
  user.Gems.Set(user.Gems.Value() + 5000);  // cheatGems has changed only the backend's balance

  const auto failed = [](const std::string& error) { ADD_FAILURE() << error; };
  const auto title = Platform::Backend::Title::Read(options.titleFiles);
  int petsForSale = 0, petsBought = 0;
  for (const auto& item : title.catalog) {
    const auto& known = *CatalogService::Instance().GetItem(item.id);
    // A pet can be bought in two ways. The first pet tests the one, and all others the other.
    if (const auto price = title.PetPrice(item.id); price && petsForSale++ == 0) {
      user.PurchaseItem(
          *price, QIV::ItemTypeStringExtension::ToPetId(item.id), QIV::ItemType::Coins,
          [&](const auto&) { ++petsBought; }, failed);
    } else if (price) {
      user.PurchasePet(
          known, [&](const auto&) { ++petsBought; }, failed);
    } else if (item.price && item.price->id != Platform::Backend::realMoney) {
      user.PurchaseItem(known, {}, failed);
    }
    ASSERT_TRUE(game.EmptyQueue());
  }
  EXPECT_GT(petsForSale, 0);
  EXPECT_EQ(petsBought, petsForSale);

  EXPECT_EQ(user.Coins.Value(), game.CoinsOnBackend());
  EXPECT_EQ(user.Gems.Value(), game.GemsOnBackend());
  for (const auto& instance : game.FetchFromBackend().UserInventory) {
    const auto* local = InventoryService::Instance().GetItem(instance.ItemId);
    ASSERT_TRUE(local) << instance.ItemId;
    EXPECT_EQ(local->RemainingUses, instance.RemainingUses.value_or(-1)) << instance.ItemId;
  }
}

TEST_F(ServedGame, ReceivesTheBoostsAndPromotionsThatTheServerOffers) {
  for (const auto& boost : game.User().PreGameBoosts())
    EXPECT_GT(boost.grantedInGamePlus, 0)
        << "the boost must add something to the level, such as extra bubbles";
  const auto& promotions = game.User().CurrentAvailablePromotions();
  EXPECT_EQ(promotions.size(), Platform::Backend::Title::Read(options.titleFiles).offers.size());
  // A flexible promotion has no fixed end: it starts when the game first offers it to the player.
  for (const auto& promotion : promotions)
    EXPECT_TRUE(promotion.IsFlexiblePromotion() || promotion.RemainingTimeInSeconds() > 0)
        << promotion.itemIdInCatalogue;
}

}  // namespace
