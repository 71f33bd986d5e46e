// What the embedded backend stores about one player.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "engine/system/database.h"
#include "platform/backend/arguments.h"
#include "platform/backend/title.h"

namespace Platform::Backend {

/// Keys of the user data that only the backend writes.
constexpr std::string_view messagesKey = "Messages", rewardsKey = "Rewards",
                           dailyGrantKey = "LastDailyDiamondsGrantedTimestamp";

/// Serialises an answer. Replaces invalid bytes with "\uFFFD" instead of throwing. Otherwise a damaged text
/// could keep the player from logging in.
inline std::string ToText(const Json& answer) {
  return answer.dump(-1, ' ', /*ensure_ascii=*/false, Json::error_handler_t::replace);
}

/// One player's rows in the database, within a call's transaction. Forbidden changes throw Refusal.
class Account {
 public:
  static constexpr int maxBalance = 1'000'000'000;

  Account(Engine::Database& database, const Title& title, std::int64_t now, std::int64_t accountNumber)
      : database(database), title(title), now(now), accountNumber(accountNumber) {}
  /// Makes an account with the initial deposit of each currency.
  static Account Make(Engine::Database& database, const Title& title, std::int64_t now);

  /// The account's number in the database.
  std::int64_t Number() const { return accountNumber; }
  /// The id by which the game knows the account.
  std::string PlayFabId() const;
  /// Empty if the account isn't linked to Facebook.
  std::string FacebookId() const;

  /// Includes what has recharged since the balance was stored.
  int Balance(std::string_view currencyCode) const;
  /// Doesn't restart the recharge timer if it is already running.
  void SetBalance(std::string_view currencyCode, int amount) { SetBalance(currencyCode, amount, now); }
  /// Like the other SetBalance, for a change that the game made at the time `changedAt`.
  void SetBalance(std::string_view currencyCode, int amount, std::int64_t changedAt);
  /// Stores what has recharged, so that the player keeps it even if the clock is set back.
  void StoreRechargedBalances();
  /// When the balance last changed, other than by recharging. 0 when unknown.
  std::int64_t BalanceChangedAt(std::string_view currencyCode) const;
  /// If the currency recharges, this doesn't raise it above its maximum.
  void AddToBalance(std::string_view currencyCode, int amount);
  /// False, and nothing is taken, when the balance is too low.
  bool TryToPay(std::string_view currencyCode, int amount);

  bool Owns(std::string_view itemId) const;
  /// How many times the player can still use the item. 0 if the player doesn't have it.
  int UsesLeft(std::string_view itemId) const;
  /// Grants the item with all that it contains. Returns the instances that are new or have changed.
  Json Grant(const CatalogItem& item, int count = 1);
  /// Returns the uses that remain. Using the last one deletes the instance.
  int Consume(std::string_view instanceId, int count);
  /// Replaces the values whose keys are in `data`, and keeps the others.
  void MergeCustomData(std::string_view instanceId, const Json& data);

  std::optional<std::string> UserData(std::string_view key) const;
  void SetUserData(std::string_view key, std::string_view value);
  void RemoveUserData(std::string_view key);
  /// The list called `listName` in the JSON object under this key; empty when it is missing.
  Json UserDataList(std::string_view key, const char* listName) const;
  /// Replaces the list called `listName`. Returns the whole JSON object under this key.
  Json SetUserDataList(std::string_view key, const char* listName, Json list);

  /// Returns an object with Inventory, VirtualCurrency and VirtualCurrencyRechargeTimes.
  Json InventoryJson() const;
  /// Returns a complete InfoResultPayload: account, inventory, currencies, user data and title data.
  Json CombinedInfo() const;

 private:
  struct RechargedBalance {
    int amount;
    std::int64_t rechargingSince;  // when the current recharge period began
  };
  const Currency& RequireCurrency(std::string_view currencyCode) const;
  RechargedBalance BalanceNow(const Currency& currency) const;
  std::int64_t AddInstance(const CatalogItem& item, int count);
  void AddToInventory(const CatalogItem& item, int count, std::vector<std::int64_t>& changedInstances);
  Json InstanceJson(const Engine::Database::Rows& row) const;

  Engine::Database& database;
  const Title& title;
  const std::int64_t now;  // UTC milliseconds
  const std::int64_t accountNumber;
};

}  // namespace Platform::Backend
