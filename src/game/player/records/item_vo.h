// Items in the catalog and in the player's inventory, and the custom data that the catalog adds to them.
#pragma once
#include "game/core/ids/item_type.h"
#include "game/core/ids/pet_id.h"
#include "game/core/ids/pet_rarity.h"
#include "game/player/records/play_fab_models.h"
#include "game/util/date_time.h"

namespace com::kvib::qiv::vo {

/// How the cache files hold an ItemVO: each map as two parallel lists.
struct StoredItemVO {
  static void Describe(Engine::Description<StoredItemVO>& d);
  std::vector<std::string> virtualCurrencyKeysForSerialization;
  std::vector<std::uint32_t> virtualCurrencyValuesForSerialization;
  std::vector<std::string> bundledVirtualCurrencyKeysForSerialization;
  std::vector<std::uint32_t> bundledVirtualCurrencyValuesForSerialization;
  std::vector<std::string> instanceCustomDataKeysForSerialization, instanceCustomDataValuesForSerialization;
  std::string purchaseDateForSerialization, ItemId, ItemClass;
  std::vector<std::string> Tags;
  std::string ItemInstanceId;
  int RemainingUses = -1;
  std::string CatalogCustomData;
  std::optional<std::vector<std::string>> BundledItems;  // nullopt: no bundle
};

struct ItemVO {
  static constexpr std::string_view petClass = "PurchasablePet";

  ItemVO() = default;
  explicit ItemVO(std::string itemId) : ItemId(std::move(itemId)) {}
  explicit ItemVO(const PlayFab::CatalogItem& item);
  explicit ItemVO(const PlayFab::ItemInstance& instance);

  bool IsPet() const { return ItemClass == petClass; }
  bool HasTag(std::string_view tag) const;

  using Stored = StoredItemVO;
  Stored Save() const;
  /// Throws if a list of keys and its list of values differ in length.
  void Load(Stored stored);

  std::string ItemId, ItemClass;

  // Set for items in the catalog.
  std::vector<std::string> Tags;
  std::string CatalogCustomData;          // JSON
  bool IsBundle = false;                  // also true if it only holds currencies
  std::vector<std::string> BundledItems;  // repeats the id of an item that is included several times
  Vexo::PairList<std::uint32_t> VirtualCurrencyPrices, BundledVirtualCurrencies;  // by currency code

  // Set for items that the player owns.
  std::string ItemInstanceId;
  int RemainingUses = -1;  // -1: its uses are not counted
  Vexo::PairList<std::string> InstanceCustomData;
  std::optional<Vexo::DateTime> PurchaseDate;
};

/// The custom data of a pet in the catalog.
struct PetData {
  /// Keys of an owned pet's InstanceCustomData. CustomDataIslandIDKey comes from old versions of the game.
  static constexpr std::string_view CustomDataIslandIndexKey = "islandIndex",
                                    CustomDataIslandIDKey = "islandID";

  static void Describe(Engine::Description<PetData>& d);
  QIV::Backend::Data::PetData::PetRarity rarity{};
  QIV::Backend::Data::PetData::PetId id{};
  QIV::PetAnimalType animalType{};
  int level = 0;  // the level that unlocks the pet
  int islandID = 0;
};

struct PreGameBoostCustomData {
  static void Describe(Engine::Description<PreGameBoostCustomData>& d);
  int grantedInGamePlus = 0, inventoryLimit = 0;
  bool grantableByClient = false;
};

struct CatalogCacheVO {
  static void Describe(Engine::Description<CatalogCacheVO>& d);
  std::vector<ItemVO> Items;
};

}  // namespace com::kvib::qiv::vo

namespace QIV::Items {

/// The custom data of any item in the catalog.
struct CatalogItemDataVO {
  static void Describe(Engine::Description<CatalogItemDataVO>& d);
  int inventoryLimit = 0;  // 0: no limit
  bool grantableByClient = false;
  int intValue = 0;  // the meaning of this and stringValue depends on the item
  std::string stringValue;
  bool basic = false, promotion = false;
  std::string banner;
  bool durableIAP = false;  // bought once, for real money
};

}  // namespace QIV::Items

namespace QIV {
using com::kvib::qiv::vo::ItemVO;
using com::kvib::qiv::vo::PetData;
}  // namespace QIV
