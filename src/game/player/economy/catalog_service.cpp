/*
 * Holds the shop's catalog in memory and answers questions about its items by id. A catalog comes
 * from the disk cache at the start or from the backend later, and both go through UpdateItems,
 * which replaces the items, rebuilds what is derived from them and then tells the listeners. The
 * items, their `details` and the numbers in itemIndices share one order, so an index from IndexOf
 * fits both lists. Pointers, references and views that the getters return into these lists end
 * with the next update. CatalogHelper builds its answers about pets and boosts on these getters.
 */
#include "game/player/economy/catalog_service.h"

#include <algorithm>
#include <climits>

#include "engine/base/log.h"
#include "engine/describe/json.h"
#include "game/player/user_service/user_service.h"

namespace com::kvib::qiv::service {

using QIV::ItemType;
using QIV::Reward;
using QIV::ItemTypeStringExtension::ToItemType;

namespace {

// A plain cast would turn amounts above 2147483647 into negative ones.
int ClampToInt(std::uint32_t amount) { return static_cast<int>(std::min<std::uint32_t>(amount, INT_MAX)); }

int CountInBundle(const vo::ItemVO& bundle, const std::string& itemId) {
  return static_cast<int>(std::ranges::count(bundle.BundledItems, itemId));
}

/// Returns an empty record if the custom data can't be read, so that the other items are still loaded.
template <class Record>
Record ReadCustomData(const vo::ItemVO& item) {
  if (item.CatalogCustomData.empty()) return {};
  try {
    // A local record, so that a failure halfway returns an empty record and not a half-filled one.
    Record record;
    Engine::FromJsonText(record, item.CatalogCustomData);
    return record;
  } catch (const std::exception& fault) {
    Engine::Log::Warning("The custom data of " + item.ItemId + " can't be read: " + fault.what());
    return {};
  }
}

/// Adds the reward unless it is empty or already in the list.
void AddUnlessListed(std::vector<Reward>& rewards, const Reward& reward) {
  const bool isEmpty = reward.amount < 1 || reward.itemType == ItemType::Undefined;
  if (!isEmpty && std::ranges::count(rewards, reward) == 0) rewards.push_back(reward);
}

}  // namespace

CatalogService::CatalogService()
    : file(CATALOG_FILE, {"catalog_cache_password", CATALOG_CACHE_PASSWORD},
           "Was not able to load the catalog cache ") {}

void CatalogService::Initialize() {
  if (initialized) return;
  initialized = true;
  LoadCacheFromDisk();
}

/// Returns -1 for an unknown id.
int CatalogService::IndexOf(std::string_view itemId) const {
  int index = 0;
  return itemIndices.TryGetValue(itemId, index) ? index : -1;
}

/// Returns empty details for an unknown id.
const CatalogService::Details& CatalogService::DetailsOf(std::string_view itemId) const {
  // Static, as the getters return references into it.
  static const Details noDetails;
  const int index = IndexOf(itemId);
  return index < 0 ? noDetails : details[static_cast<std::size_t>(index)];
}

const vo::ItemVO* CatalogService::GetItem(std::string_view itemId) const {
  const int index = IndexOf(itemId);
  return index < 0 ? nullptr : &catalog.Items[static_cast<std::size_t>(index)];
}

const std::vector<Reward>* CatalogService::GetItemRewards(std::string_view itemId) const {
  // Null means that the item is unknown. A known item that gives nothing has an empty list.
  return GetItem(itemId) ? &DetailsOf(itemId).rewards : nullptr;
}

std::string_view CatalogService::GetPetItemReward(std::string_view itemId) const {
  for (const Reward& reward : DetailsOf(itemId).rewards)
    if (reward.itemType == ItemType::Pet) return reward.itemId;
  return {};
}

bool CatalogService::TryGetItemPrice(std::string_view itemId, int& price) const {
  const vo::ItemVO* item = GetItem(itemId);
  // An item that is sold for several currencies has no single price, so it is treated like one
  // without a price: the result is false and `price` is 0.
  const bool hasOnePrice = item && item->VirtualCurrencyPrices.size() == 1;
  price = hasOnePrice ? ClampToInt(item->VirtualCurrencyPrices.front().second) : 0;
  return hasOnePrice;
}

const QIV::Items::CatalogItemDataVO& CatalogService::GetItemData(std::string_view itemId) const {
  return DetailsOf(itemId).data;
}
const vo::PetData& CatalogService::GetPetItemData(std::string_view itemId) const {
  return DetailsOf(itemId).pet;
}
const vo::PreGameBoostCustomData& CatalogService::GetPreGameBoostData(std::string_view itemId) const {
  return DetailsOf(itemId).boost;
}

const vo::ItemVO* CatalogService::GetPetItemByUnlockLevel(int level) const {
  for (std::size_t i = 0; i < details.size(); ++i)
    if (catalog.Items[i].IsPet() && details[i].pet.level == level) return &catalog.Items[i];
  return nullptr;
}

void CatalogService::UpdateItems(const std::vector<PlayFab::CatalogItem>& items) {
  // An empty list changes neither the catalog in memory nor the file.
  if (items.empty()) return;
  vo::CatalogCacheVO received;
  for (const PlayFab::CatalogItem& item : items) received.Items.emplace_back(item);
  UpdateItems(std::move(received));
  // Done here and not in the other overload, so that loading the cache doesn't write it back.
  CacheCatalogToDisk();
}

void CatalogService::UpdateItems(vo::CatalogCacheVO cache) {
  if (cache.Items.empty()) return;
  catalog.Items.clear();
  itemIndices.Clear();
  for (vo::ItemVO& item : cache.Items) {
    // Count() is read before the id is added, so it is the index that push_back fills next. With
    // the ids A, B, A, the first two get 0 and 1. The second A isn't added and replaces the item
    // at 0, so two items remain.
    const bool isNewId = itemIndices.TryAdd(item.ItemId, itemIndices.Count());
    if (isNewId)
      catalog.Items.push_back(std::move(item));
    else  // of several items with the same id, the last one counts
      catalog.Items[static_cast<std::size_t>(IndexOf(item.ItemId))] = std::move(item);
  }
  // Needs the complete catalog, as a bundle can contain items that come after it. The listeners
  // are called last, so that they find the new details.
  ProcessItemRewardsAndData();
  OnCatalogUpdated.CallListeners();
}

/// Fills `details` and petOfferPets from the catalog's items.
void CatalogService::ProcessItemRewardsAndData() {
  details.clear();
  petOfferPets.clear();
  for (const vo::ItemVO& item : catalog.Items) {
    details.push_back({.rewards = ProcessItemRewards(item),
                       .data = ReadCustomData<QIV::Items::CatalogItemDataVO>(item),
                       .pet = ReadCustomData<vo::PetData>(item),
                       .boost = ReadCustomData<vo::PreGameBoostCustomData>(item)});
    // The pointer stays valid because catalog.Items doesn't change until the next update, which
    // also refills this list.
    if (item.HasTag("PetOffer")) petOfferPets.push_back(&item);
  }
}

/// Returns what the player gets with the item: the contents of a bundle, or else the item itself.
std::vector<Reward> CatalogService::ProcessItemRewards(const vo::ItemVO& item) const {
  std::vector<Reward> rewards;
  if (!item.IsBundle) {
    // An id that isn't the name of an item type leaves the list empty.
    if (const ItemType type = ToItemType(item.ItemId); type != ItemType::Undefined)
      rewards.push_back({type, 1});
    return rewards;
  }
  for (const auto& [code, amount] : item.BundledVirtualCurrencies)
    if (const ItemType type = ToItemType(code); type != ItemType::Undefined)
      rewards.push_back({type, ClampToInt(amount)});
  for (const std::string& id : item.BundledItems) AddBundledItem(rewards, item, id);
  return rewards;
}

/// Adds the reward for one of the items in `bundle`. If this item is a bundle, too, adds its contents. A
/// bundle that contains an item three times lists its id three times. The item's reward is only added once,
/// with the amount 3.
void CatalogService::AddBundledItem(std::vector<Reward>& rewards, const vo::ItemVO& bundle,
                                    const std::string& itemId) const {
  // Uses GetItem and not DetailsOf, as `details` is still being filled at this point.
  const vo::ItemVO* item = GetItem(itemId);
  if (!item)
    return Engine::Log::Warning("The bundle " + bundle.ItemId + " contains " + itemId +
                                ", which is missing from the catalog");
  if (!item->BundledItems.empty()) {
    for (const std::string& innerId : item->BundledItems)
      AddUnlessListed(rewards, {ToItemType(innerId), CountInBundle(*item, innerId)});
  } else if (item->IsPet()) {
    // Nobody owns a pet twice, so the amount of its reward says instead which pet it is.
    const int petNumber = static_cast<int>(QIV::ItemTypeStringExtension::ToPetId(itemId));
    AddUnlessListed(rewards, {ItemType::Pet, petNumber, itemId});
  } else {
    // This runs once for each time the id is listed. With the ids X, X, X, each call builds the
    // same reward with the amount 3, and AddUnlessListed drops the second and the third.
    AddUnlessListed(rewards, {ToItemType(itemId), CountInBundle(bundle, itemId), itemId});
  }
}

void CatalogService::LoadCacheFromDisk() {
  // Parses into a local cache, so text that can't be parsed leaves the catalog as it was. The
  // exception makes CacheFile try its older copy. If that fails too, the catalog stays empty until
  // UpdateItems receives items.
  file.Read([this](std::string_view json) {
    vo::CatalogCacheVO cache;
    Engine::FromJsonText(cache, json);
    UpdateItems(std::move(cache));
  });
}

void CatalogService::CacheCatalogToDisk() { file.Write(Engine::ToJsonText(catalog)); }

}  // namespace com::kvib::qiv::service

namespace com::kvib::qiv::util::CatalogHelper {

using service::CatalogService;

namespace {
QIV::Reward BonusItemOfRarity(PetRarity rarity) {
  const std::vector<std::string>& itemIds = QIV::Backend::UserService::Instance().PetBonusItems.byRarity;
  const auto index = static_cast<std::size_t>(rarity);
  // The rarity is the position in the list. If the list is too short or still empty, the result is
  // an empty reward.
  if (index >= itemIds.size()) return {};
  return {QIV::ItemTypeStringExtension::ToItemType(itemIds[index]), 1, itemIds[index]};
}
}  // namespace

// An unknown id gives the rarity of a default PetData, not an error.
PetRarity GetPetRarity(std::string_view petItemId) {
  return CatalogService::Instance().GetPetItemData(petItemId).rarity;
}

QIV::Reward GetPetBonusItem(PetId pet) {
  return BonusItemOfRarity(GetPetRarity(QIV::Backend::Data::PetData::PetIdNames::Name(pet)));
}
// Takes the rarity from the pet itself, so unlike the overload above it doesn't need the catalog.
QIV::Reward GetPetBonusItem(const QIV::PetItem& pet) { return BonusItemOfRarity(pet.rarity); }

std::vector<PetId> GetPetIdsByRarity(PetRarity rarity) {
  const CatalogService& catalog = CatalogService::Instance();
  std::vector<PetId> pets;
  for (const vo::ItemVO& item : catalog.Items()) {
    if (!item.IsPet()) continue;
    const vo::PetData& pet = catalog.GetPetItemData(item.ItemId);
    // The id comes from the item's custom data, not from its ItemId.
    if (pet.rarity == rarity) pets.push_back(pet.id);
  }
  return pets;
}

// Finds the boost by the name of its enum value, which must therefore equal the item's id in the
// catalog. Otherwise the result is the default of PreGameBoostCustomData.
int GetAdditionalBubblesAmount(QIV::ItemType boost) {
  return CatalogService::Instance()
      .GetPreGameBoostData(Engine::NamesOf<QIV::ItemType>::Name(boost))
      .grantedInGamePlus;
}

}  // namespace com::kvib::qiv::util::CatalogHelper
