#include "platform/store/embedded_store.h"

#include <algorithm>

#include "engine/app/app.h"
#include "engine/system/crypto.h"
#include "engine/system/device.h"
#include "platform/backend/signatures.h"
#include "platform/faults.h"
#include "platform/later.h"

namespace Platform {

namespace {
struct NextPurchase {
  std::optional<EmbeddedStore::Outcome> outcome;
};

std::string DollarText(int cents) {
  return '$' + std::to_string(cents / 100) + (cents % 100 < 10 ? ".0" : ".") + std::to_string(cents % 100);
}
}  // namespace

std::unique_ptr<IStore> IStore::Embedded() { return std::make_unique<EmbeddedStore>(); }

void EmbeddedStore::SetNextOutcome(std::optional<Outcome> outcome) {
  Engine::State::Part<NextPurchase>().outcome = outcome;
}

EmbeddedStore::EmbeddedStore() { Engine::App::OnPause().Add(Engine::Listen<&EmbeddedStore::OnPause>(this)); }

void EmbeddedStore::Initialize(const std::vector<ProductDefinition>& definitions,
                               Engine::Ref<Listener> newListener) {
  listener = newListener;
  const Fault fault = Faults::Of(Service::Store).Take();
  Later(this, fault.delay, [this, fault, definitions] {
    if (!listener) return;
    if (fault.kind != Fault::Kind::None) return listener->OnInitializeFailed("PurchasingUnavailable");
    listings.clear();
    for (const ProductDefinition& definition : definitions)
      listings.push_back({definition,
                          {.id = definition.id,
                           .availableToPurchase = definition.usdCents > 0,
                           .localizedPriceString = DollarText(definition.usdCents),
                           .isoCurrencyCode = "USD",
                           .localizedPrice = definition.usdCents / 100.}});
    listener->OnInitialized();
    DeliverUnconfirmed();
  });
}

const EmbeddedStore::Listing* EmbeddedStore::FindListing(std::string_view id) const {
  for (const Listing& listing : listings)
    if (listing.product.id == id) return &listing;
  return nullptr;
}

const Product* EmbeddedStore::FindProduct(std::string_view id) const {
  const Listing* listing = FindListing(id);
  return listing ? &listing->product : nullptr;
}

void EmbeddedStore::InitiatePurchase(const std::string& productId) {
  const Listing* listing = FindListing(productId);
  if (!listing || Engine::Device::Network() == Engine::Reachability::None)
    return Refuse(productId, PurchaseFailure::PurchasingUnavailable);
  if (std::ranges::count(orders->owned, productId)) return Refuse(productId, PurchaseFailure::AlreadyOwned);
  if (const auto outcome = std::exchange(Engine::State::Part<NextPurchase>().outcome, {}))
    return Finish(productId, *outcome);

  prompt = Prompts::Post(this,
                         {.kind = Prompt::Kind::Purchase,
                          .title = listing->definition.title(),
                          .detail = listing->product.localizedPriceString,
                          .picture = listing->definition.picture,
                          .choices = {{"buy"}, {"cancel"}},
                          .defaultChoice = "buy",
                          .backChoice = "cancel"},
                         [this, productId](const Prompt::Answer& answer) {
                           Finish(productId, answer.choice == "buy" ? Outcome::Paid : Outcome::Cancelled);
                         });
}

void EmbeddedStore::Finish(const std::string& productId, Outcome outcome) {
  if (outcome == Outcome::NoAnswer) return;
  if (outcome == Outcome::Cancelled) return Refuse(productId, PurchaseFailure::UserCancelled);
  if (outcome == Outcome::Declined) return Refuse(productId, PurchaseFailure::PaymentDeclined);
  const Fault fault = Faults::Of(Service::Store).Take();
  Later(this, fault.delay, [this, productId, fault] {
    if (fault.kind == Fault::Kind::Fails) return Refuse(productId, PurchaseFailure::PurchasingUnavailable);
    Pay(productId, fault.kind != Fault::Kind::LosesAnswer);
  });
}

/// Saves the order. If that fails, refuses the purchase.
void EmbeddedStore::Pay(const std::string& productId, bool tell) {
  const Order order{productId, Engine::Crypto::Hex(Engine::Crypto::RandomBytes(12))};
  const Listing* listing = FindListing(productId);
  const bool boughtOnce = listing && listing->definition.type == ProductType::NonConsumable;
  orders->unconfirmed.push_back(order);
  if (boughtOnce) orders->owned.push_back(productId);
  if (!orders.Save()) {
    orders->unconfirmed.pop_back();
    if (boughtOnce) orders->owned.pop_back();
    return Refuse(productId, PurchaseFailure::PurchasingUnavailable);
  }
  if (tell) Deliver(order);
}

void EmbeddedStore::Refuse(const std::string& productId, PurchaseFailure reason) {
  Later(this, 0, [this, productId, reason] {
    if (listener) listener->OnPurchaseFailed(productId, reason);
  });
}

void EmbeddedStore::Deliver(const Order& order) {
  if (listener)
    listener->ProcessPurchase({.productId = order.productId,
                               .orderId = order.orderId,
                               .signature = SignReceipt(order.productId, order.orderId)});
}

void EmbeddedStore::DeliverUnconfirmed() {
  for (const Order& order : std::vector(orders->unconfirmed)) Deliver(order);
}

void EmbeddedStore::OnPause(bool paused) {
  if (!paused && !listings.empty()) Later(this, 0, [this] { DeliverUnconfirmed(); });
}

void EmbeddedStore::ConfirmPurchase(const std::string& orderId) {
  if (std::erase_if(orders->unconfirmed, [&](const Order& order) { return order.orderId == orderId; }))
    orders.Save();
}

}  // namespace Platform
