// Checks purchases: the player must pay the price that the dialog showed, pay it once, and get something for
// it. One press must never buy two items. Counts purchases when they enter the action queue.
#include "engine/system/simulation.h"
#include "game/backend/actions/currency_actions.h"
#include "game/backend/actions/item_actions.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/debug/journey/checks/coverage.h"
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/rule.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/metagame/shop/convert_coins_ui.h"
#include "game/metagame/shop/purchase_confirm_ui.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/records/backend_settings.h"

namespace QIV::Debug {

using Backend::BackendSettings;

namespace {

struct Purchases {
  std::set<std::string> knownActionIds;  // of the purchases that were recorded
  int pressCountAtLastPurchase = -1;
  bool areItemsInReport = false;
  // What the top screen showed in the previous frame.
  std::optional<int> priceShown;
  Earnings::Amounts conversionShown;
};

template <class Action>
std::vector<const Action*> PendingActions() {
  const auto& queue = ActionService::Instance();
  std::vector<const Action*> all = queue.Running<Action>();
  for (const Action* action : queue.Waiting<Action>()) all.push_back(action);
  return all;
}

int CountOwned(ItemType itemOrCurrency) {
  auto& inventory = InventoryService::Instance();
  const auto* currency = inventory.GetCurrency(ItemTypeStringExtension::ToPlayfabString(itemOrCurrency));
  return currency ? currency->Amount : inventory.GetRemainingUses(itemOrCurrency).value_or(0);
}

/// Returns how many of the bundle's contents the player has, all kinds added up.
int CountOwnedContents(std::string_view itemId) {
  int owned = 0;
  if (const auto* contents = CatalogService::Instance().GetItemRewards(itemId))
    for (const Reward& reward : *contents) owned += CountOwned(reward.itemType);
  return owned;
}

bool HasEventOfLevelEnded() {
  const auto* level = Sight::Level();
  return level && !LevelPlay::Current().GetCurrentLevelData(level->GameplayMode());
}

/// Fails the journey if the player didn't ask for this purchase, or saw another price.
void CheckItemPurchase(Robot& robot, const PlayFabPurchaseItemAction& purchase) {
  auto& purchases = robot.DeviceMemory<Purchases>();
  const int price = purchase.Record().price;
  const std::string itemForPrice = purchase.ItemId() + " for " + std::to_string(price);
  robot.Note("buys " + itemForPrice);
  robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  if (purchases.pressCountAtLastPurchase == robot.PressCount())
    robot.Fail("the game buys " + itemForPrice + ", though nothing was pressed since the last purchase");
  purchases.pressCountAtLastPurchase = robot.PressCount();
  if (purchases.priceShown.value_or(price) != price)
    robot.Fail("the game buys " + itemForPrice + ", though the dialog showed the price " +
               std::to_string(*purchases.priceShown));
  if (purchase.ItemId() == BackendSettings::PlayFabDesperateBuy && HasEventOfLevelEnded())
    robot.Fail("the game buys shots for a level whose event has ended");
}

/// Returns by how much the purchase changes the player's coins and gems.
Earnings::Amounts ChangeOfBalances(const PlayFabPurchaseItemAction& purchase) {
  Earnings::Amounts change = Earnings::ContentsOf(purchase.ItemId());
  const int price = purchase.Record().price;
  if (purchase.Record().currency == ItemType::Coins)
    change.coins -= price;
  else
    change.gems -= price;
  return change;
}

/// Whether the game may never finish this purchase. The player then pays nothing and gets nothing.
bool MayBeAbandoned(const PlayFabPurchaseItemAction& purchase) {
  const bool mayBeUnsaved = Engine::Simulation::Killed();  // a killed game may not have saved the purchase
  // Purchases of more shots or lives may be abandoned if they are interrupted.
  const bool buysShotsOrLives = purchase.ItemId() == BackendSettings::PlayFabDesperateBuy ||
                                purchase.ItemId() == BackendSettings::PlayFabRefillLivesBundle;
  return mayBeUnsaved || buysShotsOrLives;
}

/// Adds the purchase to the Earnings. If it is certain, the journey fails unless the items arrive.
void RecordItemPurchase(Robot& robot, const PlayFabPurchaseItemAction& purchase, bool mayBeRefused) {
  const bool isCertain = !mayBeRefused && !MayBeAbandoned(purchase);
  auto& earnings = robot.AccountMemory<Earnings>();
  earnings.Add(ChangeOfBalances(purchase), isCertain);
  if (isCertain) earnings.awaitedBundle = {purchase.ItemId(), CountOwnedContents(purchase.ItemId())};
}

/// Adds all items that cost gems to the journey's report, as not bought yet. So the report also names the
/// items that no robot buys. Does this once, when the catalog has been loaded.
void AddCatalogToJourneyReport(Robot& robot) {
  auto& purchases = robot.DeviceMemory<Purchases>();
  const auto& catalog = CatalogService::Instance();
  if (purchases.areItemsInReport || !catalog.HasItems()) return;
  purchases.areItemsInReport = true;
  auto& met = robot.DeviceMemory<Coverage>().met;
  for (const auto& item : catalog.Items())
    if (Vexo::FindValue(item.VirtualCurrencyPrices,
                        ItemTypeStringExtension::ToPlayfabString(ItemType::Diamonds)))
      met.try_emplace("purchase " + item.ItemId, false);  // stays true if it was bought before
}

/// Notices when the bundle that the player has just paid for arrives. Runs in every frame, since the player
/// may use up its contents immediately.
void NoticeArrivalOfPaidBundle(Robot& robot) {
  auto& awaited = robot.AccountMemory<Earnings>().awaitedBundle;
  const int ownedBefore = awaited.owned;
  awaited.owned = CountOwnedContents(awaited.itemId);
  if (awaited.owned > ownedBefore) awaited = {};
}

/// The queue doesn't save conversions. So if the game ends too early, a conversion may be lost.
void RecordConversion(Robot& robot) {
  const Earnings::Amounts& change = robot.DeviceMemory<Purchases>().conversionShown;
  robot.Note("converts gems to " + std::to_string(change.coins) + " coins");
  robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  robot.AccountMemory<Earnings>().Add(change, /*isCertain=*/false);
}

void RememberShownPrices(Purchases& purchases) {
  const Vexo::UIContainer* screen = Sight::TopScreen();
  const auto* offer = dynamic_cast<const PurchaseConfirmUI*>(screen);
  purchases.priceShown = offer ? std::optional(static_cast<int>(offer->Price())) : std::nullopt;
  if (const auto* dialog = dynamic_cast<const ConvertCoinsUI*>(screen))
    purchases.conversionShown = {.coins = dialog->MissingCoins(), .gems = -dialog->GemCost()};
}

/// Checks and counts the purchases that have entered the action queue since the last frame.
void CheckNewPurchases(Robot& robot) {
  auto& purchases = robot.DeviceMemory<Purchases>();
  const auto items = PendingActions<PlayFabPurchaseItemAction>();
  const auto conversions = PendingActions<PlayFabConvertCoinsAction>();
  // Earlier purchases in the queue haven't taken their gems yet, so there may not be enough for all.
  const bool mayBeRefused = items.size() + conversions.size() > 1;
  for (const auto* purchase : items) {
    const bool isNew = purchases.knownActionIds.insert(purchase->ActionId()).second;
    if (!isNew) continue;
    CheckItemPurchase(robot, *purchase);
    RecordItemPurchase(robot, *purchase, mayBeRefused);
    robot.DeviceMemory<Coverage>().met["purchase " + purchase->ItemId()] = true;  // for the journey's report
  }
  for (const auto* conversion : conversions) {
    const bool isNew = purchases.knownActionIds.insert(conversion->ActionId()).second;
    if (isNew) RecordConversion(robot);
  }
}

/// Runs in every frame.
void CheckPurchases(Robot& robot) {
  if (!Sight::GameIsLoaded()) return;
  AddCatalogToJourneyReport(robot);
  NoticeArrivalOfPaidBundle(robot);
  CheckNewPurchases(robot);
  RememberShownPrices(robot.DeviceMemory<Purchases>());  // the next frame compares new purchases with them
}

const Check purchasesCheck("purchases", CheckPurchases);
}  // namespace

}  // namespace QIV::Debug
