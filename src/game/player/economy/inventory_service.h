// What the player owns: the local mirror of the backend's inventory.
#pragma once
#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "game/player/cache_file.h"
#include "game/player/records/currency_vo.h"

namespace com::kvib::qiv::service {

/// Look-ups give none for what is missing. What they point to is good until the next update.
class InventoryService : public Vexo::Singleton<InventoryService> {
 public:
  using PetId = QIV::Backend::Data::PetData::PetId;
  static constexpr const char* INVENTORY_FILE = "inventory_cache.dat";
  /// Its salt, unless the setting "inventory_cache_password" names another.
  static constexpr const char* INVENTORY_CACHE_PASSWORD = "Hn5tB8xRq2WcK7vMz4LpD9gYs3FjU6aT";

  InventoryService();

  struct Update {
    bool updatedFromCache = false;
    bool itemUpdateOnly = false;  // the currencies are as they were
  };
  EventList<Update> OnInventoryUpdated;
  /// Before the cache is written: listeners put their state into the currencies.
  EventList<> OnInventoryCacheToDisk;

  /// Loads the cache. Only the first call counts.
  void Initialize();
  /// All is there that playing offline needs.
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
  PetId GetLatestPurchasedPet(PetId fallback) const;

  vo::CurrencyVO* GetCurrency(std::string_view code);
  /// -1 when the player has no such currency.
  int GetCurrencyAmount(std::string_view code);
  /// Here only. The listeners hear of it as of an item, so that the lives stay as they are.
  void AddToCurrency(std::string_view code, std::int64_t amount);
  const QIV::Backend::VirtualCurrencyDetailEntry* GetVirtualCurrencyDetails(std::string_view code) const;
  const std::vector<vo::PetDropTableVO>* PetDropTables() const;

  /// These replace all items and currencies.
  void UpdateInventory(const PlayFab::GetPlayerCombinedInfoResultPayload& info);
  void UpdateInventory(const PlayFab::GetUserInventoryResult& result);
  void UpdateInventory(vo::InventoryCacheVO cache);
  /// A known instance gets its new RemainingUses, any other is added.
  void UpdateItems(const std::vector<PlayFab::ItemInstance>& instances);
  /// The backend's count of an instance, less the uses that still wait in the queue. -1 stays.
  static int UsesLeft(std::string_view itemInstanceId, int usesOnBackend);
  void UpdatePetDropTables(std::vector<vo::PetDropTableVO> tables);
  void UpdateVirtualCurrencyDetails(QIV::Backend::VirtualCurrencyDetails details);
  /// Removes it when it has no use left.
  void CleanupItemInstance(std::string_view itemInstanceId);
  /// Details and drop tables stay.
  void Clear();
  /// For a change of account: the same, also on the disk.
  void Forget();

  void LoadCacheFromDisk();
  /// On a full disk it is tried again later: the file before may still hold what is spent.
  void CacheToDisk();
  /// At the end of the frame. Every change of items, balances and lives asks for it, so that a start without
  /// network shows them after a crash too.
  void CacheToDiskDeferred();

 private:
  void Replace(const std::vector<PlayFab::ItemInstance>& items, const Vexo::PairList<int>& amounts,
               const Vexo::PairList<PlayFab::VirtualCurrencyRechargeTime>& rechargeTimes);
  void LateUpdateCaching();

  bool initialized = false, cachingIsDue = false, triesAgain = false;
  vo::InventoryCacheVO inventory;
  QIV::Backend::CacheFile file;
};

}  // namespace com::kvib::qiv::service

namespace QIV {
using com::kvib::qiv::service::InventoryService;
}
