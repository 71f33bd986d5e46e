// UserService: coins, gems and XP, and buying, using and granting items.
#include <algorithm>
#include <climits>
#include <stdexcept>

#include "game/backend/actions/currency_actions.h"
#include "game/backend/actions/item_actions.h"
#include "game/backend/actions/reward_actions.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_factory.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/records/backend_settings.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV::Backend {

using ItemTypeStringExtension::ToPlayfabString;

namespace {

constexpr std::array balanceCurrencies{ItemType::Coins, ItemType::Diamonds, ItemType::XP};
/// The tutorial's pet has a price of its own.
constexpr std::string_view firstPetId = "Pet20";
constexpr std::uint32_t firstPetPrice = 100, petPriceFallback = 150;

template <class Request, class OnDone>
void SendRequest(Request request, OnDone onDone, UserService::ErrorCallback onError = {}) {
  auto action = ActionFactory::CreateActionForVO(std::move(request));
  action->OnDone().RegisterListener(std::move(onDone));
  action->RegisterErrorEvent(std::move(onError));
  ActionService::Instance().ExecuteImmediate(action);
}

/// Saves the inventory after the player has spent something. Call this before you queue the action.
/// Otherwise, if the game were killed in between, the player could spend the same again.
void SaveSpending() { InventoryService::Instance().CacheToDisk(); }

/// Returns a callback that pulls the inventory from the backend, and then calls `onError`. The backend
/// refuses a purchase if another device has spent the money or bought the item; without the pull, the player
/// could try the same again for ever.
UserService::ErrorCallback PullInventoryThen(UserService::ErrorCallback onError) {
  return [onError = std::move(onError)](const std::string& error) {
    const auto reportError = [onError, error] {
      if (onError) onError(error);
    };
    ServiceLocator::GetBackendService()->UpdateCombinedPlayerInfo(/*waitForInventoryChanges=*/true,
                                                                  reportError);
  };
}

/// Tells the backend that the player has used the item. If it refuses, pulls the inventory, as the game's
/// copy may be wrong.
void SendConsumption(const ItemVO& item, int amount, UserService::ConsumedCallback onDone,
                     UserService::Action onError) {
  SendRequest(PlayFabConsumeItemVO{item.ItemInstanceId, amount}, std::move(onDone),
              [itemId = item.ItemId, onError = std::move(onError)](const std::string& error) {
                Engine::Log::Warning("Consume failed " + itemId + ": " + error);
                if (auto* backend = ServiceLocator::GetBackendService())
                  backend->UpdateCombinedPlayerInfo(/*waitForInventoryChanges=*/true);
                if (onError) onError();
              });
}

/// While a pending store purchase may still bring gems, returns false for gems, and tells the player to wait.
bool MaySpendOrShowNotice(ItemType currency) {
  if (currency != ItemType::Diamonds || InAppPurchaseService::Instance().IsAllowedToMakePurchase())
    return true;
  namespace Bank = Loc::ScriptLocalization::Bank;
  if (auto* ui = ServiceLocator::GetUIService())
    ui->GetUIContainer<ConfirmUI>().Show(Bank::WaitForPurchaseFinishedHeader(),
                                         Bank::WaitForPurchaseFinishedMessage());
  return false;
}

/// Whether a change of this balance waits to be sent to the backend.
bool IsChangeQueued(ItemType currency) {
  const ActionService& actions = ActionService::Instance();
  if (actions.IsInQueue<PlayFabConsumeCurrencyAction>()) return true;  // may consume any currency
  if (currency == ItemType::Coins) return actions.IsInQueue<PlayFabAddCoinsAction>();
  if (currency == ItemType::XP) return actions.IsInQueue<PlayFabAddXPAction>();
  return false;
}

/// Whether the balance that the backend has just sent may lack other changes. Then it must be ignored: the
/// answer to the last change brings the right balance.
bool IsAnswerOutdated(ItemType currency) {
  const ActionService& actions = ActionService::Instance();
  // A claimed reward may contain this currency, too.
  const bool isRewardBeingClaimed = !actions.Running<PlayFabClaimRewardAction>().empty();
  const bool mayNewerAnswerHaveComeFirst = actions.AnswerMayLackInventoryChange();
  return IsChangeQueued(currency) || isRewardBeingClaimed || mayNewerAnswerHaveComeFirst;
}

}  // namespace

/// Null for anything but coins, gems and XP.
Vexo::Fresh<int>* UserService::Balance(ItemType currency) {
  switch (currency) {
    case ItemType::Coins: return &Coins;
    case ItemType::Diamonds: return &Gems;
    case ItemType::XP: return &XP;
    default: return nullptr;
  }
}

void UserService::AddToLocalBalance(ItemType currency, std::int64_t amount) {
  Vexo::Fresh<int>* balance = Balance(currency);
  if (!balance) return;
  balance->Set(static_cast<int>(std::clamp<std::int64_t>(balance->Value() + amount, INT_MIN, INT_MAX)));
  InventoryService::Instance().CacheToDiskDeferred();
}

/// Sets the balance to the one that the backend has sent as its answer to a change. `wasAccepted` is false if
/// the backend has refused the change.
void UserService::SetToBackendBalance(ItemType currency, bool wasAccepted, int balance) {
  if (!wasAccepted || IsAnswerOutdated(currency)) return;
  Balance(currency)->Set(balance);
  InventoryService::Instance().CacheToDiskDeferred();
}

bool UserService::HasEnoughCurrency(ItemType currency, std::uint32_t amount) const {
  switch (currency) {
    case ItemType::Coins: return std::cmp_greater_equal(Coins.Value(), amount);
    case ItemType::Diamonds: return std::cmp_greater_equal(Gems.Value(), amount);
    case ItemType::Lives: return std::cmp_greater_equal(LivesService::Instance().Lives.Value(), amount);
    default: return false;
  }
}

/// Sets coins, gems and XP to the amounts in the inventory.
void UserService::SetCurrenciesToInventoryValues() {
  // Read all amounts before setting any balance. Setting a balance calls listeners, which may save the
  // inventory. That would overwrite the other new amounts with the old balances. An amount of -1 means that
  // the inventory lacks the currency.
  std::array<int, balanceCurrencies.size()> amounts{};
  for (std::size_t i = 0; i < amounts.size(); ++i)
    amounts[i] = InventoryService::Instance().GetCurrencyAmount(ToPlayfabString(balanceCurrencies[i]));
  for (std::size_t i = 0; i < amounts.size(); ++i)
    if (amounts[i] >= 0) Balance(balanceCurrencies[i])->Set(amounts[i]);
}

/// Copies the balances into the inventory before it is written to its cache file.
void UserService::OnInventoryCacheToDisk() {
  for (const ItemType type : balanceCurrencies)
    if (auto* currency = InventoryService::Instance().GetCurrency(ToPlayfabString(type)))
      currency->Amount = Balance(type)->Value();
}

/// A negative amount changes only the balance on this device.
void UserService::AddCoins(int amount) {
  if (amount > 0)
    SendRequest(PlayFabAddCoinsVO{amount},
                [this](bool status, int balance) { SetToBackendBalance(ItemType::Coins, status, balance); });
  AddToLocalBalance(ItemType::Coins, amount);
}

void UserService::AddXP(int amount) {
  if (amount > 0) SendRequest(PlayFabAddXPVO{amount}, BalanceCallback());
  AddToLocalBalance(ItemType::XP, amount);
}

/// Subtracts the amount from the balance at once, and then tells the backend.
void UserService::ConsumeBalance(ItemType currency, int amount, BalanceCallback onDone,
                                 ErrorCallback onFail) {
  if (amount > 0) {  // the action refuses other amounts
    AddToLocalBalance(currency, -std::int64_t{amount});
    SaveSpending();
  }
  const auto onAnswer = [this, currency, onDone = std::move(onDone)](bool status, int balance) {
    if (onDone) onDone(status, balance);
    SetToBackendBalance(currency, status, balance);
  };
  ConsumeCurrency(amount, ToPlayfabString(currency), onAnswer, std::move(onFail));
}

void UserService::ConsumeCoins(int amount, BalanceCallback onDone, ErrorCallback onFail) {
  ConsumeBalance(ItemType::Coins, amount, std::move(onDone), std::move(onFail));
}

void UserService::ConsumeGems(int amount, BalanceCallback onDone, ErrorCallback onFail) {
  ConsumeBalance(ItemType::Diamonds, amount, std::move(onDone), std::move(onFail));
}

void UserService::ConsumeXP(int amount, BalanceCallback onDone, ErrorCallback onFail) {
  ConsumeBalance(ItemType::XP, amount, std::move(onDone), std::move(onFail));
}

void UserService::ConsumeGemsOrCoins(int amount, Currency currency, BalanceCallback onDone,
                                     ErrorCallback onFail) {
  const ItemType type = ItemTypeStringExtension::ToItemType(currency);
  if (type == ItemType::Undefined)
    throw std::logic_error("you can't purchase anything with " +
                           std::string(Engine::NamesOf<Currency>::Name(currency)));
  ConsumeBalance(type, amount, std::move(onDone), std::move(onFail));
}

void UserService::ConsumeCurrency(int amount, std::string_view currencyCode, BalanceCallback onDone,
                                  ErrorCallback onFail) {
  SendRequest(PlayFabConsumeCurrencyVO{std::string(currencyCode), amount}, std::move(onDone),
              std::move(onFail));
}

bool UserService::ConsumeItem(ItemVO* item, ConsumedCallback onDone, int amount, Action onError) {
  if (!item || amount < 1) return false;
  item->RemainingUses -= amount;
  SaveSpending();
  SendConsumption(*item, amount, std::move(onDone), std::move(onError));
  return true;
}

void UserService::ConsumeItems(const std::vector<ItemVO*>& items) {
  if (items.empty()) return;
  for (ItemVO* item : items) --item->RemainingUses;
  SaveSpending();
  const ActionService::Batch oneWrite;  // of the queue file
  for (const ItemVO* item : items) SendConsumption(*item, /*amount=*/1, /*onDone=*/{}, /*onError=*/{});
}

/// Buys the item. The balances on this device change when the backend has confirmed the purchase.
void UserService::PurchaseItem(const ItemVO& item, PurchaseCallback onDone, ErrorCallback onError) {
  const ItemPriceCurrency cost = GetItemPriceAndCurrency(item);
  if (!MaySpendOrShowNotice(cost.currency)) return;
  const auto onPurchased = [this, item, cost,
                            onDone = std::move(onDone)](const PlayFab::PurchaseItemResult& result) {
    AddToLocalBalance(cost.currency, -std::int64_t{cost.price});
    // Add the coins, gems and XP that the item and its parts contain.
    ProcessItemPurchaseVirtualCurrencies(&item);
    for (const std::string& id : item.BundledItems)
      ProcessItemPurchaseVirtualCurrencies(CatalogService::Instance().GetItem(id));
    if (onDone) onDone(result);
  };
  SendRequest(
      PlayFabPurchaseItemVO{
          .itemId = item.ItemId, .currency = cost.currency, .price = static_cast<int>(cost.price)},
      onPurchased, PullInventoryThen(std::move(onError)));
}

void UserService::PurchaseItem(int price, std::variant<ItemType, PetId> item, ItemType currency,
                               PurchaseCallback onDone, ErrorCallback onError, bool buyAsBundle) {
  if (!MaySpendOrShowNotice(currency)) return;
  const auto onPurchased = [this, price, currency,
                            onDone = std::move(onDone)](const PlayFab::PurchaseItemResult& result) {
    AddToLocalBalance(currency, -std::int64_t{price});
    if (onDone) onDone(result);
  };
  PlayFabPurchaseItemVO order{.currency = currency, .price = price, .buyAsBundle = buyAsBundle};
  if (const PetId* pet = std::get_if<PetId>(&item))
    order.petId = *pet;
  else
    order.itemType = std::get<ItemType>(item);
  SendRequest(std::move(order), onPurchased, PullInventoryThen(std::move(onError)));
}

/// Buys the pet. The balances on this device change when the backend has confirmed the purchase.
void UserService::PurchasePet(const ItemVO& pet, ItemsCallback onDone, ErrorCallback onError) {
  const ItemPriceCurrency cost = GetItemPriceAndCurrency(pet);
  const auto onPurchased = [this, cost, id = ItemTypeStringExtension::ToPetId(pet.ItemId),
                            onDone = std::move(onDone)](const ItemInstances& items) {
    if (cost.currency == ItemType::Coins) AddToLocalBalance(ItemType::Coins, -std::int64_t{cost.price});
    AddXPOfPet(id);
    if (onDone) onDone(items);
  };
  SendRequest(PlayFabPurchasePetVO{pet.ItemId}, onPurchased, PullInventoryThen(std::move(onError)));
}

/// Adds the XP that comes with a bought pet. The pet and the XP are items of the same bundle.
void UserService::AddXPOfPet(PetId pet) {
  const CatalogService& catalog = CatalogService::Instance();
  const ItemVO* bundle = catalog.GetItem(Data::PetData::PetIdExtension::ToPlayfabBundleId(pet));
  if (!bundle) return;
  for (const std::string& itemId : bundle->BundledItems)
    ProcessItemPurchaseVirtualCurrencies(catalog.GetItem(itemId));
}

/// Some items contain coins, gems or XP. Adds these to the balances on this device. The backend has already
/// added them to its own.
void UserService::ProcessItemPurchaseVirtualCurrencies(const ItemVO* item) {
  if (!item) return;
  for (const auto& [code, amount] : item->BundledVirtualCurrencies) {
    const ItemType currency = ItemTypeStringExtension::ToItemType(code);
    if (currency == ItemType::CI)  // items of a collection event: only the inventory counts them
      InventoryService::Instance().AddToCurrency(code, amount);
    else
      AddToLocalBalance(currency, amount);
  }
}

/// Returns the price in coins, which depends on the pet's rarity.
std::uint32_t UserService::PetPrice(std::string_view petItemId) const {
  if (petItemId == firstPetId) return firstPetPrice;
  const std::vector<PetCostsVO>& costs = RarityPrices.PetCosts;
  const auto found = std::ranges::find(costs, CatalogHelper::GetPetRarity(petItemId), &PetCostsVO::Rarity);
  return found != costs.end() && found->Cost > 0 ? static_cast<std::uint32_t>(found->Cost) : petPriceFallback;
}

void UserService::GrantItem(const Reward& reward, ItemsCallback onDone, ErrorCallback onError) {
  PlayFabGrantItemVO request;
  if (reward.itemType == ItemType::Pet)  // its amount is the number of its PetId
    request.itemId = Data::PetData::PetIdNames::Name(static_cast<PetId>(reward.amount));
  else
    request = {.itemId = std::string(ToPlayfabString(reward.itemType)), .amount = std::max(reward.amount, 1)};
  const auto onGranted = [onDone = std::move(onDone)](const ItemInstances& items) {
    InventoryService::Instance().UpdateItems(items);
    if (onDone) onDone(items);
  };
  SendRequest(std::move(request), onGranted, std::move(onError));
}

/// Returns the price in gems or, if there is none, in coins.
ItemPriceCurrency UserService::GetItemPriceAndCurrency(const ItemVO& item) const {
  // An item of the inventory has no prices, so look for the same item in the catalog.
  const bool isOwned = !item.ItemInstanceId.empty();
  const ItemVO* catalogItem = isOwned ? CatalogService::Instance().GetItem(item.ItemId) : nullptr;
  const ItemVO& offer = catalogItem ? *catalogItem : item;
  if (offer.IsPet()) return {ItemType::Coins, PetPrice(offer.ItemId)};
  for (const ItemType currency : {ItemType::Diamonds, ItemType::Coins})
    if (const std::uint32_t* price = Vexo::FindValue(offer.VirtualCurrencyPrices, ToPlayfabString(currency)))
      return {currency, *price};
  throw std::runtime_error(
      "The item you wan't to purchase is not purchaseable with gems or coins! Check your item setup!");
}

}  // namespace QIV::Backend
