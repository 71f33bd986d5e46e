#include "game/player/player_device.h"
#include "game/player/store/in_app_purchase_service.h"

namespace QIV::Backend {
namespace {

using Data::PetData::PetRarity;
using PlayFab::CatalogItem;

class ItemCatalog : public PlayerTest {
 protected:
  static CatalogItem MakePet(const std::string& id, PetRarity rarity, int unlockLevel) {
    const Engine::Json customData{{"rarity", static_cast<int>(rarity)}, {"level", unlockLevel}};
    return {.ItemId = id, .ItemClass = "PurchasablePet", .CustomData = customData.dump()};
  }
  /// Replaces the catalog with this item. Checks its price there, and when the player already owns one.
  static void ExpectPriceInCatalog(const CatalogItem& item, ItemType currency, std::uint32_t price) {
    Catalog().UpdateItems(std::vector{item});
    const ItemVO owned(PlayFab::ItemInstance{.ItemId = item.ItemId, .ItemInstanceId = "1"});
    for (const ItemVO* sold : {Catalog().GetItem(item.ItemId), &owned}) {
      EXPECT_EQ(User().GetItemPriceAndCurrency(*sold).currency, currency) << item.ItemId;
      EXPECT_EQ(User().GetItemPriceAndCurrency(*sold).price, price) << item.ItemId;
    }
  }
};

TEST_F(ItemCatalog, RewardsAndPetsAreTheSameFromTheBackendAndFromTheCacheFile) {
  using enum ItemType;
  const struct {
    CatalogItem item;
    std::vector<Reward> expectedRewards;  // with an item's id only if the bundle itself lists that item
  } cases[] = {
      {{.ItemId = "Fireball"}, {{PowerUpFireball, 1}}},
      {{.ItemId = "Unknown", .CustomData = "no JSON"}, {}},
      {{.ItemId = "Gems", .Bundle = {{.BundledVirtualCurrencies = {{"GE", 80}}}}}, {{Diamonds, 80}}},
      {{.ItemId = "Mixed",
        .Bundle = {{.BundledItems = {"Fireball", "Fireball", "AimLineExtension"},
                    .BundledVirtualCurrencies = {{"GE", 50}}}}},
       {{Diamonds, 50}, {PowerUpFireball, 2, "Fireball"}, {AimLineExtension, 1, "AimLineExtension"}}},
      // The items of the inner bundle "Mixed" count, but without their ids, and its gems don't count. An item
      // that the catalog lacks is left out. The reward for a pet has the pet's number as its amount.
      {{.ItemId = "Nested", .Bundle = {{.BundledItems = {"Missing", "Mixed", "Pet20"}}}},
       {{PowerUpFireball, 2}, {AimLineExtension, 1}, {Pet, 20, "Pet20"}}},
  };
  std::vector<CatalogItem> items = {{.ItemId = "AimLineExtension"},
                                    MakePet("Pet20", PetRarity::Common, /*unlockLevel=*/0),
                                    MakePet("Pet21", PetRarity::Common, /*unlockLevel=*/5),
                                    MakePet("Pet22", PetRarity::Common, /*unlockLevel=*/5)};
  for (const auto& c : cases) items.push_back(c.item);
  Catalog().UpdateItems(items);
  Catalog().UpdateItems(std::vector<CatalogItem>{});  // an empty answer must change nothing

  for (const bool fromCacheFile : {false, true}) {
    if (fromCacheFile) Restart();
    for (const auto& [item, expectedRewards] : cases) {
      SCOPED_TRACE(item.ItemId + (fromCacheFile ? " from the cache file" : " from the backend"));
      ASSERT_TRUE(Catalog().GetItemRewards(item.ItemId));
      EXPECT_EQ(*Catalog().GetItemRewards(item.ItemId), expectedRewards);
    }
    EXPECT_EQ(Catalog().GetPetItemReward("Nested"), "Pet20");
    EXPECT_EQ(Catalog().GetPetItemByUnlockLevel(0)->ItemId, "Pet20");
    EXPECT_EQ(Catalog().GetPetItemByUnlockLevel(5)->ItemId, "Pet21") << "the first of two pets must count";
  }
}

// The currency codes are GE for gems, which ItemType calls Diamonds, and CO for coins.
TEST_F(ItemCatalog, AnItemWithPricesInGemsAndCoinsIsSoldForGems) {
  ExpectPriceInCatalog({.ItemId = "Fireball", .VirtualCurrencyPrices = {{"CO", 90}, {"GE", 9}}},
                       ItemType::Diamonds, 9);
  ExpectPriceInCatalog({.ItemId = "Fireball", .VirtualCurrencyPrices = {{"CO", 90}}}, ItemType::Coins, 90);
}

TEST_F(ItemCatalog, AskingForThePriceOfAnItemWithoutOneThrows) {
  const ItemVO withoutPrice("Fireball");
  EXPECT_THROW(User().GetItemPriceAndCurrency(withoutPrice), std::runtime_error);
}

TEST_F(ItemCatalog, APetCostsWhatItsRarityCosts) {
  User().RarityPrices.PetCosts = {{PetRarity::Uncommon, 249}, {PetRarity::Rare, 0}};
  ExpectPriceInCatalog(MakePet("Pet21", PetRarity::Uncommon, /*unlockLevel=*/5), ItemType::Coins, 249);
  // 0 is no valid price, so the default price of 150 coins counts.
  ExpectPriceInCatalog(MakePet("Pet22", PetRarity::Rare, /*unlockLevel=*/5), ItemType::Coins, 150);
  // Pet20 is the player's first pet. It always costs 100 coins.
  ExpectPriceInCatalog(MakePet("Pet20", PetRarity::Uncommon, /*unlockLevel=*/0), ItemType::Coins, 100);
}

// Boosts are items that help in the next level. The game sells them in bundles.
TEST_F(ItemCatalog, ABoostTakesItsPriceFromItsBundleAndIsEmptyWithoutOne) {
  const std::vector<CatalogItem> items = {
      {.ItemId = "AimLineExtension", .CustomData = R"({"grantedInGamePlus":4})"},
      {.ItemId = "AimLineExtensionBundle",
       .VirtualCurrencyPrices = {{"CO", 30}},
       .Bundle = {{.BundledItems = {"AimLineExtension", "AimLineExtension"}}}},
      {.ItemId = "AdditionalLauncherSlot"}};  // the second boost, without a bundle
  Catalog().UpdateItems(items);

  const auto& boosts = User().PreGameBoosts();
  EXPECT_EQ(boosts[0].contentType, ItemType::AimLineExtension);
  EXPECT_EQ(boosts[0].currency, Currency::SoftCurrency);
  EXPECT_EQ(boosts[0].price, 30u);
  EXPECT_EQ(boosts[0].amountToPurchase, 2);
  EXPECT_EQ(boosts[0].grantedInGamePlus, 4);
  EXPECT_EQ(boosts[1].contentType, ItemType::Undefined);
}

// GE are gems, and CO are coins.
TEST_F(ItemCatalog, WhileAStorePurchaseIsPendingOnlyCoinsAreSpent) {
  const auto buyItemFor = [](const char* currency) {
    User().PurchaseItem(ItemVO(CatalogItem{.ItemId = "Fireball", .VirtualCurrencyPrices = {{currency, 9}}}),
                        {}, {});
  };
  // The store reports an order. It is pending, as the backend doesn't answer in this test.
  static_cast<Platform::IStore::Listener&>(InAppPurchaseService::Instance())
      .ProcessPurchase({.productId = "Gems520", .orderId = "order1"});

  buyItemFor("GE");
  EXPECT_EQ(CountQueued("PurchaseItem"), 0) << "gems must not be spent";
  buyItemFor("CO");
  EXPECT_EQ(CountQueued("PurchaseItem"), 1);
}

}  // namespace
}  // namespace QIV::Backend
