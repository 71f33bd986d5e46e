/*
 * Converts items between three forms. The two constructors turn the backend's catalog and
 * inventory records into an ItemVO, Save flattens an ItemVO into a StoredItemVO for the cache
 * files, and Load rebuilds it from there. Save, Load and StoredItemVO's Describe have to agree: a
 * new member survives a round trip only if all three handle it. The other Describe functions list
 * the members of the custom data records and the catalog cache.
 */
#include "game/player/records/item_vo.h"

#include <algorithm>
#include <stdexcept>

namespace com::kvib::qiv::vo {

namespace {
// Appends to both lists in step, so values[i] belongs to keys[i]. The pairs {a: 50, b: 3} become
// the keys [a, b] and the values [50, 3].
template <class V>
void SplitPairs(const Vexo::PairList<V>& pairs, std::vector<std::string>& keys, std::vector<V>& values) {
  for (const auto& [key, value] : pairs) {
    keys.push_back(key);
    values.push_back(value);
  }
}

template <class V>
Vexo::PairList<V> JoinPairs(std::vector<std::string>& keys, std::vector<V>& values) {
  // The loop below takes its bound from keys alone. With two keys and one value it would read past
  // the end of values.
  if (keys.size() != values.size()) throw std::runtime_error("expected as many values as keys");
  Vexo::PairList<V> pairs;
  // Moves the strings out, so the caller's lists are used up. Load can afford that because it owns
  // its copy of the record.
  for (std::size_t i = 0; i < keys.size(); ++i) pairs.emplace_back(std::move(keys[i]), std::move(values[i]));
  return pairs;
}

// Only empty text counts as no date. Any other text gives an optional that is set.
std::optional<Vexo::DateTime> ReadPurchaseDate(std::string_view text) {
  if (text.empty()) return {};
  return Vexo::ParseDateTime(text);
}
}  // namespace

void StoredItemVO::Describe(Engine::Description<StoredItemVO>& d) {
  using T = StoredItemVO;
  // IsBundle isn't listed, since Load derives it from the presence of BundledItems.
  d.Fields<&T::virtualCurrencyKeysForSerialization, &T::virtualCurrencyValuesForSerialization,
           &T::bundledVirtualCurrencyKeysForSerialization, &T::bundledVirtualCurrencyValuesForSerialization,
           &T::instanceCustomDataKeysForSerialization, &T::instanceCustomDataValuesForSerialization,
           &T::purchaseDateForSerialization, &T::ItemId, &T::ItemClass, &T::Tags, &T::ItemInstanceId,
           &T::RemainingUses, &T::CatalogCustomData, &T::BundledItems>();
}

ItemVO::ItemVO(const PlayFab::CatalogItem& item)
    : ItemId(item.ItemId),
      ItemClass(item.ItemClass),
      Tags(item.Tags),
      CatalogCustomData(item.CustomData),
      IsBundle(item.Bundle.has_value()),
      VirtualCurrencyPrices(item.VirtualCurrencyPrices) {
  // Without bundle information both bundle members stay empty.
  if (!item.Bundle) return;
  BundledItems = item.Bundle->BundledItems;
  BundledVirtualCurrencies = item.Bundle->BundledVirtualCurrencies;
}

// An absent RemainingUses becomes -1, while a 0 from the backend stays 0. Tags, prices and catalog
// data keep their empty defaults, as an ItemInstance doesn't carry them.
ItemVO::ItemVO(const PlayFab::ItemInstance& instance)
    : ItemId(instance.ItemId),
      ItemClass(instance.ItemClass),
      ItemInstanceId(instance.ItemInstanceId),
      RemainingUses(instance.RemainingUses.value_or(-1)),
      InstanceCustomData(instance.CustomData),
      PurchaseDate(ReadPurchaseDate(instance.PurchaseDate)) {}

// Matches the whole tag, with case.
bool ItemVO::HasTag(std::string_view tag) const { return std::ranges::count(Tags, tag) > 0; }

/// Splits each map into a list of keys and a list of values, as the cache files hold them.
StoredItemVO ItemVO::Save() const {
  StoredItemVO stored;
  SplitPairs(VirtualCurrencyPrices, stored.virtualCurrencyKeysForSerialization,
             stored.virtualCurrencyValuesForSerialization);
  SplitPairs(BundledVirtualCurrencies, stored.bundledVirtualCurrencyKeysForSerialization,
             stored.bundledVirtualCurrencyValuesForSerialization);
  SplitPairs(InstanceCustomData, stored.instanceCustomDataKeysForSerialization,
             stored.instanceCustomDataValuesForSerialization);
  // Without a date the text stays empty, which ReadPurchaseDate turns back into nullopt.
  if (PurchaseDate) stored.purchaseDateForSerialization = Vexo::ToIso8601(*PurchaseDate);
  stored.ItemId = ItemId;
  stored.ItemClass = ItemClass;
  stored.Tags = Tags;
  stored.ItemInstanceId = ItemInstanceId;
  stored.RemainingUses = RemainingUses;
  stored.CatalogCustomData = CatalogCustomData;
  // Carries IsBundle too: a bundle of currencies alone is stored with an empty list, not with
  // nullopt.
  if (IsBundle) stored.BundledItems = BundledItems;
  return stored;
}

void ItemVO::Load(StoredItemVO stored) {
  VirtualCurrencyPrices =
      JoinPairs(stored.virtualCurrencyKeysForSerialization, stored.virtualCurrencyValuesForSerialization);
  BundledVirtualCurrencies = JoinPairs(stored.bundledVirtualCurrencyKeysForSerialization,
                                       stored.bundledVirtualCurrencyValuesForSerialization);
  InstanceCustomData = JoinPairs(stored.instanceCustomDataKeysForSerialization,
                                 stored.instanceCustomDataValuesForSerialization);
  PurchaseDate = ReadPurchaseDate(stored.purchaseDateForSerialization);
  ItemId = std::move(stored.ItemId);
  ItemClass = std::move(stored.ItemClass);
  Tags = std::move(stored.Tags);
  ItemInstanceId = std::move(stored.ItemInstanceId);
  RemainingUses = stored.RemainingUses;
  CatalogCustomData = std::move(stored.CatalogCustomData);
  // An empty list still means a bundle; only nullopt makes this false.
  IsBundle = stored.BundledItems.has_value();
  BundledItems = std::move(stored.BundledItems).value_or(std::vector<std::string>{});
}

void PetData::Describe(Engine::Description<PetData>& d) {
  using T = PetData;
  d.Fields<&T::rarity, &T::id, &T::animalType, &T::level, &T::islandID>();
}

void PreGameBoostCustomData::Describe(Engine::Description<PreGameBoostCustomData>& d) {
  using T = PreGameBoostCustomData;
  d.Fields<&T::grantedInGamePlus, &T::inventoryLimit, &T::grantableByClient>();
}

// ItemVO has no Describe. Its Stored alias, Save and Load take that place, so the cache holds each
// item as a StoredItemVO.
void CatalogCacheVO::Describe(Engine::Description<CatalogCacheVO>& d) { d.Fields<&CatalogCacheVO::Items>(); }

}  // namespace com::kvib::qiv::vo

namespace QIV::Items {

void CatalogItemDataVO::Describe(Engine::Description<CatalogItemDataVO>& d) {
  using T = CatalogItemDataVO;
  d.Fields<&T::inventoryLimit, &T::grantableByClient, &T::intValue, &T::stringValue, &T::basic, &T::promotion,
           &T::banner, &T::durableIAP>();
}

}  // namespace QIV::Items
