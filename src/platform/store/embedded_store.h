// A store that charges no money.
#pragma once
#include <optional>

#include "platform/prompt.h"
#include "platform/store/store.h"
#include "platform/stored_record.h"

namespace Platform {

/// Shows a Prompt for each purchase. Paid orders stay in store_orders.json until the game confirms them.
/// Tests can use Faults to lose the store's answer. Then the game gets the order when it resumes or starts
/// again.
class EmbeddedStore : public Engine::Tracked, public IStore {
 public:
  enum class Outcome { Paid, Cancelled, Declined, NoAnswer };
  /// Gives the next purchase this outcome, without a Prompt.
  static void SetNextOutcome(std::optional<Outcome> outcome);

  EmbeddedStore();
  void Initialize(const std::vector<ProductDefinition>& definitions, Engine::Ref<Listener> listener) override;
  const Product* FindProduct(std::string_view id) const override;
  void InitiatePurchase(const std::string& productId) override;
  bool IsAskingPlayer() const override { return prompt && Prompts::IsOpen(prompt); }
  void ConfirmPurchase(const std::string& orderId) override;

 private:
  struct Listing {
    ProductDefinition definition;
    Product product;
  };
  struct Order {
    static void Describe(Engine::Description<Order>& d) { d.Fields<&Order::productId, &Order::orderId>(); }
    std::string productId, orderId;
  };
  struct Orders {
    static void Describe(Engine::Description<Orders>& d) { d.Fields<&Orders::unconfirmed, &Orders::owned>(); }
    std::vector<Order> unconfirmed;
    std::vector<std::string> owned;  // ids of products that are bought only once
  };

  const Listing* FindListing(std::string_view id) const;
  void FinishPurchase(const std::string& productId, Outcome outcome);
  void StoreOrder(const std::string& productId, bool deliver);
  void ReportFailure(const std::string& productId, PurchaseFailure reason);
  void DeliverOrder(const Order& order);
  void DeliverUnconfirmedOrders();
  void OnPause(bool paused);

  std::vector<Listing> listings;
  Engine::Ref<Listener> listener;
  StoredRecord<Orders> orders{"store_orders.json"};
  Prompts::Id prompt = 0;
};

}  // namespace Platform
