/*
 * Defines the stored form of price and offer records, works out what an `Item` gives, and turns a
 * `DiamondShopItemVO` into text. Each `Describe` lists members for the engine, which takes their
 * names as keys, so renaming a listed member changes the stored data. The table of gem prices also
 * puts itself in order after reading.
 */
#include "game/player/records/shop_records.h"

#include <algorithm>
#include <sstream>

namespace QIV {

void Item::Describe(Engine::Description<Item>& d) {
  using T = Item;
  d.Fields<&T::currency, &T::price, &T::reward, &T::discount>();
}

bool Item::ContainsReward(ItemType type) const {
  return std::ranges::count(reward, type, &Reward::itemType) > 0;
}

// Adds up all parts of this type: amounts of 2 and 3 give 5. The result is 0 if there is no such
// part, but also if its amount is 0, where `ContainsReward` still returns true.
int Item::GetRewardAmount(ItemType type) const {
  int sum = 0;
  for (const Reward& part : reward)
    if (part.itemType == type) sum += part.amount;
  return sum;
}

void PetItem::Describe(Engine::Description<PetItem>& d) {
  using T = PetItem;
  d.Fields<&T::name, &T::id, &T::rarity, &T::currency, &T::price>();
}

}  // namespace QIV

namespace com::kvib::qiv::vo {

void ConvertCoinsGemsVO::Describe(Engine::Description<ConvertCoinsGemsVO>& d) {
  using T = ConvertCoinsGemsVO;
  d.Fields<&T::Coins, &T::Gems>();
}

void ConvertCoinsGemsTableVO::Describe(Engine::Description<ConvertCoinsGemsTableVO>& d) {
  d.Fields<&ConvertCoinsGemsTableVO::Table>();
}

// The order by Coins holds only once this has run. Entries with equal Coins stay in the order in
// which they were read.
void ConvertCoinsGemsTableVO::AfterRead() { std::ranges::stable_sort(Table, {}, &ConvertCoinsGemsVO::Coins); }

std::string DiamondShopItemVO::ToString() const {
  std::ostringstream text;
  const auto add = [&](const char* name, const auto& value) {
    text << std::boolalpha << name << ':' << value << ", ";
  };
  add("gemAmount", gemAmount);
  add("coinAmount", coinAmount);
  add("bannerId", bannerId);
  add("itemId", itemId);
  add("priceAmount", priceAmount);
  add("priceCurrency", priceCurrency);
  add("collectibleItemAmount", collectibleItemAmount);
  add("isSpecialOffer", isSpecialOffer);
  add("discount", discount);
  // Prints a plain number of seconds, without a unit.
  add("countdown", countdown.count());
  add("tier", tier);
  return text.str();
}

void PetDropTableVO::Describe(Engine::Description<PetDropTableVO>& d) {
  using T = PetDropTableVO;
  d.Fields<&T::UnlockedAt, &T::Pets>();
}

void PetCostsVO::Describe(Engine::Description<PetCostsVO>& d) {
  using T = PetCostsVO;
  d.Fields<&T::Rarity, &T::Cost>();
}

void RarityPricesVO::Describe(Engine::Description<RarityPricesVO>& d) {
  using T = RarityPricesVO;
  d.Fields<&T::IslandCosts, &T::PetCosts>();
}

void PetBonusItems::Describe(Engine::Description<PetBonusItems>& d) { d.Fields<&PetBonusItems::byRarity>(); }

void PetIDStringList::Describe(Engine::Description<PetIDStringList>& d) {
  d.Fields<&PetIDStringList::Items>();
}

}  // namespace com::kvib::qiv::vo
