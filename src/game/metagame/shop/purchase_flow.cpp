/*
 * Takes the player from an offer to a bought item in stages. ItemPurchase opens the confirm dialog
 * with a callback from WhenPayable; confirming checks login and balance in CheckCurrencyPurchase,
 * which may detour through the gem shop or the coin conversion, and then TriggerItemPurchase asks
 * the backend. The class itself keeps no state: what a later stage needs travels in lambda
 * captures. CheckForLives and OutOfLivesPurchase cover the case of a player without lives, and the
 * latter joins the same path with the refill bundle.
 */
#include "game/metagame/shop/purchase_flow.h"

#include <stdexcept>

#include "game/backend/actions/item_actions.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/metagame/shop/convert_coins_ui.h"
#include "game/metagame/shop/diamond_shop_ui.h"
#include "game/metagame/shop/out_of_lives_ui.h"
#include "game/metagame/shop/pending_purchase.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/lives_service.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV {

using Backend::UserService;

namespace {
/// Sums up the prices of pets that are being bought: the balance changes only when the backend answers, which
/// may take long.
std::uint32_t CoinsOwedForPets() {
  using Purchase = PlayFabPurchasePetAction;
  const auto& queue = ActionService::Instance();
  std::uint32_t owed = 0;
  // Both lists count, as neither kind of purchase has been answered yet: a running pet for 300 and
  // a waiting one for 500 make 800. A pet that the catalog lacks adds nothing.
  for (const auto& purchases : {queue.Running<Purchase>(), queue.Waiting<Purchase>()})
    for (const Purchase* purchase : purchases)
      if (const auto* pet = CatalogService::Instance().GetItem(purchase->Record().itemId))
        owed += PurchaseFlow::GetItemPriceAndCurrency(*pet).price;
  return owed;
}

/// Calls `buy` if the player can pay the price in the dialog. Otherwise, first opens a screen where the
/// player can get more coins or gems.
void BuyOrOfferCurrency(PurchaseConfirmUI& dialog, const PurchaseConfirmUI::Callback& buy,
                        const PurchaseFlow::Action& onOffline) {
  const Engine::Ref<PurchaseConfirmUI> dialogRef = &dialog;  // becomes null if the dialog is destroyed
  // The count of showings is captured by value now and compared later. If it was 4 and the dialog
  // has since been shown for another offer, it is 5, and `buy`, which belongs to the old offer,
  // isn't called.
  const auto onPayable = [dialogRef, timesShown = dialog.TimesShown(), buy] {
    const bool isOpen = dialogRef && dialogRef->InitializedOrOpen();
    const bool showsSameOffer = isOpen && dialogRef->TimesShown() == timesShown;
    if (showsSameOffer) buy(*dialogRef);
  };
  // This wrapper is never empty, even if `onOffline` is. CheckCurrencyPurchase therefore checks
  // the login for every purchase that comes through here.
  const auto onOfflineNoticeClosed = [dialogRef, onOffline] {
    CloseIfOpen(dialogRef.Get());
    if (onOffline) onOffline();
  };
  PurchaseFlow::CheckCurrencyPurchase(ItemTypeStringExtension::ToItemType(dialog.PriceCurrency()),
                                      dialog.Price(), onPayable, onOfflineNoticeClosed);
}
}  // namespace

// Returns false even if the login started here succeeds a moment later, so the caller has to stop
// and let the player try again.
bool PurchaseFlow::RequireLogin(Action onNoticeClosed) {
  Backend::BackendService& backend = *ServiceLocator::GetBackendService();
  if (backend.IsOnlineAndLoggedIn()) return true;
  backend.ReLoginToPlayFab(/*showSpinner=*/false);  // so that the player's next attempt succeeds
  ServiceLocator::GetUIService()->GetUIContainer<OfflineNoticeUI>().ShowOfflineNotice(
      std::move(onNoticeClosed));
  return false;
}

void PurchaseFlow::CheckCurrencyPurchase(ItemType currency, std::uint32_t amount, Action onDone,
                                         Action onOffline) {
  // Without `onOffline`, the login isn't checked at all, and the known balance alone decides.
  if (onOffline && !RequireLogin(std::move(onOffline))) return;
  const std::uint32_t owed = currency == ItemType::Coins ? CoinsOwedForPets() : 0;
  // With 250 coins, a price of 100 and 200 owed for pets, 300 are needed, so the player can't pay
  // yet.
  if (UserService::Instance().HasEnoughCurrency(currency, amount + owed)) return onDone();
  // While pets are unpaid, the real balance isn't settled. The player is asked to wait instead of
  // being offered more coins, and `onDone` isn't called.
  if (owed > 0) return PendingPurchase::ShowWaitNotice();

  // From here on `owed` is 0, so `amount` alone is what the player needs.
  Vexo::UIService& ui = *ServiceLocator::GetUIService();
  IGameService& game = *ServiceLocator::GetGameService();
  if (currency == ItemType::Diamonds)
    ui.GetUIContainer<Metagame::UI::DiamondShopUI>().Show(
        game, [amount, onDone, buyer = UserService::Instance().PlayFabUserId()] {
          const UserService& user = UserService::Instance();
          const bool isSameAccount = user.PlayFabUserId() == buyer;  // another one must not pay for this
          // The balance is checked again, because a visit to the shop doesn't prove that enough
          // gems were bought.
          if (isSameAccount && user.HasEnoughCurrency(ItemType::Diamonds, amount)) onDone();
        });
  else if (currency == ItemType::Coins)
    ui.GetUIContainer<ConvertCoinsUI>().Show(game, amount, std::move(onDone));
}

void PurchaseFlow::CheckItemPurchase(const ItemVO& item, Action onDone, Action onOffline) {
  const ItemPriceCurrency cost = GetItemPriceAndCurrency(item);
  CheckCurrencyPurchase(cost.currency, cost.price, std::move(onDone), std::move(onOffline));
}

PurchaseConfirmUI::Callback PurchaseFlow::WhenPayable(PurchaseConfirmUI::Callback buy, Action onOffline) {
  // Each tap on the confirm button runs the whole check again. The captures are passed on by
  // reference and not moved out, so that the next tap still finds them.
  return [buy = std::move(buy), onOffline = std::move(onOffline)](PurchaseConfirmUI& dialog) {
    BuyOrOfferCurrency(dialog, buy, onOffline);
  };
}

void PurchaseFlow::ItemPurchase(const ItemVO& item, std::string_view title, std::string_view description,
                                PurchaseCallback onDone, PurchaseConfirmUI::Callback onCancel,
                                Action onOffline) {
  // The item is captured by value, since the dialog may stay open longer than the caller's
  // reference is valid.
  const auto buy = [item, onDone](PurchaseConfirmUI& dialog) { TriggerItemPurchase(dialog, item, onDone); };
  ServiceLocator::GetUIService()->GetUIContainer<PurchaseConfirmUI>().Show(
      title, description, WhenPayable(buy, std::move(onOffline)), item,
      SpriteConfiguration::Instance()->GetItemSprite(ItemTypeStringExtension::ToItemType(item.ItemId)),
      std::move(onCancel));
}

void PurchaseFlow::TriggerItemPurchase(PurchaseConfirmUI& dialog, const ItemVO& item,
                                       PurchaseCallback onDone) {
  // A refill is useless if the lives have become full in the meantime.
  const auto isUseless = [type = ItemTypeStringExtension::ToItemType(item.ItemId)] {
    return type == ItemType::RefillLivesBundle && LivesService::Instance().IsAtMaxLives();
  };
  // Nothing is bought here, so `onDone` isn't called.
  if (isUseless()) return CloseWithPopupsAbove(&dialog);
  const auto purchase = PendingPurchase::Begin(item.ItemId, {.dialog = &dialog});
  if (!purchase) return;
  const auto purchased = [purchase, onDone](const PlayFab::PurchaseItemResult& result) {
    // The dialog is closed before `onDone` runs, so that whatever `onDone` opens comes after it.
    purchase->CloseDialog();
    if (onDone) onDone(result);
  };
  // Checks the lives a second time, as they may have filled up while the request was under way.
  // The refusal then costs the player nothing, and the dialog closes without an error message.
  const auto refused = [purchase, isUseless] {
    isUseless() ? purchase->CloseDialog() : PendingPurchase::ShowFailure();
  };
  UserService::Instance().PurchaseItem(item, purchase->WhenAnswered(purchased),
                                       purchase->WhenRefused(refused));
}

void PurchaseFlow::CheckForLives(LivesCallback onDoneCallback) {
  if (!onDoneCallback) throw std::invalid_argument("onDoneCallback is not allowed to be null");
  LivesService& lives = LivesService::Instance();
  // Must come before the check below, which would otherwise read an outdated number of lives.
  lives.RecalculateLives(/*calculateLocalOnly=*/true);
  // Unlimited lives count even when the number of lives is 0.
  if (lives.Lives.Value() >= 1 || lives.HasUnlimitedLives())
    return onDoneCallback(OutOfLivesUserActionEnum::NotOutOfLives);
  ServiceLocator::GetUIService()->GetUIContainer<OutOfLivesUI>().Show(std::move(onDoneCallback));
}

const PurchaseFlow::ItemVO* PurchaseFlow::RefillLivesItem() {
  return CatalogService::Instance().GetItem(
      ItemTypeStringExtension::ToPlayfabString(ItemType::RefillLivesBundle));
}

void PurchaseFlow::OutOfLivesPurchase(PurchaseCallback onDone) {
  const ItemVO* refill = RefillLivesItem();
  // Without the bundle, no dialog opens and `onDone` isn't called.
  if (!refill) return Engine::Log::Error("The catalog has no RefillLivesBundle");
  // No cancel callback is passed, so cancelling just closes the dialog.
  ItemPurchase(*refill, ItemTypeStringExtension::ToTranslation(ItemType::Lives),
               Loc::ScriptLocalization::PurchaseFlow::RefillLives(), std::move(onDone));
}

}  // namespace QIV
