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
  std::set<std::string> counted;  // the action ids of the purchases that were counted
  int pressCountAtLastPurchase = -1;
  bool isCatalogListed = false;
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

/// Returns how many of the bundle's contents the player has, all kinds added up.
int CountOwnedContents(std::string_view itemId) {
  auto& inventory = InventoryService::Instance();
  int owned = 0;
  if (const auto* contents = CatalogService::Instance().GetItemRewards(itemId))
    for (const Reward& reward : *contents)
      // A reward is an item or a currency. The other count never changes, and callers only look for changes.
      owned += inventory.GetRemainingUses(reward.itemType).value_or(0) +
               inventory.GetCurrencyAmount(ItemTypeStringExtension::ToPlayfabString(reward.itemType));
  return owned;
}

bool HasEventOfLevelEnded() {
  const auto* level = Sight::Level();
  return level && !LevelPlay::Current().GetCurrentLevelData(level->GameplayMode());
}

/// Fails the journey if the player didn't ask for this purchase, or saw another price.
void CheckItemPurchase(Robot& robot, const PlayFabPurchaseItemAction& purchase) {
  auto& purchases = robot.Memory<Purchases>();
  const int price = purchase.Record().price;
  const std::string itemForPrice = purchase.ItemId() + " for " + std::to_string(price);
  robot.Note("buys " + itemForPrice);
  robot.RaiseMishapRisk();  // a mishap now could reveal a fault
  if (purchases.pressCountAtLastPurchase == robot.PressCount())
    robot.Fail("the game buys " + itemForPrice + ", though nothing was pressed since the last purchase");
  purchases.pressCountAtLastPurchase = robot.PressCount();
  if (purchases.priceShown.value_or(price) != price)
    robot.Fail("the game buys " + itemForPrice + ", though the dialog showed the price " +
               std::to_string(*purchases.priceShown));
  if (purchase.ItemId() == BackendSettings::PlayFabDesperateBuy && HasEventOfLevelEnded())
    robot.Fail("the game buys shots for a level whose event has ended");
}

/// Adds the purchase to the Earnings.
void CountItemPurchase(Robot& robot, const PlayFabPurchaseItemAction& purchase, bool mayBeRefused) {
  const auto& order = purchase.Record();
  const std::string itemId = purchase.ItemId();
  robot.Memory<Coverage>().met["purchase " + itemId] = true;
  Earnings::Amounts change = Earnings::ContentsOf(itemId);
  (order.currency == ItemType::Coins ? change.coins : change.gems) -= order.price;
  auto& earnings = robot.AccountMemory<Earnings>();
  // If the purchase of more shots or lives is interrupted, the player may get nothing and pay nothing.
  const bool mayBeInterrupted =
      itemId == BackendSettings::PlayFabDesperateBuy || itemId == BackendSettings::PlayFabRefillLivesBundle;
  if (mayBeRefused || mayBeInterrupted || Engine::Simulation::Killed())
    return earnings.uncertainChanges.push_back(change);
  earnings.certainChanges += change;
  // UpdateAwaitedBundle clears this as soon as some of the contents have arrived.
  earnings.awaitedBundle = {itemId, CountOwnedContents(itemId)};
}

/// Lists all items that cost gems, so that the report names those that no robot has bought. Returns false
/// while the catalog is missing.
bool ListGemPurchases(Coverage& coverage) {
  const auto& catalog = CatalogService::Instance();
  for (const auto& item : catalog.Items())
    if (Vexo::FindValue(item.VirtualCurrencyPrices,
                        ItemTypeStringExtension::ToPlayfabString(ItemType::Diamonds)))
      coverage.met.try_emplace("purchase " + item.ItemId, false);  // stays true if it was bought before
  return catalog.HasItems();
}

/// Runs in every frame, since the player may use up a purchase as soon as it arrives.
void UpdateAwaitedBundle(Robot& robot) {
  auto& awaited = robot.AccountMemory<Earnings>().awaitedBundle;
  const int ownedBefore = std::exchange(awaited.owned, CountOwnedContents(awaited.itemId));
  if (awaited.owned > ownedBefore) awaited = {};
}

/// The queue doesn't save conversions. So if the game ends too early, a conversion may be lost.
void CountConversion(Robot& robot) {
  const Earnings::Amounts& change = robot.Memory<Purchases>().conversionShown;
  robot.Note("converts gems to " + std::to_string(change.coins) + " coins");
  robot.RaiseMishapRisk();  // a mishap now could reveal a fault
  robot.AccountMemory<Earnings>().uncertainChanges.push_back(change);
}

void RememberShownPrices(Purchases& purchases) {
  const Vexo::UIContainer* screen = Sight::TopScreen();
  const auto* offer = dynamic_cast<const PurchaseConfirmUI*>(screen);
  purchases.priceShown = offer ? std::optional(static_cast<int>(offer->Price())) : std::nullopt;
  if (const auto* dialog = dynamic_cast<const ConvertCoinsUI*>(screen))
    purchases.conversionShown = {.coins = dialog->MissingCoins(), .gems = -dialog->GemCost()};
}

/// Runs in every frame. Checks and counts each purchase when it enters the action queue.
void CheckPurchases(Robot& robot) {
  if (!Sight::GameIsLoaded()) return;
  auto& purchases = robot.Memory<Purchases>();
  if (!purchases.isCatalogListed) purchases.isCatalogListed = ListGemPurchases(robot.Memory<Coverage>());
  UpdateAwaitedBundle(robot);
  const auto items = PendingActions<PlayFabPurchaseItemAction>();
  const auto conversions = PendingActions<PlayFabConvertCoinsAction>();
  // Earlier purchases in the queue haven't taken their gems yet, so there may not be enough for all.
  const bool mayBeRefused = items.size() + conversions.size() > 1;
  for (const auto* purchase : items) {
    if (!purchases.counted.insert(purchase->ActionId()).second) continue;
    CheckItemPurchase(robot, *purchase);
    CountItemPurchase(robot, *purchase, mayBeRefused);
  }
  for (const auto* conversion : conversions)
    if (purchases.counted.insert(conversion->ActionId()).second) CountConversion(robot);
  RememberShownPrices(purchases);
}

const Check purchasesCheck("purchases", CheckPurchases);
}  // namespace

}  // namespace QIV::Debug
