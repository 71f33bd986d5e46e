#include "game/core/ids/item_type.h"

#include <gtest/gtest.h>

#include "engine/text/terms.h"

namespace QIV::ItemTypeStringExtension {
namespace {

TEST(ItemTypes, ConvertToTheBackendsIdsAndBack) {
  int known = 0;  // how many types the backend has an id for
  for (const ItemType type : Engine::NamesOf<ItemType>::Values()) {
    // These types, such as FeedPet, are known only to the game.
    if (static_cast<int>(type) <= 0) {
      EXPECT_THROW(ToPlayfabString(type), std::out_of_range);
      continue;
    }
    ++known;
    // The backend has an id for this type, too, but ToItemType returns Undefined for it.
    const bool isNotConvertedBack = type == ItemType::PetShopReroll;
    EXPECT_EQ(ToItemType(ToPlayfabString(type)), isNotConvertedBack ? ItemType::Undefined : type);
  }
  EXPECT_EQ(known, 17);
  EXPECT_EQ(ToPlayfabString(ItemType::Lives), "EN");
  EXPECT_EQ(ToItemType("en"), ItemType::Undefined) << "the case of an id must count";
  EXPECT_EQ(ToPlayfabBundleString(ItemType::PowerUpFireball), "FireballBundle");
}

TEST(ItemTypes, AreGroupedIntoCurrenciesAndPowerUps) {
  EXPECT_EQ(ToCurrency(ToItemType(Currency::HardCurrency)), Currency::HardCurrency);
  EXPECT_EQ(ToCurrency(ItemType::Lives), Currency::None);
  const ItemType itemsOfCollectionEvents = ItemType::CI;
  EXPECT_FALSE(IsCurrency(itemsOfCollectionEvents)) << "no price can be paid with them";
  EXPECT_TRUE(IsPowerUp(ItemType(150))) << "all types from 100 to 199 are power-ups, also future ones";
}

TEST(ItemTypes, APetsNameContainsItsNumber) {
  EXPECT_EQ(static_cast<int>(ToPetId("Pet176")), 176);
  // Nothing, a small letter, numbers that no pet has, a leading zero, and the id of another item.
  for (const char* nobody : {"", "pet176", "Pet999", "Pet0", "Pet012", "PurchasablePet"})
    EXPECT_EQ(static_cast<int>(ToPetId(nobody)), 0) << nobody;
}

}  // namespace
}  // namespace QIV::ItemTypeStringExtension
