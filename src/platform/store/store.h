// The store that sells products for real money.
#pragma once
#include <functional>
#include <string>
#include <vector>

#include "engine/base/tracked.h"
#include "engine/describe/names.h"
#include "platform/provided.h"

namespace Platform {

enum class ProductType { Consumable, NonConsumable };
Engine::Enum<ProductType::Consumable, ProductType::NonConsumable> Names(ProductType);

enum class PurchaseFailure { UserCancelled, PurchasingUnavailable, AlreadyOwned, PaymentDeclined };
Engine::Enum<PurchaseFailure::UserCancelled, PurchaseFailure::PaymentDeclined> Names(PurchaseFailure);

/// A product that the game offers. A store with its own titles and prices uses only id and type.
struct ProductDefinition {
  std::string id{};
  ProductType type = ProductType::Consumable;
  std::function<std::string()> title{};  // a function, as the language may change
  std::string picture{};                 // path of a sprite in the game's content
  int usdCents = 0;
};

/// A product as the store offers it to this player, with a local price.
struct Product {
  std::string id{};
  bool availableToPurchase = true;
  std::string localizedPriceString{}, isoCurrencyCode{};
  double localizedPrice = 0;
};

/// Proof that the player has paid.
struct Receipt {
  std::string productId{}, orderId{};
  std::string signature{};  // proves to the backend that the receipt comes from the store
};

class IStore {
 public:
  /// These functions are called in a later frame, never inside a call to IStore.
  class Listener {
   public:
    virtual void OnInitialized() = 0;
    virtual void OnInitializeFailed(const std::string& reason) = 0;
    /// Called again after every start of the game until the order is confirmed.
    virtual void ProcessPurchase(const Receipt& receipt) = 0;
    virtual void OnPurchaseFailed(const std::string& productId, PurchaseFailure reason) = 0;

   protected:
    ~Listener() = default;
  };

  virtual ~IStore() = default;
  virtual void Initialize(const std::vector<ProductDefinition>& products, Engine::Ref<Listener> listener) = 0;
  /// Null if the store doesn't list the product.
  virtual const Product* FindProduct(std::string_view id) const = 0;
  /// Later, the store calls the listener's ProcessPurchase or OnPurchaseFailed.
  virtual void InitiatePurchase(const std::string& productId) = 0;
  /// Whether the store's own window is open. While it is open, purchases must not time out.
  virtual bool IsAskingPlayer() const = 0;
  /// Call this when the player has received the purchase: the store then forgets the order. An implementation
  /// for an online store must first wait for Files::WhenSaved(), as a power cut can undo the game's last
  /// writes.
  virtual void ConfirmPurchase(const std::string& orderId) = 0;

  /// See EmbeddedStore.
  static std::unique_ptr<IStore> Embedded();
};

}  // namespace Platform
