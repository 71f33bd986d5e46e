// Buys things for coins or gems, and helps a player who can't pay.
#pragma once
#include <functional>

#include "game/metagame/shop/out_of_lives_user_action.h"
#include "game/metagame/shop/purchase_confirm_ui.h"
#include "game/player/user_service/user_service.h"

namespace QIV {

/// Callbacks may come much later or never: what they capture must be held by Engine::Ref or by value.
class PurchaseFlow {
 public:
  using Action = std::function<void()>;
  using ItemVO = QIV::ItemVO;
  using PurchaseCallback = Backend::UserService::PurchaseCallback;
  using LivesCallback = std::function<void(OutOfLivesUserActionEnum)>;

  /// Calls `onDone` when the player can pay: at once, or after the gem shop or the coin conversion. If
  /// `onOffline` is set and the player is offline, shows a notice instead, and calls `onOffline` when the
  /// notice closes.
  static void CheckCurrencyPurchase(ItemType currency, std::uint32_t amount, Action onDone,
                                    Action onOffline = {});
  static void CheckItemPurchase(const ItemVO& item, Action onDone, Action onOffline = {});
  /// Returns a callback for the confirm button. It calls `buy` when the player can pay the price, unless the
  /// dialog has closed or changed in the meantime. Offline, it shows a notice, closes the dialog and calls
  /// `onOffline`.
  static PurchaseConfirmUI::Callback WhenPayable(PurchaseConfirmUI::Callback buy, Action onOffline = {});
  /// Asks the player, checks the price, and buys.
  static void ItemPurchase(const ItemVO& item, std::string_view title, std::string_view description,
                           PurchaseCallback onDone, PurchaseConfirmUI::Callback onCancel = {},
                           Action onOffline = {});
  /// Buys the item, shows the spinner, and closes the dialog after a success. Buys no refill if lives are
  /// full.
  static void TriggerItemPurchase(PurchaseConfirmUI& dialog, const ItemVO& item, PurchaseCallback onDone);

  /// If the player isn't out of lives, reports NotOutOfLives at once. Otherwise, opens the out-of-lives
  /// dialog, and reports what the player does there.
  static void CheckForLives(LivesCallback onDoneCallback);
  static void OutOfLivesPurchase(PurchaseCallback onDone);
  /// Null if the catalog has no such item.
  static const ItemVO* RefillLivesItem();

  static ItemPriceCurrency GetItemPriceAndCurrency(const ItemVO& item) {
    return Backend::UserService::Instance().GetItemPriceAndCurrency(item);
  }
  /// Whether the player is logged in to the backend. If not, tries to log in again, and shows the offline
  /// notice, which calls `onNoticeClosed`.
  static bool RequireLogin(Action onNoticeClosed = {});
};

}  // namespace QIV
