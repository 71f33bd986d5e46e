#include "platform/backend/account.h"

#include <algorithm>
#include <charconv>

#include "engine/system/crypto.h"
#include "platform/backend/refusal.h"

namespace Platform::Backend {

namespace {

constexpr int mostDataKeys = 100;
constexpr std::size_t longestCustomData = 2000;

/// Returns a multiple of 1000, as the game counts the time until the next life in whole seconds.
std::int64_t RechargeMilliseconds(const Currency& currency) {
  return millisecondsPerDay / 1000 / currency.rechargeRate * 1000;
}

/// Converts the id of an item instance to its number. Returns 0 if the id is invalid.
std::int64_t InstanceNumber(std::string_view instanceId) {
  std::int64_t number = 0;
  std::from_chars(instanceId.data(), instanceId.data() + instanceId.size(), number);
  return std::to_string(number) == instanceId ? number : 0;
}

/// Empty when the text is damaged.
Json StoredObject(std::string_view text) {
  Json object = Json::parse(text, nullptr, /*allow_exceptions=*/false);
  return object.is_object() ? object : Json::object();
}

[[noreturn]] void RefuseInstance() {
  throw Refusal(ErrorCode::ItemNotOwned, "The player has no such item instance");
}

}  // namespace

Account Account::Make(Engine::Database& database, const Title& title, std::int64_t now) {
  std::string id = Engine::Crypto::Hex(Engine::Crypto::RandomBytes(8));
  for (char& digit : id) digit = digit >= 'a' ? static_cast<char>(digit - 'a' + 'A') : digit;
  database.Run("INSERT INTO accounts (id, created) VALUES (?, ?)", id, now);
  Account account(database, title, now, *database.Int("SELECT last_insert_rowid()"));
  for (const Currency& currency : title.currencies)
    account.SetBalance(currency.code, currency.initialDeposit);
  // Store empty lists: they replace those that the game may still hold from another account.
  account.SetDataList(messagesKey, "messages", Json::array());
  account.SetDataList(rewardsKey, "rewards", Json::array());
  return account;
}

std::string Account::PlayFabId() const {
  return *database.Text("SELECT id FROM accounts WHERE number = ?", number);
}

std::string Account::FacebookId() const {
  return database.Text("SELECT id FROM links WHERE account = ? AND kind = 'facebook'", number).value_or("");
}

int Account::Balance(std::string_view code) const { return BalanceNow(NeedCurrency(code)).amount; }

void Account::SetBalance(std::string_view code, int amount, std::int64_t changedAt) {
  const Currency& currency = NeedCurrency(code);
  database.Run("INSERT OR REPLACE INTO balances VALUES (?, ?, ?, ?, ?)", number, code, amount,
               BalanceNow(currency).since, changedAt);
}

void Account::StoreRecharged() {
  for (const Currency& currency : title.currencies) {
    if (currency.rechargeRate == 0) continue;
    const auto [amount, since] = BalanceNow(currency);
    database.Run(
        "UPDATE balances SET amount = ?, since = ? "
        "WHERE account = ? AND code = ? AND (amount <> ? OR since > ?)",
        amount, since, number, currency.code, amount, now);
  }
}

std::int64_t Account::ChangedAt(std::string_view code) const {
  const auto changed =
      database.Int("SELECT changed FROM balances WHERE account = ? AND code = ?", number, code).value_or(0);
  return changed > now ? 0 : changed;  // a time in the future comes from a wrong clock
}

void Account::Add(std::string_view code, int amount) {
  const Currency& currency = NeedCurrency(code);
  const int before = Balance(code);
  if (amount > largestBalance - before)
    throw Refusal(ErrorCode::LimitExceeded, "The balance would be too large");
  const int most = currency.rechargeRate > 0 ? std::max(before, currency.rechargeMax) : largestBalance;
  SetBalance(code, std::min(before + amount, most));
}

bool Account::Pay(std::string_view code, int amount) {
  const int before = Balance(code);
  if (before >= amount) SetBalance(code, before - amount);
  return before >= amount;
}

bool Account::Owns(std::string_view itemId) const {
  return database.Int("SELECT 1 FROM items WHERE account = ? AND item = ?", number, itemId).has_value();
}

int Account::Uses(std::string_view itemId) const {
  return static_cast<int>(
      database.Int("SELECT uses FROM items WHERE account = ? AND item = ?", number, itemId).value_or(0));
}

Json Account::Grant(const CatalogItem& item, int count) {
  std::vector<std::int64_t> touched;
  AddToInventory(item, count, touched);
  Json instances = Json::array();
  for (const std::int64_t instance : touched) {
    auto row = database.Query("SELECT number, item, granted, uses, custom_data FROM items WHERE number = ?",
                              instance);
    if (row.Next()) instances.push_back(InstanceJson(row));
  }
  return instances;
}

int Account::Consume(std::string_view instanceId, int count) {
  const std::int64_t instance = InstanceNumber(instanceId);
  const auto uses =
      database.Int("SELECT ifnull(uses, 0) FROM items WHERE number = ? AND account = ?", instance, number);
  if (!uses) RefuseInstance();
  if (*uses < count) throw Refusal(ErrorCode::NoRemainingUses, "The item has too few uses left");
  if (*uses == count)
    database.Run("DELETE FROM items WHERE number = ?", instance);
  else
    database.Run("UPDATE items SET uses = ? WHERE number = ?", *uses - count, instance);
  return static_cast<int>(*uses - count);
}

void Account::SetCustomData(std::string_view instanceId, const Json& data) {
  const std::int64_t instance = InstanceNumber(instanceId);
  const auto stored = database.Text(
      "SELECT ifnull(custom_data, '{}') FROM items WHERE number = ? AND account = ?", instance, number);
  if (!stored) RefuseInstance();
  Json merged = StoredObject(*stored);
  merged.update(data);
  const std::string text = merged.dump();
  if (text.size() > longestCustomData)
    throw Refusal(ErrorCode::LimitExceeded, "The custom data is too large");
  database.Run("UPDATE items SET custom_data = ? WHERE number = ?", text, instance);
}

std::optional<std::string> Account::Data(std::string_view key) const {
  return database.Text("SELECT value FROM user_data WHERE account = ? AND key = ?", number, key);
}

void Account::SetData(std::string_view key, std::string_view value) {
  if (database.Run("UPDATE user_data SET value = ? WHERE account = ? AND key = ?", value, number, key) > 0)
    return;
  if (*database.Int("SELECT count(*) FROM user_data WHERE account = ?", number) >= mostDataKeys)
    throw Refusal(ErrorCode::LimitExceeded, "The user data has too many keys");
  database.Run("INSERT INTO user_data VALUES (?, ?, ?)", number, key, value);
}

void Account::RemoveData(std::string_view key) {
  database.Run("DELETE FROM user_data WHERE account = ? AND key = ?", number, key);
}

Json Account::DataList(std::string_view key, const char* name) const {
  Json list = StoredObject(Data(key).value_or("{}"))[name];
  return list.is_array() ? list : Json::array();
}

Json Account::SetDataList(std::string_view key, const char* name, Json list) {
  Json record = Json::object();
  record[name] = std::move(list);
  SetData(key, record.dump());
  return record;
}

Json Account::InventoryResult() const {
  Json items = Json::array(), balances = Json::object(), recharges = Json::object();
  for (auto rows = database.Query(
           "SELECT number, item, granted, uses, custom_data FROM items WHERE account = ? ORDER BY number",
           number);
       rows.Next();)
    items.push_back(InstanceJson(rows));
  for (const Currency& currency : title.currencies) {
    const auto [amount, since] = BalanceNow(currency);
    balances[currency.code] = amount;
    if (currency.rechargeRate == 0) continue;
    // Round up, so that no life recharges in the game earlier than on the backend.
    const std::int64_t seconds = (since + RechargeMilliseconds(currency) - now + 999) / 1000;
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
  for (auto links = database.Query("SELECT kind, id FROM links WHERE account = ?", number); links.Next();) {
    const std::string kind = links.Text(0);
    if (kind == "android") accountInfo["AndroidDeviceInfo"]["AndroidDeviceId"] = links.Text(1);
    if (kind == "ios") accountInfo["IosDeviceInfo"]["IosDeviceId"] = links.Text(1);
    if (kind == "facebook") accountInfo["FacebookInfo"]["FacebookId"] = links.Text(1);
  }
  Json userData = Json::object(), titleData = Json::object(), inventory = InventoryResult();
  for (auto rows = database.Query("SELECT key, value FROM user_data WHERE account = ?", number); rows.Next();)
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

const Currency& Account::NeedCurrency(std::string_view code) const {
  const Currency* currency = title.FindCurrency(code);
  if (!currency) throw Refusal(ErrorCode::InvalidVirtualCurrency, "There is no such currency");
  return *currency;
}

Account::Recharged Account::BalanceNow(const Currency& currency) const {
  auto row = database.Query("SELECT amount, since FROM balances WHERE account = ? AND code = ?", number,
                            currency.code);
  if (!row.Next()) return {currency.initialDeposit, now};  // a currency that is newer than the account
  const int amount = static_cast<int>(row.Int(0));
  if (currency.rechargeRate == 0 || amount >= currency.rechargeMax) return {amount, now};
  const std::int64_t since = std::min(row.Int(1), now), period = RechargeMilliseconds(currency);
  const std::int64_t gained = (now - since) / period;
  if (amount + gained >= currency.rechargeMax) return {currency.rechargeMax, now};
  return {amount + static_cast<int>(gained), since + gained * period};
}

void Account::AddToInventory(const CatalogItem& item, int count, std::vector<std::int64_t>& touched) {
  const bool isStack = item.kind == CatalogItem::Kind::Stack;
  if (isStack || item.kind == CatalogItem::Kind::Pet || item.kept) {
    if (!Owns(item.id))
      database.Run("INSERT INTO items (account, item, granted) VALUES (?, ?, ?)", number, item.id, now);
    const std::int64_t instance =
        *database.Int("SELECT number FROM items WHERE account = ? AND item = ?", number, item.id);
    if (isStack)
      database.Run("UPDATE items SET uses = min(ifnull(uses, 0) + ?, ?) WHERE number = ?", count,
                   largestBalance, instance);
    if (std::find(touched.begin(), touched.end(), instance) == touched.end()) touched.push_back(instance);
  }
  for (const Amount& currency : item.currencies) Add(currency.id, currency.count * count);
  for (const Amount& content : item.items)
    AddToInventory(*title.FindItem(content.id), content.count * count, touched);
}

Json Account::InstanceJson(const Engine::Database::Rows& row) const {
  const std::string itemId = row.Text(1);
  const CatalogItem* item = title.FindItem(itemId);  // it may have left the catalog
  Json instance = Json::object();
  instance["ItemId"] = itemId;
  instance["ItemClass"] = item ? ItemClassOf(item->kind) : "";
  instance["ItemInstanceId"] = std::to_string(row.Int(0));
  instance["PurchaseDate"] = DateText(row.Int(2));
  if (!row.IsNull(3)) instance["RemainingUses"] = row.Int(3);
  if (!row.IsNull(4)) instance["CustomData"] = StoredObject(row.Text(4));
  return instance;
}

}  // namespace Platform::Backend
