#include "game/player/player_device.h"
#include "game/player/store/in_app_purchase_service.h"

namespace QIV::Backend {
namespace {

class ItemCatalog : public PlayerTest {
 protected:
  ItemCatalog() {
    Catalog().UpdateItems(FromJson<std::vector<PlayFab::CatalogItem>>(R"([
      {"ItemId":"Fireball","VirtualCurrencyPrices":{"CO":90,"GE":9}},
      {"ItemId":"AimLineExtension","CustomData":"{\"grantedInGamePlus\":4}"},
      {"ItemId":"AimLineExtensionBundle","VirtualCurrencyPrices":{"CO":30},"Bundle":{"BundledItems":["AimLineExtension","AimLineExtension"]}},
      {"ItemId":"AdditionalLauncherSlot"},
      {"ItemId":"Pet20","ItemClass":"PurchasablePet","CustomData":"{\"rarity\":1,\"id\":20,\"level\":0}"},
      {"ItemId":"Pet21","ItemClass":"PurchasablePet","CustomData":"{\"rarity\":1,\"id\":21,\"level\":5}"},
      {"ItemId":"Pet22","ItemClass":"PurchasablePet","CustomData":"{\"rarity\":2,\"id\":22,\"level\":5}"},
      {"ItemId":"Marker","CustomData":"no JSON"},
      {"ItemId":"Gems","Bundle":{"BundledVirtualCurrencies":{"GE":80}}},
      {"ItemId":"Mixed","Bundle":{"BundledItems":["Fireball","Fireball","AimLineExtension"],"BundledVirtualCurrencies":{"GE":50}}},
      {"ItemId":"Nested","Bundle":{"BundledItems":["Missing","Mixed","Pet20"]}}])"));
  }
};

// The cases name items of this file's small catalog. "Mixed" is a bundle, and "Nested" is a bundle that
// contains "Mixed".
TEST_F(ItemCatalog, RewardsAreTheSameFromTheBackendAndFromTheCache) {
  using enum ItemType;
  const std::pair<const char*, std::vector<Reward>> cases[] = {
      {"Fireball", {{PowerUpFireball, 1}}},
      {"Marker", {}},
      {"Gems", {{Diamonds, 80}}},
      {"Mixed",
       {{Diamonds, 50}, {PowerUpFireball, 2, "Fireball"}, {AimLineExtension, 1, "AimLineExtension"}}},
      {"Nested", {{PowerUpFireball, 2}, {AimLineExtension, 1}, {Pet, 20, "Pet20"}}},
  };
  for (const bool fromCache : {false, true}) {
    Catalog().UpdateItems(std::vector<PlayFab::CatalogItem>{});
    if (fromCache) Restart();
    for (const auto& [id, expectedRewards] : cases) {
      ASSERT_TRUE(Catalog().GetItemRewards(id)) << id;
      EXPECT_EQ(*Catalog().GetItemRewards(id), expectedRewards) << id << ", from the cache: " << fromCache;
    }
    EXPECT_EQ(Catalog().GetPetItemReward("Nested"), "Pet20");
    EXPECT_EQ(Catalog().GetPetItemByUnlockLevel(0)->ItemId, "Pet20");
    EXPECT_EQ(Catalog().GetPetItemByUnlockLevel(5)->ItemId, "Pet21");
  }
}

TEST_F(ItemCatalog, ItemsCostGemsIfTheyCanAndPetsCostWhatTheirRarityDoes) {
  User().RarityPrices = FromJson<decltype(User().RarityPrices)>(
      R"({"PetCosts":[{"Rarity":1,"Cost":249},{"Rarity":2,"Cost":0}]})");
  const std::tuple<const char*, ItemType, std::uint32_t> cases[] = {
      {"Fireball", ItemType::Diamonds, 9},  // has a price in coins, too
      {"AimLineExtensionBundle", ItemType::Coins, 30},
      {"Pet20", ItemType::Coins, 100},  // the first pet has a fixed price
      {"Pet21", ItemType::Coins, 249},
      {"Pet22", ItemType::Coins, 150}};  // its rarity has no valid price
  for (const auto& [id, currency, price] : cases) {
    const UserService::ItemVO owned(PlayFab::ItemInstance{.ItemId = id, .ItemInstanceId = "1"});
    for (const auto* item : {Catalog().GetItem(id), &owned}) {
      EXPECT_EQ(User().GetItemPriceAndCurrency(*item).currency, currency) << id;
      EXPECT_EQ(User().GetItemPriceAndCurrency(*item).price, price) << id;
    }
  }
  EXPECT_THROW(User().GetItemPriceAndCurrency(*Catalog().GetItem("Marker")), std::runtime_error);
}

// In this file's small catalog, a bundle of two aim lines costs 30 coins, and grantedInGamePlus is 4. There
// is no bundle for the second boost.
TEST_F(ItemCatalog, ABoostTakesItsPriceFromItsBundleAndIsEmptyWithoutOne) {
  const auto& boosts = User().PreGameBoosts();
  EXPECT_EQ(boosts[0].contentType, ItemType::AimLineExtension);
  EXPECT_EQ(boosts[0].currency, Currency::SoftCurrency);
  EXPECT_EQ(std::tuple(boosts[0].price, boosts[0].amountToPurchase, boosts[0].grantedInGamePlus),
            std::tuple(30u, 2, 4));
  EXPECT_EQ(boosts[1].contentType, ItemType::Undefined);
}

TEST_F(ItemCatalog, WhileAStorePurchaseIsPendingOnlyCoinsAreSpent) {
  static_cast<Platform::IStore::Listener&>(InAppPurchaseService::Instance())
      .ProcessPurchase({.productId = "Gems520", .orderId = "order1"});
  User().PurchaseItem(*Catalog().GetItem("Fireball"), {}, {});  // costs gems
  EXPECT_EQ(CountQueued("PurchaseItem"), 0);
  User().PurchaseItem(*Catalog().GetItem("AimLineExtensionBundle"), {}, {});  // costs coins
  EXPECT_EQ(CountQueued("PurchaseItem"), 1);
}

}  // namespace
}  // namespace QIV::Backend
