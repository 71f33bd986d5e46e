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
  int pressesAtLastItem = -1;
  bool knowsCatalog = false;
  // What the top screen showed in the previous frame.
  std::optional<int> priceShown;
  Earnings::Amounts conversionShown;
};

template <class Action>
std::vector<const Action*> PendingOf() {
  const auto& queue = ActionService::Instance();
  std::vector<const Action*> all = queue.Running<Action>();
  for (const Action* action : queue.Waiting<Action>()) all.push_back(action);
  return all;
}

/// Returns how many of the bundle's contents the player has, all kinds added up.
int CountOwned(std::string_view itemId) {
  auto& inventory = InventoryService::Instance();
  int owned = 0;
  if (const auto* contents = CatalogService::Instance().GetItemRewards(itemId))
    for (const Reward& reward : *contents)
      owned += inventory.GetRemainingUses(reward.itemType).value_or(0) +
               inventory.GetCurrencyAmount(ItemTypeStringExtension::ToPlayfabString(reward.itemType));
  return owned;
}

bool HasEventOfLevelEnded() {
  const auto* level = Sight::Level();
  return level && !LevelPlay::Current().GetCurrentLevelData(level->GameplayMode());
}

void CountItem(Robot& robot, const PlayFabPurchaseItemAction& purchase, bool mayBeRefused) {
  auto& purchases = robot.Memory<Purchases>();
  const auto& order = purchase.Record();
  const std::string itemId = purchase.ItemId();
  const std::string what = itemId + " for " + std::to_string(order.price);
  robot.Note("buys " + what);
  robot.NoteDelicateMoment();
  robot.Memory<Coverage>().met["purchase " + itemId] = true;
  if (std::exchange(purchases.pressesAtLastItem, robot.Presses()) == robot.Presses())
    robot.Fail("the game buys " + what + ", though nothing was pressed since the last purchase");
  if (purchases.priceShown.value_or(order.price) != order.price)
    robot.Fail("the game buys " + what + ", though the dialog showed the price " +
               std::to_string(*purchases.priceShown));

  Earnings::Amounts change = Earnings::ContentsOf(itemId);
  (order.currency == ItemType::Coins ? change.coins : change.gems) -= order.price;
  auto& earnings = robot.OfAccount<Earnings>();
  // If the purchase of more shots or lives is interrupted, the player may get nothing and pay nothing.
  const bool isContinue = itemId == BackendSettings::PlayFabDesperateBuy;
  const bool isRefill = itemId == BackendSettings::PlayFabRefillLivesBundle;
  if (isContinue && HasEventOfLevelEnded())
    robot.Fail("the game buys shots for a level whose event has ended");
  if (mayBeRefused || isContinue || isRefill || Engine::Simulation::Killed())
    return earnings.unsure.push_back(change);
  earnings.other += change;
  earnings.awaited = {itemId, CountOwned(itemId)};
}

/// False while the catalog is missing.
bool ListWhatGemsBuy(Coverage& coverage) {
  const auto& catalog = CatalogService::Instance();
  for (const auto& item : catalog.Items())
    if (Vexo::FindValue(item.VirtualCurrencyPrices,
                        ItemTypeStringExtension::ToPlayfabString(ItemType::Diamonds)))
      coverage.met.try_emplace("purchase " + item.ItemId);
  return catalog.HasItems();
}

void CountPurchases(Robot& robot) {
  if (!Sight::GameIsLoaded()) return;
  auto& purchases = robot.Memory<Purchases>();
  if (!purchases.knowsCatalog) purchases.knowsCatalog = ListWhatGemsBuy(robot.Memory<Coverage>());
  // Checked in every frame, since the player may use up a purchase as soon as it arrives.
  auto& awaited = robot.OfAccount<Earnings>().awaited;
  const int owned = CountOwned(awaited.itemId);
  if (std::exchange(awaited.owned, owned) < owned) awaited = {};
  const auto items = PendingOf<PlayFabPurchaseItemAction>();
  const auto conversions = PendingOf<PlayFabConvertCoinsAction>();
  // Earlier purchases in the queue haven't taken their gems yet, so there may not be enough for all.
  for (const auto* purchase : items)
    if (purchases.counted.insert(purchase->ActionId()).second)
      CountItem(robot, *purchase, /*mayBeRefused=*/items.size() + conversions.size() > 1);
  // The queue doesn't save conversions. If the game ends too early, a conversion may be lost, so count it as
  // `unsure`.
  for (const auto* conversion : conversions) {
    if (!purchases.counted.insert(conversion->ActionId()).second) continue;
    robot.Note("converts gems to " + std::to_string(purchases.conversionShown.coins) + " coins");
    robot.NoteDelicateMoment();
    robot.OfAccount<Earnings>().unsure.push_back(purchases.conversionShown);
  }

  const Vexo::UIContainer* screen = Sight::OpenTopScreen();
  const auto* offer = dynamic_cast<const PurchaseConfirmUI*>(screen);
  purchases.priceShown = offer ? std::optional(static_cast<int>(offer->Price())) : std::nullopt;
  if (const auto* dialog = dynamic_cast<const ConvertCoinsUI*>(screen))
    purchases.conversionShown = {.coins = dialog->MissingCoins(), .gems = -dialog->GemCost()};
}

const Check purchasesCheck("purchases", CountPurchases);
}  // namespace

}  // namespace QIV::Debug
