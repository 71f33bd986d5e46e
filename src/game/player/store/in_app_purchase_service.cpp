#include "game/player/store/in_app_purchase_service.h"

#include <algorithm>

#include "engine/system/settings.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/records/backend_settings.h"
#include "game/player/store/redeem_receipt_action.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/services/analytics/event_trigger.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"
#include "platform/crash_reports.h"

namespace QIV::Backend {

namespace Bank = Loc::ScriptLocalization::Bank;
using Vexo::LoadingScreen;

namespace {
constexpr int purchaseTimeout = 20, secondsUntilRedeemingAgain = 30;
// Keys of settings: the last order for unlimited lives, and the time when they end.
constexpr const char *livesOrderKey = "Store/UnlimitedLivesOrder", *livesEndKey = "Store/UnlimitedLivesEnd";

Platform::IStore& Store() { return Platform::Provided<Platform::IStore>::Get(); }

void ShowStoreNotice(std::string_view headline, std::string_view text) {
  if (auto* ui = ServiceLocator::GetUIService())
    ui->GetUIContainer<ConfirmUI>().Show(headline, text, /*confirm=*/{}, /*cancel=*/{}, /*confirmOnly=*/true);
}

/// Returns the product's only currency, or null if the product contains anything else. Ignores items for
/// collection events.
const std::pair<std::string, std::uint32_t>* OnlyCurrency(const ItemVO& item) {
  constexpr std::string_view eventItems = "CI";
  const std::pair<std::string, std::uint32_t>* found = nullptr;
  for (const auto& currency : item.BundledVirtualCurrencies) {
    if (currency.first == eventItems) continue;
    if (found) return nullptr;
    found = &currency;
  }
  return item.BundledItems.empty() ? found : nullptr;
}

/// Returns Coins or Lives if the product contains nothing else, and Diamonds otherwise.
ItemType MainContent(const ItemVO* item) {
  const auto* currency = item ? OnlyCurrency(*item) : nullptr;
  const ItemType content =
      currency ? ItemTypeStringExtension::ToItemType(currency->first) : ItemType::Undefined;
  return content == ItemType::Coins || content == ItemType::Lives ? content : ItemType::Diamonds;
}

const char* IconOf(ItemType content) {
  if (content == ItemType::Coins) return "icons/coin";
  if (content == ItemType::Lives) return "icons/life";
  return "icons/gem";
}

/// Describes the catalog's item to the store.
Platform::ProductDefinition DefinitionOf(const ItemVO& item) {
  const CatalogService& catalog = CatalogService::Instance();
  Platform::ProductDefinition product{.id = item.ItemId};
  if (catalog.GetItemData(item.ItemId).durableIAP) product.type = Platform::ProductType::NonConsumable;
  catalog.TryGetItemPrice(item.ItemId, product.usdCents);

  // Each title is a function, as the player may change the language.
  if (item.ItemId == BackendSettings::UNLIMITED_LIVES_PLAYFAB_ID) {
    product.title = Bank::UnlimitedLives;
    product.picture = "icons/life";
  } else if (const auto* currency = OnlyCurrency(item)) {
    const ItemType content = MainContent(&item);
    product.title = [content, amount = std::to_string(currency->second)] {
      return amount + ' ' + ItemTypeStringExtension::ToTranslation(content);
    };
    product.picture = IconOf(content);
  } else {
    product.title = Bank::SpecialOffer;
    product.picture = "shop/chest";
  }
  return product;
}

bool OwnsPetOf(const PromotionBundleData& offer) {
  const std::string_view pet = CatalogService::Instance().GetPetItemReward(offer.itemIdInCatalogue);
  return InventoryService::Instance().ContainsItem(pet);
}

/// Whether the offer has sold the product, and must not be shown again after that.
bool PurchaseEndsOffer(const std::string& productId, const PromotionBundleData& offer) {
  const bool mayBeBoughtAgain = offer.promotionKind == Promotion::DiamondShopOffer;
  if (mayBeBoughtAgain) return false;
  if (offer.itemIdInCatalogue == productId) return true;
  // Players who already own the offer's pet get its fallback item instead.
  return offer.fallbackItemIdInCatalogue == productId && UserService::Instance().IsRunningPromotion(offer) &&
         OwnsPetOf(offer);
}

/// If the product belongs to a promotion (a special offer), stores that the player has bought it, so that it
/// isn't offered again. Only for purchases that are granted late, for example after a restart. While the
/// player waits for a purchase, PromotionUI does this.
void MarkPromotionAsBought(const std::string& productId) {
  UserService& user = UserService::Instance();
  const auto isEndedByPurchase = [&](const PromotionBundleData& offer) {
    return PurchaseEndsOffer(productId, offer);
  };
  const auto offer = std::ranges::find_if(user.CurrentAvailablePromotions(), isEndedByPurchase);
  if (offer == user.CurrentAvailablePromotions().end()) return;
  user.PurchasedPromotions.push_back({.ItemId = offer->itemIdInCatalogue, .DateUtc = ServerNow()});
  user.OnPromotionsUpdate.CallListeners();
}

/// Extends the unlimited lives by the time that the player has bought. Adds this time only once for each
/// order: after the game was killed, the store may send an order again.
void ExtendUnlimitedLives(const Platform::Receipt& receipt) {
  UserService& user = UserService::Instance();
  if (Engine::Settings::Text(livesOrderKey) != receipt.orderId) {
    const Vexo::DateTime now = ServerNow();
    const std::chrono::seconds duration(CatalogService::Instance().GetItemData(receipt.productId).intValue);
    Engine::Settings::SetText(livesOrderKey, receipt.orderId);
    Engine::Settings::SetText(livesEndKey,
                              Vexo::ToIso8601(std::max(now, user.TargetUnlimitedLivesDateTime) + duration));
    Engine::Settings::Save();
  }
  // Also for an order that was sent again: the game may have been killed before it saved the player's record.
  user.TryUpdateUnlimitedLivesTargetDate(Vexo::ParseDateTime(Engine::Settings::Text(livesEndKey)));
}

/// The purchase is complete, but the player no longer waits for it, for example after a restart.
void ShowLateSuccess(const std::string& productId) {
  DataCortexTrackingService::Instance().SendTransactionRestoredEvent(productId);
  ShowStoreNotice(Bank::DelayedPurchaseSuccessfulHeader(), Bank::DelayedPurchaseSuccessfulMessage());
}

/// For events whose listeners only wait for one purchase.
void CallAndRemoveListeners(EventList<>& event) {
  event.CallListeners();
  event.Clear();
}

/// Tells ApplyInventory which request it gets an answer to.
BackendService::InventoryAnswer AnswerTo(const RedeemReceiptAction& action) {
  // ActionService notices by itself whether the inventory has changed since this action was sent. So
  // ApplyInventory needn't compare the versions, and gets the present one.
  return {.inventoryVersion = ActionService::Instance().InventoryVersion(), .change = &action};
}
}  // namespace

// ---- products

void InAppPurchaseService::Finalize() {
  if (isStoreStarted) return;
  isStoreStarted = true;  // until OnInitializeFailed is called
  Store().Initialize(ProductsToSell(), this);
}

std::vector<Platform::ProductDefinition> InAppPurchaseService::ProductsToSell() const {
  std::vector<Platform::ProductDefinition> products;
  for (const ItemVO& item : CatalogService::Instance().Items())
    if (item.ItemClass == InAppPurchaseItemClass) products.push_back(DefinitionOf(item));
  // Also sell the products from AddProduct, unless the catalog contains them, too.
  for (const Platform::ProductDefinition& added : addedProducts)
    if (!std::ranges::count(products, added.id, &Platform::ProductDefinition::id)) products.push_back(added);
  return products;
}

void InAppPurchaseService::OnInitialized() {
  initialized = true;
  OnInitializedInAppPurchaseService.CallListeners();
}

void InAppPurchaseService::OnInitializeFailed(const std::string& reason) {
  isStoreStarted = false;  // so that the next call of Finalize tries again
  Engine::Log::Info("InAppPurchaseService: Initialization failed: " + reason);
}

const Platform::Product* InAppPurchaseService::FindProduct(std::string_view productId) const {
  return initialized ? Store().FindProduct(productId) : nullptr;
}

std::optional<std::string> InAppPurchaseService::GetCurrencyString(std::string_view productId) const {
  const Platform::Product* product = FindProduct(productId);
  return product ? std::optional(product->localizedPriceString) : std::nullopt;
}

double InAppPurchaseService::GetCurrencyValue(std::string_view productId) const {
  const Platform::Product* product = FindProduct(productId);
  return product ? product->localizedPrice : 0;
}

int InAppPurchaseService::GetUSDPrice(const std::string& productId, bool inCents) {
  int cents = 0;
  if (CatalogService::Instance().TryGetItemPrice(productId, cents)) return inCents ? cents : cents / 100;
  Platform::ReportCrash("GetUSDPrice failed for " + productId, "GetUSDPrice failed for " + productId);
  return 0;
}

// ---- the pending list

const InAppPurchase* InAppPurchaseService::GetInAppPurchaseByProduct(std::string_view productId) const {
  for (const InAppPurchase& purchase : pendingPurchases)
    if (purchase.receipt.productId == productId) return &purchase;
  return nullptr;
}

InAppPurchase* InAppPurchaseService::FindUnpaidPurchase(std::string_view productId) {
  for (InAppPurchase& purchase : pendingPurchases)
    if (!purchase.IsPaid() && purchase.receipt.productId == productId) return &purchase;
  return nullptr;
}

InAppPurchase* InAppPurchaseService::FindPurchaseByOrder(std::string_view orderId) {
  for (InAppPurchase& purchase : pendingPurchases)
    if (purchase.receipt.orderId == orderId) return &purchase;
  return nullptr;
}

/// Also deletes `purchase`, which is an element of the list of pending purchases.
void InAppPurchaseService::RemoveFromPending(const InAppPurchase& purchase) {
  const InAppPurchase copy = purchase;
  pendingPurchases.erase(pendingPurchases.begin() + (&purchase - pendingPurchases.data()));
  OnPurchaseFinished.CallListeners(copy);
}

// ---- paying

void InAppPurchaseService::BuyProduct(const std::string& productId) {
  if (!initialized) return;
  if (!IsAllowedToMakePurchase())
    return ShowStoreNotice(Bank::WaitForPurchaseFinishedHeader(), Bank::WaitForPurchaseFinishedMessage());
  const Platform::Product* product = FindProduct(productId);
  if (!product || !product->availableToPurchase) {
    Engine::Log::Warning("The store does not sell " + productId);
    OnPurchaseSuccessful.Clear();  // its listeners only wait for this purchase
    ShowFailure();
    return OnPurchaseFailedEvent.CallListeners();
  }
  pendingPurchases.push_back(
      {.receipt = {.productId = productId}, .statusChangedAt = ServerNow(), .playerIsWaiting = true});
  ShowSpinnerUntilTimeout();
  Store().InitiatePurchase(productId);
}

void InAppPurchaseService::ShowSpinnerUntilTimeout() {
  auto& routines = *ServiceLocator::GetRoutineService();
  routines.StopRoutine(timeoutRoutine);
  timeoutRoutine = routines.StartRoutine(WaitForTimeout());
}

/// Lets the purchase fail after purchaseTimeout. The countdown only begins when the player has left the
/// store's window.
Engine::Routine InAppPurchaseService::WaitForTimeout() {
  int secondsWaited = 0;  // stays 0 while the store's window is open
  while (secondsWaited < purchaseTimeout) {
    // Hold a new spinner each time, as the old one could time out while the player is in the store's window.
    if (secondsWaited == 0) spinner = LoadingScreen::HoldSpinner(purchaseTimeout + 1);
    co_await Engine::Seconds(1);
    secondsWaited = Store().IsAskingPlayer() ? 0 : secondsWaited + 1;
  }
  const auto waiting = std::ranges::find_if(pendingPurchases, &InAppPurchase::playerIsWaiting);
  if (waiting != pendingPurchases.end()) PurchaseFailed(*waiting);
}

/// Called by the store when the player has cancelled the purchase or can't pay.
void InAppPurchaseService::OnPurchaseFailed(const std::string& productId, Platform::PurchaseFailure reason) {
  if (reason != Platform::PurchaseFailure::UserCancelled)
    Platform::ReportCrash(
        "In app purchase failed: " + std::string(Engine::NamesOf<Platform::PurchaseFailure>::Name(reason)),
        "IAP failed for " + productId);
  TrackPurchase(productId, /*success=*/false);
  // Null if the purchase has timed out, as it is then no longer pending.
  InAppPurchase* purchase = FindUnpaidPurchase(productId);
  if (!purchase) return;
  if (reason == Platform::PurchaseFailure::UserCancelled)
    PurchaseCancelled(*purchase);
  else
    PurchaseFailed(*purchase);
}

/// Shows no message, as the player has cancelled the purchase.
void InAppPurchaseService::PurchaseCancelled(InAppPurchase& purchase) {
  ClearPurchase();
  RemoveFromPending(purchase);
  OnPurchaseFailedEvent.CallListeners();
}

/// A paid purchase stays pending until the backend has granted it.
void InAppPurchaseService::PurchaseFailed(InAppPurchase& purchase) {
  ClearPurchase();
  if (purchase.IsPaid()) {
    purchase.playerIsWaiting = false;
    ShowStoreNotice(Bank::DelayedPurchaseHeader(), Bank::DelayedPurchaseMessage());
  } else {
    RemoveFromPending(purchase);
    ShowFailure();
  }
  OnPurchaseFailedEvent.CallListeners();
}

/// Opens the purchase status screen, which says that the purchase has failed.
void InAppPurchaseService::ShowFailure() {
  constexpr ItemType ignoredItem = ItemType::Pet;  // the screen only shows the item of a successful purchase
  OnShowPurchaseStatus.CallListeners(ignoredItem, /*success=*/false);
}

/// Removes the spinner, and the listeners that wait for the purchase. Despite the name, the purchase may
/// still be pending.
void InAppPurchaseService::ClearPurchase() {
  HideSpinner();
  OnPurchaseSuccessful.Clear();
}

/// Also stops the timeout, which belongs to the spinner.
void InAppPurchaseService::HideSpinner() {
  ServiceLocator::GetRoutineService()->StopRoutine(timeoutRoutine);
  timeoutRoutine = {};
  spinner = {};
}

// ---- granting

/// Called by the store when the player has paid, and again at each start of the game until the order is
/// confirmed. So the player may have started the purchase in an earlier session.
void InAppPurchaseService::ProcessPurchase(const Platform::Receipt& receipt) {
  const bool isAlreadyRedeeming = FindPurchaseByOrder(receipt.orderId);
  if (receipt.orderId.empty() || isAlreadyRedeeming) return;
  InAppPurchase* purchase = FindUnpaidPurchase(receipt.productId);
  if (!purchase) purchase = &pendingPurchases.emplace_back();
  purchase->receipt = receipt;
  purchase->statusChangedAt = ServerNow();
  Redeem(receipt);
}

/// Lets the backend check the receipt and grant the items. Repeats this until the backend answers.
void InAppPurchaseService::Redeem(const Platform::Receipt& receipt) {
  const auto action = std::make_shared<RedeemReceiptAction>(receipt);
  // The listener belongs to the action, so it captures a plain pointer.
  action->OnDone().RegisterListener(
      [this, receipt, action = action.get()](const RedeemReceiptResult& result) {
        if (!result.InfoResultPayload) return RejectPurchase(receipt, result.Status);
        // If the player has changed the inventory since the request, the answer is out of date. Then
        // ApplyInventory fetches the inventory again before the purchase completes.
        ServiceLocator::GetBackendService()->ApplyInventory(*result.InfoResultPayload, AnswerTo(*action),
                                                            [this, receipt] { CompletePurchase(receipt); });
      });
  action->RegisterErrorEvent([this, receipt](const std::string&) {
    ServiceLocator::GetRoutineService()->ExecuteWithDelay([this, receipt] { Redeem(receipt); },
                                                          secondsUntilRedeemingAgain);
  });
  ActionService::Instance().ExecuteImmediate(action);
}

/// Called when the purchase has arrived in the inventory. Confirms the order, so that the store doesn't send
/// it again, and tells the player.
void InAppPurchaseService::CompletePurchase(const Platform::Receipt& receipt) {
  const InAppPurchase* purchase = FindPurchaseByOrder(receipt.orderId);
  if (!purchase) return;
  const bool playerIsWaiting = purchase->playerIsWaiting;
  RemoveFromPending(*purchase);  // deletes `purchase`
  if (receipt.productId == BackendSettings::UNLIMITED_LIVES_PLAYFAB_ID) ExtendUnlimitedLives(receipt);
  TrackPurchase(receipt.productId, /*success=*/true);
  if (playerIsWaiting) {
    HideSpinner();
    CallAndRemoveListeners(OnPurchaseSuccessful);
  } else {
    MarkPromotionAsBought(receipt.productId);
  }
  // Save first: the store doesn't send a confirmed order again.
  UserService::Instance().SaveUserData();
  Store().ConfirmPurchase(receipt.orderId);
  if (playerIsWaiting)
    ShowSuccess(receipt.productId);
  else
    ShowLateSuccess(receipt.productId);
}

/// Opens the purchase status screen, and then tells the listeners that the order is confirmed.
void InAppPurchaseService::ShowSuccess(const std::string& productId) {
  const ItemType content = MainContent(CatalogService::Instance().GetItem(productId));
  OnShowPurchaseStatus.CallListeners(content, /*success=*/true);
  CallAndRemoveListeners(OnPurchaseGotConfirmed);
}

/// Called when the backend has refused the receipt, so that the player gets nothing.
void InAppPurchaseService::RejectPurchase(const Platform::Receipt& receipt, const std::string& status) {
  const InAppPurchase* purchase = FindPurchaseByOrder(receipt.orderId);
  if (!purchase) return;
  const bool playerIsWaiting = purchase->playerIsWaiting;
  RemoveFromPending(*purchase);  // deletes `purchase`
  Platform::ReportCrash("In app purchase refused: " + status, "IAP refused for " + receipt.productId);
  // The store sends an order again until it is confirmed. That makes no sense if another account has already
  // received the items.
  if (status == "ReceiptAlreadyUsed") Store().ConfirmPurchase(receipt.orderId);
  if (!playerIsWaiting) return;
  ClearPurchase();  // ends the player's waiting
  ShowStoreNotice(Bank::PurchaseFailedHeadline(), Bank::PurchaseValidationFailed());
  OnPurchaseFailedEvent.CallListeners();
}

void InAppPurchaseService::TrackPurchase(const std::string& productId, bool success) const {
  const Platform::Product* found = FindProduct(productId);
  const Platform::Product product = found ? *found : Platform::Product{};
  const int cents = GetUSDPrice(productId, /*inCents=*/true);
  // The names of these fields come from the analytics service.
  DataCortexTrackingService::Instance().SendGameEconomyEvent(
      {.spendCurrency = "USD",
       .spendType = success ? "cash_purchase" : "failed_purchase",
       .spendAmount = cents / 100,  // in whole dollars
       .kingdom = "resource_pack",
       .phylum = productId,
       .order = success ? "success" : "failure",
       .species = product.isoCurrencyCode,
       .float1 = product.localizedPrice,
       .sendImmediate = true});
  if (!success) return;
  const ItemVO* item = CatalogService::Instance().GetItem(productId);
  // Report milestones to the analytics.
  if (item && item->HasTag(PromotionTag)) EventTrigger::CheckEventTrigger(EventTriggerEnum::SpecialPurchase);
  EventTrigger::InAppPurchase(cents / 100., "USD");
}

}  // namespace QIV::Backend
