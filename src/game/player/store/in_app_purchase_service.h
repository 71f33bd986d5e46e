// Purchases for real money: the store takes the payment, the backend checks the receipt and grants, and only
// then is the order confirmed. What a kill interrupts, the store brings again at the next start.
#pragma once
#include "engine/scene/routine.h"
#include "game/core/ids/item_type.h"
#include "game/core/listeners/event_list.h"
#include "game/core/loading/i_loading_screen.h"
#include "game/core/singleton.h"
#include "game/util/date_time.h"
#include "platform/store/store.h"

namespace QIV::Backend {

/// From the player's tap, or from a receipt that comes by itself, until the order is granted or has failed.
struct InAppPurchase {
  enum class PurchaseStatus { JustTriggered, Paid };
  bool IsPaid() const { return !receipt.orderId.empty(); }
  PurchaseStatus Status() const { return IsPaid() ? PurchaseStatus::Paid : PurchaseStatus::JustTriggered; }

  Platform::Receipt receipt;       // until it is paid, only the product's id
  Vexo::DateTime statusChangedAt;  // server time
  bool playerIsWaiting = false;
};

class InAppPurchaseService : public Vexo::Singleton<InAppPurchaseService>, public Platform::IStore::Listener {
 public:
  static constexpr std::string_view InAppPurchaseItemClass = "InAppPurchase", PromotionTag = "Promotion";

  /// Prices are known from here on.
  EventList<> OnInitializedInAppPurchaseService{5};
  /// What was bought is in the inventory. Emptied after every purchase, however it ends.
  EventList<> OnPurchaseSuccessful{2};
  /// After that, when the store has closed the order. Emptied when it was told.
  EventList<> OnPurchaseGotConfirmed{2};
  EventList<> OnPurchaseFailedEvent{1};
  /// This one is no longer pending, however it has ended, also when no player waits for it any more.
  EventList<const InAppPurchase&> OnPurchaseFinished{1};
  /// For the purchase status screen: Coins, Lives or Diamonds after a success, Pet after a failure. Not when
  /// the player has cancelled.
  EventList<ItemType /*item*/, bool /*success*/> OnPurchaseEnded{1};

  /// One more than the catalog lists, before Finalize. The store must know its price.
  void AddProduct(std::string productId, Platform::ProductType type) {
    addedProducts.push_back({.id = std::move(productId), .type = type});
  }
  /// Once the catalog is there: offers its products to the store. After a failure it may be called again.
  void Finalize();
  bool IsInitialized() const { return initialized; }
  /// No purchase is pending.
  bool IsAllowedToMakePurchase() const { return pendingPurchases.empty(); }
  /// The first that is pending, if there is one. Good until the next frame.
  const InAppPurchase* GetInAppPurchaseByProduct(std::string_view productId) const;
  /// Behind the spinner. While another purchase is pending it only shows a notice.
  void BuyProduct(const std::string& productId);

  /// The store's price in the player's currency: none and 0 when it does not list the product.
  std::optional<std::string> GetCurrencyString(std::string_view productId) const;
  double GetCurrencyValue(std::string_view productId) const;
  /// From the catalog; whole dollars are rounded down.
  static int GetUSDPrice(const std::string& productId, bool inCents);

 private:
  void OnInitialized() override;
  void OnInitializeFailed(const std::string& reason) override;
  void ProcessPurchase(const Platform::Receipt& receipt) override;
  void OnPurchaseFailed(const std::string& productId, Platform::PurchaseFailure reason) override;

  const Platform::Product* FindProduct(std::string_view productId) const;
  InAppPurchase* FindUnpaid(std::string_view productId);
  InAppPurchase* FindOrder(std::string_view orderId);
  void RemovePending(const InAppPurchase* purchase);
  void WaitBehindSpinner();
  Engine::Routine WaitForTimeout();
  void PurchaseFailed(InAppPurchase& purchase);
  void PurchaseCancelled(InAppPurchase& purchase);
  void ClearPurchase();

  void Redeem(const Platform::Receipt& receipt);
  void Granted(const Platform::Receipt& receipt);
  void Refused(const Platform::Receipt& receipt, const std::string& status);
  void TrackPurchase(const std::string& productId, bool success) const;

  bool storeWasAsked = false, initialized = false;
  std::vector<Platform::ProductDefinition> addedProducts;
  std::vector<InAppPurchase> pendingPurchases;
  Engine::RoutineHandle timeoutRoutine;
  Vexo::SpinnerToken spinner;  // for the player who pays
};

}  // namespace QIV::Backend
