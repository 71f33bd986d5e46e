// Virtual currencies, and the inventory's cache file.
#pragma once
#include "game/player/records/item_vo.h"
#include "game/player/records/shop_records.h"

namespace QIV::Backend {

struct VirtualCurrencyDetailEntry {
  static void Describe(Engine::Description<VirtualCurrencyDetailEntry>& d);
  std::string CurrencyCode{}, DisplayName{};
  int InitialDeposit = 0;
  // A rate of 48, for example, gives one unit every 1,800 seconds (86,400 / 48).
  int RechargeRate = 0;  // per 24 hours
  int RechargeMax = 0;
};

struct VirtualCurrencyDetails {
  static void Describe(Engine::Description<VirtualCurrencyDetails>& d);
  std::vector<VirtualCurrencyDetailEntry> VirtualCurrencies;
};

}  // namespace QIV::Backend

namespace com::kvib::qiv::vo {

// The player's balance in one currency, together with its recharge. VirtualCurrencyDetailEntry
// describes the currency itself.
struct CurrencyVO {
  static void Describe(Engine::Description<CurrencyVO>& d);
  std::string Id;  // the currency code
  int Amount = 0, SecondsToRecharge = 0, RechargeMax = 0;
  std::int64_t NextGainTimestamp = 0, CountedAt = 0;  // LivesService writes them for the cache
};

struct InventoryCacheVO {
  static void Describe(Engine::Description<InventoryCacheVO>& d);
  std::vector<ItemVO> Items;
  // Being optional, it can tell details that are absent from details with an empty list. The type
  // needs its full name here, because the field has the same one.
  std::optional<QIV::Backend::VirtualCurrencyDetails> VirtualCurrencyDetails;
  std::vector<CurrencyVO> Currencies;
  // Empty until drop tables are set, which differs from a list without tables.
  std::optional<std::vector<PetDropTableVO>> PetDropTables;
};

}  // namespace com::kvib::qiv::vo
