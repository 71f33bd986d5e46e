// What the embedded backend keeps of one player.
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

/// Of an answer with stored texts: those that are damaged come with "\uFFFD", since else the player could
/// never log in again.
inline std::string ToText(const Json& answer) {
  return answer.dump(-1, ' ', /*ensure_ascii=*/false, Json::error_handler_t::replace);
}

/// A view of the database at one moment, within the transaction of a call. What a rule forbids throws
/// Refusal.
class Account {
 public:
  static constexpr int largestBalance = 1'000'000'000;

  Account(Engine::Database& database, const Title& title, std::int64_t now, std::int64_t number)
      : database(database), title(title), now(now), number(number) {}
  /// With the deposits.
  static Account Make(Engine::Database& database, const Title& title, std::int64_t now);

  /// Its key in the tables.
  std::int64_t Number() const { return number; }
  /// Its id for the game.
  std::string PlayFabId() const;
  /// Empty when none is linked.
  std::string FacebookId() const;

  /// With what has recharged meanwhile.
  int Balance(std::string_view code) const;
  /// The way to the next recharge begins when the balance falls below the maximum; else it goes on.
  void SetBalance(std::string_view code, int amount) { SetBalance(code, amount, now); }
  /// For one that the game has changed earlier.
  void SetBalance(std::string_view code, int amount, std::int64_t changedAt);
  /// Writes down what has recharged, so that a clock that is put back later neither takes it away nor holds
  /// up the next.
  void KeepRecharged();
  /// When it was last set, granted or paid with; what recharges doesn't count. 0 when that isn't known.
  std::int64_t ChangedAt(std::string_view code) const;
  /// What recharges is only filled up to its maximum.
  void Add(std::string_view code, int amount);
  /// False, and nothing is taken, when the balance is too low.
  bool Pay(std::string_view code, int amount);

  bool Owns(std::string_view itemId) const;
  /// Of a stack.
  int Uses(std::string_view itemId) const;
  /// The item with all that it contains. Returns the instances that are new or have changed.
  Json Grant(const CatalogItem& item, int count = 1);
  /// Returns the uses that remain; the instance goes with its last one.
  int Consume(std::string_view instanceId, int count);
  /// Keys that aren't named keep their values.
  void SetCustomData(std::string_view instanceId, const Json& data);

  std::optional<std::string> Data(std::string_view key) const;
  void SetData(std::string_view key, std::string_view value);
  void RemoveData(std::string_view key);
  /// The list of {"name":[…]} under one of the backend's own keys.
  Json DataList(std::string_view key, const char* name) const;
  /// Returns the whole record.
  Json SetDataList(std::string_view key, const char* name, Json list);

  /// Inventory, VirtualCurrency and VirtualCurrencyRechargeTimes.
  Json InventoryResult() const;
  /// An InfoResultPayload with all its blocks.
  Json CombinedInfo() const;

 private:
  struct Recharged {
    int amount;
    std::int64_t since;  // when the way to the next recharge began
  };
  const Currency& NeedCurrency(std::string_view code) const;
  Recharged BalanceNow(const Currency& currency) const;
  void AddToInventory(const CatalogItem& item, int count, std::vector<std::int64_t>& touched);
  Json InstanceJson(const Engine::Database::Rows& row) const;

  Engine::Database& database;
  const Title& title;
  const std::int64_t now;  // UTC milliseconds
  const std::int64_t number;
};

}  // namespace Platform::Backend
