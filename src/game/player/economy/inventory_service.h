// What the player owns: the local mirror of the backend's inventory.
#pragma once
#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "game/player/cache_file.h"
#include "game/player/records/currency_vo.h"

namespace com::kvib::qiv::service {

/// Look-ups return null for what is missing. Returned pointers are valid until the next update.
class InventoryService : public Vexo::Singleton<InventoryService> {
 public:
  using PetId = QIV::Backend::Data::PetData::PetId;
  static constexpr const char* INVENTORY_FILE = "inventory_cache.dat";
  /// A salt for INVENTORY_FILE, not a secret. The setting "inventory_cache_password" can replace it.
  static constexpr const char* INVENTORY_CACHE_PASSWORD = "Hn5tB8xRq2WcK7vMz4LpD9gYs3FjU6aT";

  InventoryService();

  struct Update {
    bool updatedFromCache = false;
    bool itemUpdateOnly = false;  // the backend has sent no balances
  };
  EventList<Update> OnInventoryUpdated;
  /// Called before the cache is written, so that listeners can update the currencies in it.
  EventList<> OnInventoryCacheToDisk;

  /// Loads the cache. Only the first call counts.
  void Initialize();
  /// Whether the inventory contains everything that is needed to play offline.
  bool HasData() const;

  std::vector<vo::ItemVO>& Items() { return inventory.Items; }
  vo::ItemVO* GetItem(QIV::ItemType type);
  vo::ItemVO* GetItem(std::string_view itemId);
  vo::ItemVO* GetItemInstance(std::string_view itemInstanceId);
  std::optional<int> GetRemainingUses(QIV::ItemType type);
  /// Appends to the list.
  void GetItems(std::string_view itemClass, std::vector<const vo::ItemVO*>& list) const;
  int GetItemCount(std::string_view itemClass) const;
  bool ContainsItem(std::string_view itemId) { return !itemId.empty() && GetItem(itemId); }
  /// Returns `fallback` if the player has no pet.
  PetId GetLatestPurchasedPet(PetId fallback) const;

  vo::CurrencyVO* GetCurrency(std::string_view code);
  /// -1 when the player has no such currency.
  int GetCurrencyAmount(std::string_view code);
  /// Changes only the balance on this device. The listeners get itemUpdateOnly, so that LivesService doesn't
  /// recalculate the lives.
  void AddToCurrency(std::string_view code, std::int64_t amount);
  const QIV::Backend::VirtualCurrencyDetailEntry* GetVirtualCurrencyDetails(std::string_view code) const;
  const std::vector<vo::PetDropTableVO>* PetDropTables() const;

  /// The UpdateInventory functions replace all items and currencies.
  void UpdateInventory(const PlayFab::GetPlayerCombinedInfoResultPayload& info);
  void UpdateInventory(const PlayFab::GetUserInventoryResult& result);
  void UpdateInventory(vo::InventoryCacheVO cache);
  /// Updates the RemainingUses of known instances, and adds the others.
  void UpdateItems(const std::vector<PlayFab::ItemInstance>& instances);
  /// Returns `usesOnBackend` minus the uses that wait in the action queue, as the backend doesn't know of
  /// them yet. Returns -1 if the item's uses aren't counted.
  static int SubtractQueuedUses(std::string_view itemInstanceId, int usesOnBackend);
  void UpdatePetDropTables(std::vector<vo::PetDropTableVO> tables);
  void UpdateVirtualCurrencyDetails(QIV::Backend::VirtualCurrencyDetails details);
  /// Removes the item if it has no uses left.
  void CleanupItemInstance(std::string_view itemInstanceId);
  /// Removes items and currencies; currency details and drop tables stay.
  void Clear();
  /// Clears the inventory and deletes its file. Called when the player changes to another account.
  void ClearAndDeleteCache();

  void LoadCacheFromDisk();
  /// Writes the inventory to its file. If that fails, tries again later, as the old file still contains what
  /// the player has spent.
  void CacheToDisk();
  /// Writes the cache at the end of the frame. Called at every change of items, balances and lives, so that
  /// the game still shows them if it is started offline after a crash.
  void CacheToDiskDeferred();

 private:
  void ReplaceItemsAndCurrencies(const std::vector<PlayFab::ItemInstance>& items,
                                 const Vexo::PairList<int>& amounts,
                                 const Vexo::PairList<PlayFab::VirtualCurrencyRechargeTime>& rechargeTimes);
  void RunScheduledCaching();

  bool initialized = false, isCachingScheduled = false, isRetryScheduled = false;
  vo::InventoryCacheVO inventory;
  QIV::Backend::CacheFile file;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::InventoryService;
}
