// Answers requests for the catalog, and requests to buy, grant or use its items.
#include "engine/system/crypto.h"
#include "platform/backend/call.h"
#include "platform/backend/signatures.h"

namespace Platform::Backend {

namespace {

constexpr Arguments::Range itemCountRange{.min = 1, .max = 100};

std::string GetCatalogItems(Call& call) {
  call.CheckCatalogName("CatalogVersion");
  return call.title.catalogJson;
}

std::string GetDropTables(Call& call) {
  call.CheckCatalogName("Catalog");
  Json tables = Json::object();
  for (const DropTable& table : call.title.dropTables) tables[std::to_string(table.unlockedAt)] = table.pets;
  return tables.dump();
}

/// Whether the item only refills lives, but the lives are already full.
bool IsUselessRefill(const Call& call, const CatalogItem& item) {
  return item.items.empty() && item.currencies.size() == 1 && item.currencies[0].id == lives &&
         call.account->Balance(lives) >= call.title.FindCurrency(lives)->rechargeMax;
}

/// Sells an item. The request contains the price that the player has seen, which must be the current one.
std::string PurchaseItem(Call& call) {
  call.CheckCatalogName("CatalogVersion");
  const CatalogItem& item = call.RequireItem("ItemId");
  const std::string& code = call.arguments.Text("VirtualCurrency");
  const int seenPrice = call.arguments.Int("Price", {.min = 0, .max = Account::maxBalance});
  // The pet shop has its own prices. Other items have theirs in the catalog.
  const std::optional<int> petPrice = call.title.PetPrice(item.id);
  const std::optional<Amount> listedPrice = petPrice ? Amount{std::string(coins), *petPrice} : item.price;
  if (!listedPrice || listedPrice->id != code || code == realMoney)
    throw Refusal(ErrorCode::WrongVirtualCurrency, "The item is not sold for that currency");
  if (listedPrice->count != seenPrice)
    throw Refusal(ErrorCode::WrongPrice, "The item costs " + std::to_string(listedPrice->count));
  if (petPrice && call.account->Owns(item.id))
    throw Refusal(ErrorCode::LimitExceeded, "The player already has that pet");
  if (IsUselessRefill(call, item)) throw Refusal(ErrorCode::LimitExceeded, "The lives are full");
  if (!call.account->TryToPay(code, seenPrice))
    throw Refusal(ErrorCode::InsufficientFunds, "The balance is too low");
  return Granted(call.account->Grant(item));
}

std::string PurchasePet(Call& call) {
  call.CheckCatalogName("Catalog");
  const CatalogItem& pet = call.RequireItem("ItemId");
  const auto price = call.title.PetPrice(pet.id);
  if (!price) return Declined("NotForSale");
  if (call.account->Owns(pet.id)) return Declined("AlreadyOwned");
  if (!call.account->TryToPay(coins, *price)) return Declined("InsufficientFunds");
  return Granted(call.account->Grant(*call.title.FindItem(pet.id + "Bundle")));  // the pet and its XP
}

/// Redeems a paid order of the store. The game repeats the request until it gets an answer, so the order may
/// be redeemed already.
std::string RedeemStoreReceipt(Call& call) {
  call.CheckCatalogName("Catalog");
  const std::string &productId = call.arguments.Text("ProductId"), &orderId = call.arguments.Text("OrderId");
  if (!Engine::Crypto::SameSecret(call.arguments.Text("Signature"),
                                  SignReceipt(productId, orderId, call.options.receiptKey)))
    return Declined("InvalidReceipt");
  const CatalogItem* product = call.title.FindItem(productId);
  if (!product || product->kind != CatalogItem::Kind::Product) return Declined("ItemNotFound");
  const auto redeemedBy = call.database.Int("SELECT account FROM orders WHERE id = ?", orderId);
  if (redeemedBy && *redeemedBy != call.account->Number()) return Declined("ReceiptAlreadyUsed");

  Json result = {{"Items", Json::array()}, {"AlreadyRedeemed", redeemedBy.has_value()}};
  if (!redeemedBy) {
    call.database.Run("INSERT INTO orders VALUES (?, ?, ?, ?)", orderId, call.account->Number(), productId,
                      call.now);
    result["Items"] = call.account->Grant(*product);
    call.needsBackup = true;  // as the player has paid real money
  }
  result["InfoResultPayload"] = call.account->CombinedInfo();
  return ToText(result);
}

std::string GrantItem(Call& call) {
  call.CheckCatalogName("Catalog");
  const CatalogItem& item = call.RequireItem("Item");
  const int count = call.arguments.Has("Amount") ? call.arguments.Int("Amount", itemCountRange) : 1;
  if (!item.grantableByClient) return Declined("NotGrantableByClient");
  if (item.kind != CatalogItem::Kind::Stack && call.account->Owns(item.id)) return Declined("AlreadyOwned");
  if (item.inventoryLimit > 0 && call.account->UsesLeft(item.id) >= item.inventoryLimit)
    return Declined("InventoryLimitReached");
  return Granted(call.account->Grant(item, count));
}

std::string ConsumeItem(Call& call) {
  const std::string& instanceId = call.arguments.Text("ItemInstanceId");
  const int remaining = call.account->Consume(instanceId, call.arguments.Int("ConsumeCount", itemCountRange));
  return Json{{"ItemInstanceId", instanceId}, {"RemainingUses", remaining}}.dump();
}

std::string SetCustomData(Call& call) {
  const std::string& instanceId = call.arguments.Text("ItemInstanceId");
  const Json& data = call.arguments.Object("Data").Members();
  for (const Json& value : data)
    if (!value.is_string()) throw Refusal(ErrorCode::InvalidParams, "The values of Data must be texts");
  call.account->MergeCustomData(instanceId, data);
  return Json{{"ItemInstanceId", instanceId}}.dump();
}

std::string CheatItem(Call& call) {
  call.CheckCatalogName("Catalog");
  call.account->Grant(call.RequireItem("ItemId"));
  return ToText(call.account->InventoryJson());
}

}  // namespace

std::span<const Handler> ItemHandlers() {
  static constexpr Handler all[] = {
      {Handler::Operation, "GetCatalogItems", Access::Reads, &GetCatalogItems},
      {Handler::Operation, "PurchaseItem", Access::Changes, &PurchaseItem},
      {Handler::Operation, "ConsumeItem", Access::Changes, &ConsumeItem},
      {Handler::Function, "getDropTables", Access::Reads, &GetDropTables},
      {Handler::Function, "purchasePet", Access::Changes, &PurchasePet},
      {Handler::Function, "redeemStoreReceipt", Access::Changes, &RedeemStoreReceipt},
      {Handler::Function, "grantItem", Access::Changes, &GrantItem},
      {Handler::Function, "setCustomData", Access::Changes, &SetCustomData},
      {Handler::Function, "cheatItem", Access::Cheats, &CheatItem},
  };
  return all;
}

}  // namespace Platform::Backend
