/*
 * Walks a purchase from the player's choice to a receipt. InitiatePurchase refuses what can't be
 * sold, then takes an outcome chosen beforehand or asks the player, and both ways lead to
 * FinishPurchase. A paid order is saved by StoreOrder before the listener hears of it, so a lost
 * answer or a restart can't lose it. Until ConfirmPurchase removes the order, it is delivered
 * again after Initialize and on each resume, so the listener must expect the same orderId more
 * than once.
 */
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
// Lives in Engine::State and not in the store, so the static SetNextOutcome needs no EmbeddedStore
// to write to.
struct NextPurchase {
  std::optional<EmbeddedStore::Outcome> outcome;
};

// The cents need two digits: 1905 gives "$19" and ".0" and "5", while 1999 gives "$19" and "." and
// "99". Expects zero or more, as a negative amount would put a minus sign after the point.
std::string DollarText(int cents) {
  return '$' + std::to_string(cents / 100) + (cents % 100 < 10 ? ".0" : ".") + std::to_string(cents % 100);
}
}  // namespace

std::unique_ptr<IStore> IStore::Embedded() { return std::make_unique<EmbeddedStore>(); }

void EmbeddedStore::SetNextOutcome(std::optional<Outcome> outcome) {
  Engine::State::Get<NextPurchase>().outcome = outcome;
}

EmbeddedStore::EmbeddedStore() { Engine::App::OnPause().Add(Engine::Listen<&EmbeddedStore::OnPause>(this)); }

void EmbeddedStore::Initialize(const std::vector<ProductDefinition>& definitions,
                               Engine::Ref<Listener> newListener) {
  listener = newListener;
  const Fault fault = Faults::Of(Service::Store).TakeNext();
  // The definitions are captured by value, because the caller's vector may be gone when the delay
  // ends.
  CallAfter(this, fault.delay, [this, fault, definitions] {
    if (!listener) return;
    // Here a fault of any kind fails the start, even LosesAnswer, which in a purchase still saves
    // the order.
    if (fault.kind != Fault::Kind::None) return listener->OnInitializeFailed("PurchasingUnavailable");
    // Without this, a second Initialize would list the products twice. It also ends the life of
    // pointers that FindProduct has returned.
    listings.clear();
    // 499 cents become "$4.99" and 4.99. A product of 0 cents is listed, but as not available.
    for (const ProductDefinition& definition : definitions)
      listings.push_back({definition,
                          {.id = definition.id,
                           .availableToPurchase = definition.usdCents > 0,
                           .localizedPriceString = DollarText(definition.usdCents),
                           .isoCurrencyCode = "USD",
                           .localizedPrice = definition.usdCents / 100.}});
    listener->OnInitialized();
    DeliverUnconfirmedOrders();
  });
}

// The pointer leads into `listings`, so don't keep it beyond the next Initialize.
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
    return ReportFailure(productId, PurchaseFailure::PurchasingUnavailable);
  // StoreOrder adds just NonConsumable products to `owned`, so consumables can be bought again and
  // again.
  if (std::ranges::count(orders->owned, productId))
    return ReportFailure(productId, PurchaseFailure::AlreadyOwned);
  // A debug tool or test may have chosen the outcome. Then the player isn't asked.
  const auto chosenOutcome = Engine::State::Get<NextPurchase>().outcome;
  // The checks above return before this line, so a refused purchase leaves the chosen outcome for
  // the next one.
  SetNextOutcome({});  // it applied to this purchase only
  if (chosenOutcome) return FinishPurchase(productId, *chosenOutcome);

  prompt =
      Prompts::Post(this,
                    {.kind = Prompt::Kind::Purchase,
                     .title = listing->definition.title(),
                     .detail = listing->product.localizedPriceString,
                     .picture = listing->definition.picture,
                     .choices = {{"buy"}, {"cancel"}},
                     .defaultChoice = "buy",
                     .backChoice = "cancel"},
                    [this, productId](const Prompt::Answer& answer) {
                      // Any answer other than "buy" counts as a cancellation.
                      FinishPurchase(productId, answer.choice == "buy" ? Outcome::Paid : Outcome::Cancelled);
                    });
}

void EmbeddedStore::FinishPurchase(const std::string& productId, Outcome outcome) {
  if (outcome == Outcome::NoAnswer) return;  // as if the store were stuck
  if (outcome == Outcome::Cancelled) return ReportFailure(productId, PurchaseFailure::UserCancelled);
  if (outcome == Outcome::Declined) return ReportFailure(productId, PurchaseFailure::PaymentDeclined);
  // A debug tool or test may have asked for a failure or a delay.
  const Fault fault = Faults::Of(Service::Store).TakeNext();
  // The fault is taken after the outcomes above, so a cancelled or declined purchase doesn't use
  // it up.
  CallAfter(this, fault.delay, [this, productId, fault] {
    if (fault.kind == Fault::Kind::Fails)
      return ReportFailure(productId, PurchaseFailure::PurchasingUnavailable);
    // With LosesAnswer the order is saved all the same, but the listener hears nothing for now.
    StoreOrder(productId, /*deliver=*/fault.kind != Fault::Kind::LosesAnswer);
  });
}

/// Stores a paid order, which the game gets now if `deliver` is true, or else when it resumes or starts. If
/// the order can't be saved, the purchase fails.
void EmbeddedStore::StoreOrder(const std::string& productId, bool deliver) {
  const Order order{productId, Engine::Crypto::Hex(Engine::Crypto::RandomBytes(12))};
  const Listing* listing = FindListing(productId);
  // The listing is looked up anew, as Initialize may have rebuilt the list since the purchase
  // began. A product that is no longer listed is treated as a consumable.
  const bool isBoughtOnce = listing && listing->definition.type == ProductType::NonConsumable;
  orders->unconfirmed.push_back(order);
  if (isBoughtOnce) orders->owned.push_back(productId);
  // One write covers both lists. If it fails, both additions are undone, or else the next resume
  // would deliver an order that was reported as failed.
  if (!orders.Save()) {
    orders->unconfirmed.pop_back();
    if (isBoughtOnce) orders->owned.pop_back();
    return ReportFailure(productId, PurchaseFailure::PurchasingUnavailable);
  }
  if (deliver) DeliverOrder(order);
}

// InitiatePurchase can get here directly, so CallLater keeps the promise that the listener isn't
// called inside a call to IStore.
void EmbeddedStore::ReportFailure(const std::string& productId, PurchaseFailure reason) {
  CallLater(this, [this, productId, reason] {
    if (listener) listener->OnPurchaseFailed(productId, reason);
  });
}

// The signature isn't stored with the order but made again for each delivery.
void EmbeddedStore::DeliverOrder(const Order& order) {
  if (listener)
    listener->ProcessPurchase({.productId = order.productId,
                               .orderId = order.orderId,
                               .signature = SignReceipt(order.productId, order.orderId)});
}

void EmbeddedStore::DeliverUnconfirmedOrders() {
  const std::vector<Order> copy = orders->unconfirmed;  // as the game confirms orders during the loop
  for (const Order& order : copy) DeliverOrder(order);
}

// An empty list stands for a store that isn't initialized yet. Initialize delivers the waiting
// orders itself.
void EmbeddedStore::OnPause(bool paused) {
  const bool isInitialized = !listings.empty();
  if (!paused && isInitialized) CallLater(this, [this] { DeliverUnconfirmedOrders(); });
}

// An unknown or already confirmed id changes nothing and causes no write. The product stays in
// `owned`, so a confirmed NonConsumable is still refused as AlreadyOwned.
void EmbeddedStore::ConfirmPurchase(const std::string& orderId) {
  const auto confirmed =
      std::erase_if(orders->unconfirmed, [&](const Order& order) { return order.orderId == orderId; });
  if (confirmed > 0) orders.Save();
}

}  // namespace Platform
