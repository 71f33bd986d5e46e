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

int CatalogAmount(std::uint32_t amount) { return static_cast<int>(std::min<std::uint32_t>(amount, INT_MAX)); }

int PiecesInBundle(const vo::ItemVO& bundle, const std::string& itemId) {
  return static_cast<int>(std::ranges::count(bundle.BundledItems, itemId));
}

/// Returns an empty record if the custom data can't be read, so that the other items are still loaded.
template <class Record>
Record ReadCustomData(const vo::ItemVO& item) {
  if (item.CatalogCustomData.empty()) return {};
  try {
    Record record;
    Engine::FromJsonText(record, item.CatalogCustomData);
    return record;
  } catch (const std::exception& fault) {
    Engine::Log::Warning("The custom data of " + item.ItemId + " can't be read: " + fault.what());
    return {};
  }
}

}  // namespace

CatalogService::CatalogService()
    : file(CATALOG_FILE, {"catalog_cache_password", CATALOG_CACHE_PASSWORD},
           "Was not able to load the catalog cache ") {}

void CatalogService::Initialize() {
  if (!std::exchange(initialized, true)) LoadCacheFromDisk();
}

int CatalogService::PositionOf(std::string_view itemId) const {
  int position = 0;
  return positions.TryGetValue(itemId, position) ? position : -1;
}

const CatalogService::Details& CatalogService::DetailsOf(std::string_view itemId) const {
  static const Details none;
  const int position = PositionOf(itemId);
  return position < 0 ? none : details[static_cast<std::size_t>(position)];
}

const vo::ItemVO* CatalogService::GetItem(std::string_view itemId) const {
  const int position = PositionOf(itemId);
  return position < 0 ? nullptr : &catalog.Items[static_cast<std::size_t>(position)];
}

const std::vector<Reward>* CatalogService::GetItemRewards(std::string_view itemId) const {
  return GetItem(itemId) ? &DetailsOf(itemId).rewards : nullptr;
}

std::string_view CatalogService::GetPetItemReward(std::string_view itemId) const {
  for (const Reward& reward : DetailsOf(itemId).rewards)
    if (reward.itemType == ItemType::Pet) return reward.itemId;
  return {};
}

bool CatalogService::TryGetItemPrice(std::string_view itemId, int& price) const {
  const vo::ItemVO* item = GetItem(itemId);
  const bool hasOnePrice = item && item->VirtualCurrencyPrices.size() == 1;
  price = hasOnePrice ? CatalogAmount(item->VirtualCurrencyPrices.front().second) : 0;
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
  if (items.empty()) return;
  vo::CatalogCacheVO received;
  for (const PlayFab::CatalogItem& item : items) received.Items.emplace_back(item);
  UpdateItems(std::move(received));
  CacheCatalogToDisk();
}

void CatalogService::UpdateItems(vo::CatalogCacheVO cache) {
  if (cache.Items.empty()) return;
  catalog.Items.clear();
  positions.Clear();
  for (vo::ItemVO& item : cache.Items) {
    if (positions.TryAdd(item.ItemId, positions.Count()))
      catalog.Items.push_back(std::move(item));
    else
      catalog.Items[static_cast<std::size_t>(PositionOf(item.ItemId))] = std::move(item);
  }
  ProcessItemRewardsAndData();
  OnCatalogUpdated.CallListeners();
}

void CatalogService::ProcessItemRewardsAndData() {
  details.clear();
  petOfferPets.clear();
  for (const vo::ItemVO& item : catalog.Items) {
    details.push_back({.rewards = ProcessItemRewards(item),
                       .data = ReadCustomData<QIV::Items::CatalogItemDataVO>(item),
                       .pet = ReadCustomData<vo::PetData>(item),
                       .boost = ReadCustomData<vo::PreGameBoostCustomData>(item)});
    if (item.HasTag("PetOffer")) petOfferPets.push_back(&item);
  }
}

std::vector<Reward> CatalogService::ProcessItemRewards(const vo::ItemVO& item) const {
  std::vector<Reward> rewards;
  const auto add = [&](Reward reward) {
    if (reward.amount >= 1 && reward.itemType != ItemType::Undefined &&
        std::ranges::count(rewards, reward) == 0)
      rewards.push_back(std::move(reward));
  };
  if (!item.IsBundle) {
    add({ToItemType(item.ItemId), 1});
    return rewards;
  }
  for (const auto& [code, amount] : item.BundledVirtualCurrencies)
    if (const ItemType type = ToItemType(code); type != ItemType::Undefined)
      rewards.push_back({type, CatalogAmount(amount)});
  for (const std::string& id : item.BundledItems) {
    const vo::ItemVO* inner = GetItem(id);
    if (!inner)
      Engine::Log::Warning("The bundle " + item.ItemId + " contains " + id +
                           ", which is missing from the catalog");
    else if (!inner->BundledItems.empty())
      for (const std::string& innerId : inner->BundledItems)
        add({ToItemType(innerId), PiecesInBundle(*inner, innerId)});
    else if (inner->IsPet())
      add({ItemType::Pet, static_cast<int>(QIV::ItemTypeStringExtension::ToPetId(id)), id});
    else
      add({ToItemType(id), PiecesInBundle(item, id), id});
  }
  return rewards;
}

void CatalogService::LoadCacheFromDisk() {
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
  const std::vector<std::string>& byRarity = QIV::Backend::UserService::Instance().PetBonusItems.byRarity;
  const auto index = static_cast<std::size_t>(rarity);
  if (index >= byRarity.size()) return {};
  return {QIV::ItemTypeStringExtension::ToItemType(byRarity[index]), 1, byRarity[index]};
}
}  // namespace

PetRarity GetPetRarity(std::string_view petItemId) {
  return CatalogService::Instance().GetPetItemData(petItemId).rarity;
}

QIV::Reward GetPetBonusItem(PetId pet) {
  return BonusItemOfRarity(GetPetRarity(QIV::Backend::Data::PetData::PetIdNames::Name(pet)));
}
QIV::Reward GetPetBonusItem(const QIV::PetItem& pet) { return BonusItemOfRarity(pet.rarity); }

std::vector<PetId> GetPetIdsByRarity(PetRarity rarity) {
  const CatalogService& catalog = CatalogService::Instance();
  std::vector<PetId> pets;
  for (const vo::ItemVO& item : catalog.Items())
    if (const vo::PetData& pet = catalog.GetPetItemData(item.ItemId); item.IsPet() && pet.rarity == rarity)
      pets.push_back(pet.id);
  return pets;
}

int GetAdditionalBubblesAmount(QIV::ItemType boost) {
  return CatalogService::Instance()
      .GetPreGameBoostData(Engine::NamesOf<QIV::ItemType>::Name(boost))
      .grantedInGamePlus;
}

}  // namespace com::kvib::qiv::util::CatalogHelper
