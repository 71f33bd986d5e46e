// The catalog: all items and bundles that the game can sell or grant.
#pragma once
#include "game/collections/dictionary.h"
#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "game/player/cache_file.h"
#include "game/player/records/item_vo.h"
#include "game/player/records/shop_records.h"

namespace com::kvib::qiv::service {

/// Look-ups return null or a default record for an unknown id. Returned pointers and references are valid
/// until the next update.
class CatalogService : public Vexo::Singleton<CatalogService> {
 public:
  static constexpr const char* CATALOG_FILE = "catalog_cache.dat";
  /// A salt for CATALOG_FILE, not a secret. The setting "catalog_cache_password" can replace it.
  static constexpr const char* CATALOG_CACHE_PASSWORD = "Zc3rV6nEy9QkM2hWt7BxS5dLg8PuJ4oR";

  CatalogService();

  EventList<> OnCatalogUpdated;

  /// Loads the cache. Only the first call counts.
  void Initialize();

  bool HasItems() const { return !catalog.Items.empty(); }
  /// The items in the backend's order.
  const std::vector<vo::ItemVO>& Items() const { return catalog.Items; }
  /// The items tagged "PetOffer".
  const std::vector<const vo::ItemVO*>& PetOfferItems() const { return petOfferPets; }
  const vo::ItemVO* GetItem(std::string_view itemId) const;
  /// What the player gets: the item itself, or the contents of a bundle.
  const std::vector<QIV::Reward>* GetItemRewards(std::string_view itemId) const;
  /// The id of the first pet in the item's bundle; empty when there is none.
  std::string_view GetPetItemReward(std::string_view itemId) const;
  /// True only for an item with exactly one price.
  bool TryGetItemPrice(std::string_view itemId, int& price) const;
  const QIV::Items::CatalogItemDataVO& GetItemData(std::string_view itemId) const;
  const vo::PetData& GetPetItemData(std::string_view itemId) const;
  const vo::PreGameBoostCustomData& GetPreGameBoostData(std::string_view itemId) const;
  const vo::ItemVO* GetPetItemByUnlockLevel(int level) const;

  /// Replaces the catalog. An empty list changes nothing.
  void UpdateItems(const std::vector<PlayFab::CatalogItem>& items);  // also writes the cache file
  void UpdateItems(vo::CatalogCacheVO cache);
  void LoadCacheFromDisk();
  void CacheCatalogToDisk();

 private:
  /// The rewards and the parsed custom data of an item in the catalog.
  struct Details {
    std::vector<QIV::Reward> rewards;
    QIV::Items::CatalogItemDataVO data;
    vo::PetData pet;
    vo::PreGameBoostCustomData boost;
  };
  int IndexOf(std::string_view itemId) const;
  const Details& DetailsOf(std::string_view itemId) const;
  void ProcessItemRewardsAndData();
  std::vector<QIV::Reward> ProcessItemRewards(const vo::ItemVO& item) const;
  void AddBundledItem(std::vector<QIV::Reward>& rewards, const vo::ItemVO& bundle,
                      const std::string& itemId) const;

  bool initialized = false;
  vo::CatalogCacheVO catalog;
  std::vector<Details> details;  // in the same order as catalog.Items
  Vexo::GCFree::Dictionary<std::string, int> itemIndices;
  std::vector<const vo::ItemVO*> petOfferPets;
  QIV::Backend::CacheFile file;
};

}  // namespace com::kvib::qiv::service

namespace com::kvib::qiv::util::CatalogHelper {

using QIV::Backend::Data::PetData::PetId;
using QIV::Backend::Data::PetData::PetRarity;

/// Returns Common for a pet that the catalog lacks.
PetRarity GetPetRarity(std::string_view petItemId);
/// The bonus item that the pet brings into a level. It depends on the pet's rarity, and is empty when title
/// data has none.
QIV::Reward GetPetBonusItem(PetId pet);
QIV::Reward GetPetBonusItem(const QIV::PetItem& pet);
std::vector<PetId> GetPetIdsByRarity(PetRarity rarity);
int GetAdditionalBubblesAmount(QIV::ItemType boost);

}  // namespace com::kvib::qiv::util::CatalogHelper

namespace QIV {
using com::kvib::qiv::service::CatalogService;
namespace CatalogHelper = com::kvib::qiv::util::CatalogHelper;
}  // namespace QIV
