// Purchases for real money: the store takes the payment, the backend checks the receipt and grants the items,
// and only then is the order confirmed. The store sends unconfirmed orders again at the next start of the
// game.
#pragma once
#include "engine/scene/routine.h"
#include "game/core/ids/item_type.h"
#include "game/core/listeners/event_list.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/singleton.h"
#include "game/util/date_time.h"
#include "platform/store/store.h"

namespace QIV::Backend {

/// A pending purchase. Either the player has started it, or the store has sent the receipt of an earlier
/// purchase.
struct InAppPurchase {
  enum class PurchaseStatus { JustTriggered, Paid };
  bool IsPaid() const { return !receipt.orderId.empty(); }
  PurchaseStatus Status() const { return IsPaid() ? PurchaseStatus::Paid : PurchaseStatus::JustTriggered; }

  Platform::Receipt receipt;       // contains only the product's id until the player has paid
  Vexo::DateTime statusChangedAt;  // server time
  bool playerIsWaiting = false;
};

class InAppPurchaseService : public Vexo::Singleton<InAppPurchaseService>, public Platform::IStore::Listener {
 public:
  static constexpr std::string_view InAppPurchaseItemClass = "InAppPurchase", PromotionTag = "Promotion";

  /// Called when the store is ready. Its prices are unknown before that.
  EventList<> OnInitializedInAppPurchaseService{5};
  /// Called when the purchase has arrived in the inventory. The listeners are removed after each purchase,
  /// even a failed one.
  EventList<> OnPurchaseSuccessful{2};
  /// Called after OnPurchaseSuccessful, when the order is confirmed. This event's listeners are removed after
  /// the call.
  EventList<> OnPurchaseGotConfirmed{2};
  EventList<> OnPurchaseFailedEvent{1};
  /// Called when a purchase is no longer pending, even if the player no longer waits.
  EventList<const InAppPurchase&> OnPurchaseFinished{1};
  /// Called to open the purchase status screen, but not if the player has cancelled. `item` is Coins, Lives
  /// or Diamonds. If `success` is false, ignore `item`.
  EventList<ItemType /*item*/, bool /*success*/> OnShowPurchaseStatus{1};

  /// Adds a product that isn't in the catalog. Call this before Finalize. The product's price comes from the
  /// store.
  void AddProduct(std::string productId, Platform::ProductType type) {
    addedProducts.push_back({.id = std::move(productId), .type = type});
  }
  /// Despite the name, starts the store: tells it which products the game sells. The store then calls
  /// OnInitialized or OnInitializeFailed. Load the catalog first. After a failure, call this function again.
  void Finalize();
  bool IsInitialized() const { return initialized; }
  bool IsAllowedToMakePurchase() const { return pendingPurchases.empty(); }
  /// The first pending purchase of the product, or null. Valid until the next frame.
  const InAppPurchase* GetInAppPurchaseByProduct(std::string_view productId) const;
  /// Opens the store's window, where the player pays. Shows the spinner until the purchase ends or times out.
  /// While another purchase is pending, only shows a notice.
  void BuyProduct(const std::string& productId);

  /// The store's price in the player's currency; nullopt or 0 if the store doesn't list the product.
  std::optional<std::string> GetCurrencyString(std::string_view productId) const;
  double GetCurrencyValue(std::string_view productId) const;
  /// The catalog's price. Unless `inCents`, it is rounded down to whole dollars.
  static int GetUSDPrice(const std::string& productId, bool inCents);

 private:
  void OnInitialized() override;
  void OnInitializeFailed(const std::string& reason) override;
  void ProcessPurchase(const Platform::Receipt& receipt) override;
  void OnPurchaseFailed(const std::string& productId, Platform::PurchaseFailure reason) override;

  std::vector<Platform::ProductDefinition> ProductsToSell() const;
  const Platform::Product* FindProduct(std::string_view productId) const;
  InAppPurchase* FindUnpaidPurchase(std::string_view productId);
  InAppPurchase* FindPurchaseByOrder(std::string_view orderId);
  void RemoveFromPending(const InAppPurchase& purchase);
  void ShowSpinnerUntilTimeout();
  Engine::Routine WaitForTimeout();
  void PurchaseFailed(InAppPurchase& purchase);
  void PurchaseCancelled(InAppPurchase& purchase);
  void ShowFailure();
  void ClearPurchase();
  void HideSpinner();

  void Redeem(const Platform::Receipt& receipt);
  void CompletePurchase(const Platform::Receipt& receipt);
  void ShowSuccess(const std::string& productId);
  void RejectPurchase(const Platform::Receipt& receipt, const std::string& status);
  void TrackPurchase(const std::string& productId, bool success) const;

  bool isStoreStarted = false, initialized = false;
  std::vector<Platform::ProductDefinition> addedProducts;
  std::vector<InAppPurchase> pendingPurchases;
  Engine::RoutineHandle timeoutRoutine;
  Vexo::SpinnerToken spinner;  // while the player waits for a purchase
};

}  // namespace QIV::Backend
