/*
 * Keeps the player's items and currencies in one cache record in memory and mirrors it to a file.
 * Initialize fills the record from that file, and backend results later replace its items and
 * currencies or update single instances. These backend updates ask for a deferred write, which
 * gathers the changes of a frame into one. Just before a write, listeners put their latest
 * balances into the record, and a failed write is tried again. Uses that still wait in the action
 * queue are subtracted from the backend's counts, so that a consumed item doesn't reappear.
 */
#include "game/player/economy/inventory_service.h"

#include <algorithm>
#include <climits>

#include "engine/describe/json.h"
#include "game/backend/actions/item_actions.h"
#include "game/backend/queue/action_service.h"
#include "game/core/listeners/delayed_event_caller.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"

namespace com::kvib::qiv::service {

namespace {
constexpr float secondsBetweenTriesToSave = 10;

/// The first element whose `field` equals `text`, or null.
template <class List, class Field>
auto* FindByText(List& list, Field field, std::string_view text) {
  // A linear search, so the list's order decides between duplicates. The result points into the
  // list itself and dangles once the list grows, shrinks or is replaced.
  const auto found = std::ranges::find(list, text, field);
  return found == list.end() ? nullptr : &*found;
}

/// How often the player can still use the item; -1 if its uses aren't counted. The backend doesn't know yet
/// of uses that wait in the action queue.
int RemainingUsesOf(const PlayFab::ItemInstance& instance) {
  if (!instance.RemainingUses) return -1;
  return InventoryService::SubtractQueuedUses(instance.ItemInstanceId, *instance.RemainingUses);
}

/// False if the date of one of the purchases is unknown.
bool WasPurchasedAfter(const vo::ItemVO& item, const vo::ItemVO& other) {
  return item.PurchaseDate && other.PurchaseDate && *item.PurchaseDate > *other.PurchaseDate;
}
}  // namespace

InventoryService::InventoryService()
    : file(INVENTORY_FILE, {"inventory_cache_password", INVENTORY_CACHE_PASSWORD},
           "Was not able to load the inventory cache ") {}

void InventoryService::Initialize() {
  if (initialized) return;
  // Set before loading, because CacheToDiskDeferred does nothing until then. This way, a change
  // made by a listener during the load is already saved, while a change before Initialize can't
  // schedule a write over a file that hasn't been read yet.
  initialized = true;
  LoadCacheFromDisk();
}

bool InventoryService::HasData() const {
  // Owning no items is fine, but there must be at least one currency. The drop tables and currency
  // details only have to be present; their contents aren't checked.
  return inventory.PetDropTables && inventory.VirtualCurrencyDetails && !inventory.Currencies.empty();
}

vo::ItemVO* InventoryService::GetItem(QIV::ItemType type) {
  namespace Types = QIV::ItemTypeStringExtension;
  // Without this check, the search below would return the first item whose id ToItemType maps to
  // Undefined.
  if (type == QIV::ItemType::Undefined) return nullptr;
  if (type == QIV::ItemType::PetShopReroll)  // ToItemType never returns this type
    return GetItem(Types::ToPlayfabString(type));
  const auto isOfType = [&](const vo::ItemVO& item) { return Types::ToItemType(item.ItemId) == type; };
  const auto found = std::ranges::find_if(inventory.Items, isOfType);
  return found == inventory.Items.end() ? nullptr : &*found;
}

vo::ItemVO* InventoryService::GetItem(std::string_view itemId) {
  return FindByText(inventory.Items, &vo::ItemVO::ItemId, itemId);
}

vo::ItemVO* InventoryService::GetItemInstance(std::string_view itemInstanceId) {
  return FindByText(inventory.Items, &vo::ItemVO::ItemInstanceId, itemInstanceId);
}

std::optional<int> InventoryService::GetRemainingUses(QIV::ItemType type) {
  const vo::ItemVO* item = GetItem(type);
  // Tells apart three cases: nullopt if the player doesn't own the item, -1 if its uses aren't
  // counted, otherwise the number left. Only the first instance of the type is read; several
  // instances aren't added up.
  return item ? std::optional(item->RemainingUses) : std::nullopt;
}

void InventoryService::GetItems(std::string_view itemClass, std::vector<const vo::ItemVO*>& list) const {
  for (const vo::ItemVO& item : inventory.Items)
    if (item.ItemClass == itemClass) list.push_back(&item);
}

int InventoryService::GetItemCount(std::string_view itemClass) const {
  // Counts instances, not uses: one instance with 5 remaining uses adds 1.
  return static_cast<int>(std::ranges::count(inventory.Items, itemClass, &vo::ItemVO::ItemClass));
}

InventoryService::PetId InventoryService::GetLatestPurchasedPet(PetId fallback) const {
  const vo::ItemVO* latest = nullptr;
  for (const vo::ItemVO& item : inventory.Items) {
    if (!item.IsPet()) continue;
    // The comparison is strict, so of two pets with the same purchase date, the one earlier in the
    // list stays.
    if (!latest || WasPurchasedAfter(item, *latest)) latest = &item;
  }
  return latest ? QIV::ItemTypeStringExtension::ToPetId(latest->ItemId) : fallback;
}

vo::CurrencyVO* InventoryService::GetCurrency(std::string_view code) {
  return FindByText(inventory.Currencies, &vo::CurrencyVO::Id, code);
}

int InventoryService::GetCurrencyAmount(std::string_view code) {
  const vo::CurrencyVO* currency = GetCurrency(code);
  return currency ? currency->Amount : -1;
}

void InventoryService::AddToCurrency(std::string_view code, std::int64_t amount) {
  vo::CurrencyVO* currency = GetCurrency(code);
  if (!currency) return;
  // The sum is formed in 64 bits, so a large balance stops at INT_MAX instead of overflowing int.
  // The lower limit is 0: with a balance of 30, an amount of -50 leaves 0, not -20.
  currency->Amount = static_cast<int>(std::clamp<std::int64_t>(currency->Amount + amount, 0, INT_MAX));
  CacheToDiskDeferred();
  OnInventoryUpdated.CallListeners({.itemUpdateOnly = true});
}

const QIV::Backend::VirtualCurrencyDetailEntry* InventoryService::GetVirtualCurrencyDetails(
    std::string_view code) const {
  if (!inventory.VirtualCurrencyDetails) return nullptr;
  return FindByText(inventory.VirtualCurrencyDetails->VirtualCurrencies,
                    &QIV::Backend::VirtualCurrencyDetailEntry::CurrencyCode, code);
}

const std::vector<vo::PetDropTableVO>* InventoryService::PetDropTables() const {
  // Null means that no tables have been received or loaded yet, which differs from an empty list.
  return inventory.PetDropTables ? &*inventory.PetDropTables : nullptr;
}

void InventoryService::UpdateInventory(const PlayFab::GetPlayerCombinedInfoResultPayload& info) {
  ReplaceItemsAndCurrencies(info.UserInventory, info.UserVirtualCurrency,
                            info.UserVirtualCurrencyRechargeTimes);
}

void InventoryService::UpdateInventory(const PlayFab::GetUserInventoryResult& result) {
  ReplaceItemsAndCurrencies(result.Inventory, result.VirtualCurrency, result.VirtualCurrencyRechargeTimes);
}

void InventoryService::UpdateInventory(vo::InventoryCacheVO cache) {
  // Replaces the whole record, including drop tables and currency details, which the other
  // overloads leave alone. No write is scheduled here.
  inventory = std::move(cache);
  OnInventoryUpdated.CallListeners({.updatedFromCache = true});
}

void InventoryService::ReplaceItemsAndCurrencies(
    const std::vector<PlayFab::ItemInstance>& items, const Vexo::PairList<int>& amounts,
    const Vexo::PairList<PlayFab::VirtualCurrencyRechargeTime>& rechargeTimes) {
  Clear();
  for (const PlayFab::ItemInstance& instance : items) {
    vo::ItemVO& item = inventory.Items.emplace_back(instance);
    // Overwrites the backend's count, which may still include uses that wait in the queue.
    item.RemainingUses = RemainingUsesOf(instance);
  }
  for (const auto& [code, amount] : amounts) {
    vo::CurrencyVO currency{.Id = code, .Amount = amount};
    // A currency without an entry in the recharge times keeps the default recharge values of
    // CurrencyVO.
    if (const auto* recharge = Vexo::FindValue(rechargeTimes, code)) {
      currency.RechargeMax = recharge->RechargeMax;
      currency.SecondsToRecharge = recharge->SecondsToRecharge;
    }
    inventory.Currencies.push_back(std::move(currency));
  }
  CacheToDiskDeferred();
  OnInventoryUpdated.CallListeners({});
}

void InventoryService::UpdateItems(const std::vector<PlayFab::ItemInstance>& instances) {
  // Instances that aren't in the list stay untouched, so a partial result is enough here, unlike
  // in ReplaceItemsAndCurrencies.
  for (const PlayFab::ItemInstance& instance : instances) {
    if (vo::ItemVO* known = GetItemInstance(instance.ItemInstanceId))
      known->RemainingUses = RemainingUsesOf(instance);
    else
      inventory.Items.emplace_back(instance);
  }
  CacheToDiskDeferred();
  OnInventoryUpdated.CallListeners({.itemUpdateOnly = true});
}

int InventoryService::SubtractQueuedUses(std::string_view itemInstanceId, int usesOnBackend) {
  int usesLeft = usesOnBackend;
  // Each waiting consumption takes at most what is left. With 5 uses on the backend and queued
  // amounts of 2 and 4, 5 becomes 3 and then 0, not -1, which would mean uncounted. The test for
  // usesLeft > 0 lets an incoming -1 pass through unchanged and keeps the upper limit of clamp
  // from falling below its lower one. A negative queued amount counts as 0.
  for (const auto* consumption : ActionService::Instance().Waiting<QIV::Backend::PlayFabConsumeItemAction>())
    if (consumption->Record().itemInstance == itemInstanceId && usesLeft > 0)
      usesLeft -= std::clamp(consumption->Record().amount, 0, usesLeft);
  return usesLeft;
}

void InventoryService::UpdatePetDropTables(std::vector<vo::PetDropTableVO> tables) {
  inventory.PetDropTables = std::move(tables);
  CacheToDiskDeferred();
}

void InventoryService::UpdateVirtualCurrencyDetails(QIV::Backend::VirtualCurrencyDetails details) {
  inventory.VirtualCurrencyDetails = std::move(details);
  CacheToDiskDeferred();
}

void InventoryService::CleanupItemInstance(std::string_view itemInstanceId) {
  const auto found = std::ranges::find(inventory.Items, itemInstanceId, &vo::ItemVO::ItemInstanceId);
  if (found != inventory.Items.end() && found->RemainingUses < 1) inventory.Items.erase(found);
  CacheToDiskDeferred();
}

void InventoryService::Clear() {
  inventory.Items.clear();
  inventory.Currencies.clear();
}

void InventoryService::ClearAndDeleteCache() {
  Clear();
  file.Delete();
}

void InventoryService::LoadCacheFromDisk() {
  Clear();
  const auto result = file.Read([this](std::string_view json) {
    // Parsed into a local record first, so that an exception halfway through the JSON can't leave
    // a partly filled inventory.
    vo::InventoryCacheVO cache;
    Engine::FromJsonText(cache, json);
    UpdateInventory(std::move(cache));
  });
  // Read also catches exceptions of the listeners that UpdateInventory calls, and then returns Damaged. By
  // then, the inventory is already filled.
  if (result == QIV::Backend::CacheFile::ReadResult::Damaged) Clear();
}

void InventoryService::CacheToDisk() {
  // Reset before the listeners run. A change that a listener makes through CacheToDiskDeferred can
  // then schedule another write, and a deferred call that is still pending finds the flag cleared
  // and skips its own.
  isCachingScheduled = false;
  OnInventoryCacheToDisk.CallListeners();  // the listeners copy balances and lives into `inventory`
  const bool isWritten = file.Write(Engine::ToJsonText(inventory));
  // At most one retry waits at a time, however many writes fail in between.
  if (isWritten || isRetryScheduled) return;
  isRetryScheduled = true;
  const auto tryAgain = [this] {
    // Cleared before the new attempt, so that another failure can schedule the next retry. The
    // retry writes the inventory as it is then, not as it was when the write failed.
    isRetryScheduled = false;
    CacheToDisk();
  };
  Vexo::ServiceLocator::GetRoutineService()->ExecuteWithDelay(tryAgain, secondsBetweenTriesToSave);
}

void InventoryService::CacheToDiskDeferred() {
  if (!initialized || isCachingScheduled) return;
  // Further calls return early until the write has run: three changes in one frame cause one
  // write, which contains all three.
  isCachingScheduled = true;
  Vexo::DelayedEventCaller::CallMeDelayed(Engine::Listen<&InventoryService::RunScheduledCaching>(this),
                                          /*frameDelay=*/0, /*inLatePhase=*/true);
}

/// Does nothing if CacheToDisk has been called in the meantime.
void InventoryService::RunScheduledCaching() {
  if (isCachingScheduled) CacheToDisk();
}

}  // namespace com::kvib::qiv::service
