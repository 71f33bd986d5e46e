#include "platform/backend/account.h"

#include <algorithm>
#include <charconv>

#include "engine/system/crypto.h"
#include "platform/backend/refusal.h"

namespace Platform::Backend {

namespace {

constexpr int maxUserDataKeys = 100;
constexpr std::size_t maxCustomDataLength = 2000;

/// How long it takes until the balance rises by one. A multiple of 1000, as the game counts the time until
/// the next life in whole seconds.
std::int64_t MillisecondsPerRecharge(const Currency& currency) {
  const std::int64_t seconds = millisecondsPerDay / 1000 / currency.rechargeRate;
  return seconds * 1000;
}

/// Converts the id of an item instance to its number. Returns 0 if the id is invalid.
std::int64_t InstanceNumber(std::string_view instanceId) {
  std::int64_t number = 0;
  std::from_chars(instanceId.data(), instanceId.data() + instanceId.size(), number);
  return std::to_string(number) == instanceId ? number : 0;
}

/// Empty when the text is damaged.
Json ParseStoredObject(std::string_view text) {
  Json object = Json::parse(text, nullptr, /*allow_exceptions=*/false);
  return object.is_object() ? object : Json::object();
}

[[noreturn]] void RefuseUnknownInstance() {
  throw Refusal(ErrorCode::ItemNotOwned, "The player has no such item instance");
}

}  // namespace

Account Account::Make(Engine::Database& database, const Title& title, std::int64_t now) {
  std::string id = Engine::Crypto::Hex(Engine::Crypto::RandomBytes(8));
  for (char& digit : id)  // to upper case
    if (digit >= 'a') digit = static_cast<char>(digit - 'a' + 'A');
  database.Run("INSERT INTO accounts (id, created) VALUES (?, ?)", id, now);
  const std::int64_t accountNumber = *database.Int("SELECT last_insert_rowid()");
  Account account(database, title, now, accountNumber);
  for (const Currency& currency : title.currencies)
    account.SetBalance(currency.code, currency.initialDeposit);
  // Store empty lists: they replace those that the game may still hold from another account.
  account.SetUserDataList(messagesKey, "messages", Json::array());
  account.SetUserDataList(rewardsKey, "rewards", Json::array());
  return account;
}

std::string Account::PlayFabId() const {
  return *database.Text("SELECT id FROM accounts WHERE number = ?", accountNumber);
}

std::string Account::FacebookId() const {
  return database.Text("SELECT id FROM links WHERE account = ? AND kind = 'facebook'", accountNumber)
      .value_or("");
}

int Account::Balance(std::string_view currencyCode) const {
  return BalanceNow(RequireCurrency(currencyCode)).amount;
}

void Account::SetBalance(std::string_view currencyCode, int amount, std::int64_t changedAt) {
  const std::int64_t rechargingSince = BalanceNow(RequireCurrency(currencyCode)).rechargingSince;
  database.Run("INSERT OR REPLACE INTO balances VALUES (?, ?, ?, ?, ?)", accountNumber, currencyCode, amount,
               rechargingSince, changedAt);
}

void Account::StoreRechargedBalances() {
  for (const Currency& currency : title.currencies) {
    if (currency.rechargeRate == 0) continue;
    const auto [amount, rechargingSince] = BalanceNow(currency);
    // Write only if the balance has recharged, or if its time is in the future because of a wrong clock.
    database.Run(
        "UPDATE balances SET amount = ?, since = ? "
        "WHERE account = ? AND code = ? AND (amount <> ? OR since > ?)",
        amount, rechargingSince, accountNumber, currency.code, amount, now);
  }
}

std::int64_t Account::BalanceChangedAt(std::string_view currencyCode) const {
  const auto changed =
      database.Int("SELECT changed FROM balances WHERE account = ? AND code = ?", accountNumber, currencyCode)
          .value_or(0);
  return changed > now ? 0 : changed;  // a time in the future comes from a wrong clock
}

void Account::AddToBalance(std::string_view currencyCode, int amount) {
  const Currency& currency = RequireCurrency(currencyCode);
  const int oldBalance = Balance(currencyCode);
  if (amount > maxBalance - oldBalance)
    throw Refusal(ErrorCode::LimitExceeded, "The balance would be too large");
  // Lives, for example, don't rise above their maximum. If they are above it already, they stay as they are.
  const int limit = currency.rechargeRate > 0 ? std::max(oldBalance, currency.rechargeMax) : maxBalance;
  SetBalance(currencyCode, std::min(oldBalance + amount, limit));
}

bool Account::TryToPay(std::string_view currencyCode, int amount) {
  const int balance = Balance(currencyCode);
  if (balance < amount) return false;
  SetBalance(currencyCode, balance - amount);
  return true;
}

bool Account::Owns(std::string_view itemId) const {
  return database.Int("SELECT 1 FROM items WHERE account = ? AND item = ?", accountNumber, itemId)
      .has_value();
}

int Account::UsesLeft(std::string_view itemId) const {
  return static_cast<int>(
      database.Int("SELECT uses FROM items WHERE account = ? AND item = ?", accountNumber, itemId)
          .value_or(0));
}

Json Account::Grant(const CatalogItem& item, int count) {
  std::vector<std::int64_t> changedInstances;
  AddToInventory(item, count, changedInstances);
  Json instances = Json::array();
  for (const std::int64_t instance : changedInstances) {
    auto row = database.Query("SELECT number, item, granted, uses, custom_data FROM items WHERE number = ?",
                              instance);
    if (row.Next()) instances.push_back(InstanceJson(row));
  }
  return instances;
}

int Account::Consume(std::string_view instanceId, int count) {
  const std::int64_t instance = InstanceNumber(instanceId);
  // Items that can't be used up, such as pets, have null here. They count as having no uses left.
  const auto uses = database.Int("SELECT ifnull(uses, 0) FROM items WHERE number = ? AND account = ?",
                                 instance, accountNumber);
  if (!uses) RefuseUnknownInstance();
  const std::int64_t remaining = *uses - count;
  if (remaining < 0) throw Refusal(ErrorCode::NoRemainingUses, "The item has too few uses left");
  if (remaining == 0)
    database.Run("DELETE FROM items WHERE number = ?", instance);
  else
    database.Run("UPDATE items SET uses = ? WHERE number = ?", remaining, instance);
  return static_cast<int>(remaining);
}

void Account::MergeCustomData(std::string_view instanceId, const Json& data) {
  const std::int64_t instance = InstanceNumber(instanceId);
  const auto stored =
      database.Text("SELECT ifnull(custom_data, '{}') FROM items WHERE number = ? AND account = ?", instance,
                    accountNumber);
  if (!stored) RefuseUnknownInstance();
  Json merged = ParseStoredObject(*stored);
  merged.update(data);
  const std::string text = merged.dump();
  if (text.size() > maxCustomDataLength)
    throw Refusal(ErrorCode::LimitExceeded, "The custom data is too large");
  database.Run("UPDATE items SET custom_data = ? WHERE number = ?", text, instance);
}

std::optional<std::string> Account::UserData(std::string_view key) const {
  return database.Text("SELECT value FROM user_data WHERE account = ? AND key = ?", accountNumber, key);
}

void Account::SetUserData(std::string_view key, std::string_view value) {
  if (database.Run("UPDATE user_data SET value = ? WHERE account = ? AND key = ?", value, accountNumber,
                   key) > 0)
    return;
  if (*database.Int("SELECT count(*) FROM user_data WHERE account = ?", accountNumber) >= maxUserDataKeys)
    throw Refusal(ErrorCode::LimitExceeded, "The user data has too many keys");
  database.Run("INSERT INTO user_data VALUES (?, ?, ?)", accountNumber, key, value);
}

void Account::RemoveUserData(std::string_view key) {
  database.Run("DELETE FROM user_data WHERE account = ? AND key = ?", accountNumber, key);
}

Json Account::UserDataList(std::string_view key, const char* listName) const {
  Json list = ParseStoredObject(UserData(key).value_or("{}"))[listName];
  return list.is_array() ? list : Json::array();
}

Json Account::SetUserDataList(std::string_view key, const char* listName, Json list) {
  Json record = Json::object();
  record[listName] = std::move(list);
  SetUserData(key, record.dump());
  return record;
}

Json Account::InventoryJson() const {
  Json items = Json::array(), balances = Json::object(), recharges = Json::object();
  for (auto rows = database.Query(
           "SELECT number, item, granted, uses, custom_data FROM items WHERE account = ? ORDER BY number",
           accountNumber);
       rows.Next();)
    items.push_back(InstanceJson(rows));
  for (const Currency& currency : title.currencies) {
    const auto [amount, rechargingSince] = BalanceNow(currency);
    balances[currency.code] = amount;
    if (currency.rechargeRate == 0) continue;
    // Round up, so that no life recharges in the game earlier than on the backend.
    const std::int64_t seconds = (rechargingSince + MillisecondsPerRecharge(currency) - now + 999) / 1000;
    recharges[currency.code] = {{"RechargeMax", currency.rechargeMax},
                                {"SecondsToRecharge", amount < currency.rechargeMax ? seconds : 0}};
  }
  Json result = Json::object();
  result["Inventory"] = std::move(items);
  result["VirtualCurrency"] = std::move(balances);
  result["VirtualCurrencyRechargeTimes"] = std::move(recharges);
  return result;
}

Json Account::CombinedInfo() const {
  Json accountInfo = {{"PlayFabId", PlayFabId()}};
  for (auto links = database.Query("SELECT kind, id FROM links WHERE account = ?", accountNumber);
       links.Next();) {
    const std::string kind = links.Text(0);
    if (kind == "android") accountInfo["AndroidDeviceInfo"]["AndroidDeviceId"] = links.Text(1);
    if (kind == "ios") accountInfo["IosDeviceInfo"]["IosDeviceId"] = links.Text(1);
    if (kind == "facebook") accountInfo["FacebookInfo"]["FacebookId"] = links.Text(1);
  }
  Json userData = Json::object(), titleData = Json::object(), inventory = InventoryJson();
  for (auto rows = database.Query("SELECT key, value FROM user_data WHERE account = ?", accountNumber);
       rows.Next();)
    userData[rows.Text(0)]["Value"] = rows.Text(1);
  for (auto& [key, text] : title.DataAt(now)) titleData[key] = std::move(text);

  Json info = Json::object();
  info["AccountInfo"] = std::move(accountInfo);
  info["UserInventory"] = std::move(inventory["Inventory"]);
  info["UserVirtualCurrency"] = std::move(inventory["VirtualCurrency"]);
  info["UserVirtualCurrencyRechargeTimes"] = std::move(inventory["VirtualCurrencyRechargeTimes"]);
  info["UserData"] = std::move(userData);
  info["TitleData"] = std::move(titleData);
  return info;
}

const Currency& Account::RequireCurrency(std::string_view currencyCode) const {
  const Currency* currency = title.FindCurrency(currencyCode);
  if (!currency) throw Refusal(ErrorCode::InvalidVirtualCurrency, "There is no such currency");
  return *currency;
}

/// Returns the stored balance and what has recharged since.
Account::RechargedBalance Account::BalanceNow(const Currency& currency) const {
  auto row = database.Query("SELECT amount, since FROM balances WHERE account = ? AND code = ?",
                            accountNumber, currency.code);
  if (!row.Next()) return {currency.initialDeposit, now};  // a currency that is newer than the account
  const int storedAmount = static_cast<int>(row.Int(0));
  if (currency.rechargeRate == 0 || storedAmount >= currency.rechargeMax) return {storedAmount, now};
  const std::int64_t periodStart = std::min(row.Int(1), now);  // not in the future, as the clock may be wrong
  const std::int64_t periodLength = MillisecondsPerRecharge(currency);
  const std::int64_t recharged = (now - periodStart) / periodLength;
  if (storedAmount + recharged >= currency.rechargeMax) return {currency.rechargeMax, now};
  // The current recharge period began when the last full one ended.
  return {storedAmount + static_cast<int>(recharged), periodStart + recharged * periodLength};
}

/// Adds one item without its contents. Returns the number of the instance, which may be an older one, as a
/// player has at most one instance of each item.
std::int64_t Account::AddInstance(const CatalogItem& item, int count) {
  if (!Owns(item.id))
    database.Run("INSERT INTO items (account, item, granted) VALUES (?, ?, ?)", accountNumber, item.id, now);
  const std::int64_t instance =
      *database.Int("SELECT number FROM items WHERE account = ? AND item = ?", accountNumber, item.id);
  if (item.kind == CatalogItem::Kind::Stack)
    database.Run("UPDATE items SET uses = min(ifnull(uses, 0) + ?, ?) WHERE number = ?", count, maxBalance,
                 instance);
  return instance;
}

/// Adds the item and all that it contains. Most bundles aren't stored themselves, only their contents. The
/// numbers of new and changed instances are added to `changedInstances`.
void Account::AddToInventory(const CatalogItem& item, int count,
                             std::vector<std::int64_t>& changedInstances) {
  using Kind = CatalogItem::Kind;
  if (item.kind == Kind::Stack || item.kind == Kind::Pet || item.kept) {
    const std::int64_t instance = AddInstance(item, count);
    if (!std::ranges::count(changedInstances, instance)) changedInstances.push_back(instance);
  }
  for (const Amount& currency : item.currencies) AddToBalance(currency.id, currency.count * count);
  for (const Amount& content : item.items)
    AddToInventory(*title.FindItem(content.id), content.count * count, changedInstances);
}

/// Returns an item of the inventory as the game gets it. The row must have the columns number, item, granted,
/// uses and custom_data.
Json Account::InstanceJson(const Engine::Database::Rows& row) const {
  enum { numberColumn, itemColumn, grantedColumn, usesColumn, customDataColumn };
  const std::string itemId = row.Text(itemColumn);
  const CatalogItem* item = title.FindItem(itemId);  // it may have left the catalog
  Json instance = Json::object();
  instance["ItemId"] = itemId;
  instance["ItemClass"] = item ? ItemClassOf(item->kind) : "";
  instance["ItemInstanceId"] = std::to_string(row.Int(numberColumn));
  instance["PurchaseDate"] = DateText(row.Int(grantedColumn));
  if (!row.IsNull(usesColumn)) instance["RemainingUses"] = row.Int(usesColumn);
  if (!row.IsNull(customDataColumn)) instance["CustomData"] = ParseStoredObject(row.Text(customDataColumn));
  return instance;
}

}  // namespace Platform::Backend
