#include "game/metagame/shop/diamond_shop_ui.h"

#include "game/backend/actions/reward_actions.h"
#include "game/backend/queue/action_service.h"
#include "game/core/app.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/events/collection/collection_event_service.h"
#include "game/metagame/shop/pending_purchase.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/metagame/shop/purchase_status_ui.h"
#include "game/metagame/shop/reward_ui_container.h"
#include "game/metagame/shop/store_readiness.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/store/in_app_purchase_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/script_localization.h"

namespace QIV::Metagame::UI {

using Backend::InAppPurchaseService, Backend::UserService, Engine::Listen;
using FTUE::ArrowID, FTUE::FTUEStep;
using FTUE::TutorialSteps;
ENGINE_REGISTER(DiamondShopUI);

namespace {
// In seconds.
constexpr float storeTimeout = 20, gemPurchaseTimeout = 10, dailyGemsTimeout = 6;

void ShowPurchaseStatus(ItemType item, bool success, std::function<void()> onClosed = {},
                        std::uint32_t coins = 0) {
  ServiceLocator::GetUIService()->GetUIContainer<QIV::UI::PurchaseStatusUI>().Show(
      item, success, std::move(onClosed), coins);
}

/// Whether the shop is still open. If it isn't, a late answer must not open a popup.
bool IsStillOpen(const Engine::Ref<DiamondShopUI>& shop) { return shop && shop->InitializedOrOpen(); }

void EndDailyGemsTutorial() { TutorialSteps::TryTrigger(FTUEStep::FTUEFreeDailyDiamonds5); }

void ShowDailyGems(const std::vector<Reward>& gems) {
  ServiceLocator::GetUIService()->GetUIContainer<RewardUIContainer>().Show(gems, EndDailyGemsTutorial);
}

void ShowDailyGemsFailure(const Engine::Ref<DiamondShopUI>& shop) {
  if (IsStillOpen(shop)) ShowPurchaseStatus(ItemType::Diamonds, /*success=*/false, EndDailyGemsTutorial);
}
}  // namespace

void DiamondShopUI::Describe(Engine::Description<DiamondShopUI>& d) {
  using D = DiamondShopUI;
  d.Base<UIContainer>()
      .Fields<&D::itemButtonTemplate, &D::itemButtonsRootCoin, &D::itemButtonsRootGems, &D::coinsText,
              &D::gemsText>();
}

void DiamondShopUI::Created() {
  UIContainer::Created();
  UserService::Instance().Coins.Subscribe(this, Listen<&DiamondShopUI::ShowCoins>(this));
  UserService::Instance().Gems.Subscribe(this, Listen<&DiamondShopUI::ShowGems>(this));
  Vexo::App::OnApplicationPauseEvent().RegisterListener(Listen<&DiamondShopUI::ApplicationPaused>(this));
}

/// Updates the offers when the player returns to the game. By then, the free gems may be available again, or
/// an offer may have ended.
void DiamondShopUI::ApplicationPaused(bool paused) {
  if (!paused && InitializedOrOpen()) Setup();
}

void DiamondShopUI::ShowCoins(int coins) { coinsText->Set(QIV::UI::Grouped(coins)); }
void DiamondShopUI::ShowGems(int gems) { gemsText->Set(QIV::UI::Grouped(gems)); }

void DiamondShopUI::Show(IGameService&, std::function<void()> onStorePurchase) {
  if (!PurchaseFlow::RequireLogin()) return;
  WhenStoreIsReady(storeTimeout, [self = Engine::Ref<DiamondShopUI>(this), onStorePurchase] {
    if (!self) return;
    self->onStorePurchase = onStorePurchase;
    self->OpenShop();
  });
}

void DiamondShopUI::OpenShop() {
  if (shopItemButtonsGems.empty()) CreateItemButtons();
  Show();
  Setup();
  TriggerTutorials();
}

void DiamondShopUI::CreateItemButtons() {
  const auto create = [this](Items& items, int count, Engine::SceneObject* root) {
    for (int i = 0; i < count; ++i) {
      auto* item = Engine::Instantiate(itemButtonTemplate->Object(), {.parent = root}).Get<DiamondShopItem>();
      item->Object().SetName(root->Name() + std::to_string(i));
      item->OnItemClicked.RegisterListener(Listen<&DiamondShopUI::OnItemClicked>(this));
      items.push_back(item);
    }
  };
  create(shopItemButtonsCoins, coinItemCount, itemButtonsRootCoin.Get());
  create(shopItemButtonsGems, gemItemCount, itemButtonsRootGems.Get());
  // Tutorials point at the first of these buttons for the free gems, and at the second for event items.
  shopItemButtonsGems[0]->UiArrowFreeDiamonds().SetID(ArrowID::DiamondShopFreeDailyDiamonds);
  shopItemButtonsGems[1]->UiArrowCollectibles().SetID(ArrowID::DiamondShopCollectible);
}

/// Shows the current offers on the buttons for coins and for gems, and hides the buttons that are left over.
void DiamondShopUI::Setup() {
  std::size_t coinIndex = 0, gemIndex = 0;
  const auto showOnNextButton = [](DiamondShopItemVO offer, const Items& items, std::size_t& index) {
    offer.tier = static_cast<int>(index);
    items[index++]->Show(std::move(offer));
  };
  for (const DiamondShopItemVO& offer : GetDiamondShopOffers()) {
    if (offer.coinAmount > 0 && coinIndex < shopItemButtonsCoins.size())
      showOnNextButton(offer, shopItemButtonsCoins, coinIndex);
    else if (offer.gemAmount > 0 && gemIndex < shopItemButtonsGems.size())
      showOnNextButton(offer, shopItemButtonsGems, gemIndex);
  }
  while (coinIndex < shopItemButtonsCoins.size()) shopItemButtonsCoins[coinIndex++]->Hide();
  while (gemIndex < shopItemButtonsGems.size()) shopItemButtonsGems[gemIndex++]->Hide();
}

/// Starts the next step of the tutorial about the daily free gems, and of the one about event items, if they
/// are due.
void DiamondShopUI::TriggerTutorials() {
  // Starts the first of these steps that isn't complete.
  for (const FTUEStep step :
       {FTUEStep::FTUEFreeDailyDiamonds3, FTUEStep::FTUEFreeDailyDiamonds4, FTUEStep::FTUEFreeDailyDiamonds5})
    if (TutorialSteps::TryTrigger(step)) break;
  if (CollectionEventService::Instance().IsAllowedToPlay() &&
      TutorialSteps::IsComplete(FTUEStep::ContextualCollectionEventShopReward2))
    TutorialSteps::TryTrigger(FTUEStep::ContextualCollectionEventShopReward3);
}

void DiamondShopUI::OnItemClicked(DiamondShopItem& item) {
  if (!InitializedOrOpen()) return;
  const DiamondShopItemVO offer = item.ShopItemVO();
  // The free gems of the day are marked with this currency, too.
  const bool costsMoney = offer.priceCurrency == realMoneyCode && !IsFree(offer);
  if (costsMoney) return BuyWithMoney(offer.itemId);
  PlayButtonSound();
  if (IsFree(offer))
    GrantDailyFreeDiamonds(offer.itemId);
  else
    BuyWithGems(offer);
}

/// Closes the shop, and starts the purchase in the device's store. While another purchase is pending, the
/// store only shows a notice.
void DiamondShopUI::BuyWithMoney(const std::string& itemId) {
  Engine::Log::Info("Start IAP process");
  InAppPurchaseService& store = InAppPurchaseService::Instance();
  // Close clears the callback that was passed to Show, but a purchase that starts now still needs it.
  if (store.IsAllowedToMakePurchase()) KeepCallbackForPurchase();
  OnPurchaseStarted.CallListeners();
  Close();
  store.BuyProduct(itemId);
}

void DiamondShopUI::KeepCallbackForPurchase() {
  onPendingPurchase = onStorePurchase;
  InAppPurchaseService::Instance().OnPurchaseSuccessful.RegisterListener(
      Listen<&DiamondShopUI::OnStorePurchaseSuccessful>(this));
}

/// After a purchase, PurchaseStatusUI shows the result. Calls the callback when that screen closes.
void DiamondShopUI::OnStorePurchaseSuccessful() {
  ServiceLocator::GetUIService()->GetUIContainer<QIV::UI::PurchaseStatusUI>().CallWhenClosed(
      std::move(onPendingPurchase));
  onPendingPurchase = {};
}

/// Buys coins for gems, and then shows whether this has worked.
void DiamondShopUI::BuyWithGems(const DiamondShopItemVO& offer) {
  UserService& user = UserService::Instance();
  if (!user.HasEnoughCurrency(ItemType::Diamonds, offer.priceAmount))
    return ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show(
        Loc::ScriptLocalization::PurchaseFlow::OutOfDiamonds(),
        Loc::ScriptLocalization::PurchaseFlow::OutOfDiamondsText());
  const auto* item = CatalogService::Instance().GetItem(offer.itemId);
  if (!item || !PurchaseFlow::RequireLogin()) return;
  const auto purchase = PendingPurchase::Begin(offer.itemId, {.spinnerSeconds = gemPurchaseTimeout});
  if (!purchase) return;
  const Engine::Ref<DiamondShopUI> self(this);
  const auto purchased = [self, coins = offer.coinAmount] {
    if (!IsStillOpen(self)) return;
    CloseWithPopupsAbove(self.Get());
    ShowPurchaseStatus(ItemType::Coins, /*success=*/true, /*onClosed=*/{}, coins);
  };
  const auto failed = [self] {
    if (IsStillOpen(self)) ShowPurchaseStatus(ItemType::Coins, /*success=*/false);
  };
  user.PurchaseItem(*item, purchase->WhenAnswered(purchased), purchase->WhenAnswered(failed));
}

/// Asks the backend for the free gems of the day, and shows them in the reward popup.
void DiamondShopUI::GrantDailyFreeDiamonds(const std::string& itemId) {
  Engine::Log::Info("Grant daily free diamonds");
  if (!PurchaseFlow::RequireLogin()) return;
  const auto purchase = PendingPurchase::Begin(itemId, {.spinnerSeconds = dailyGemsTimeout});
  if (!purchase) return;  // the backend hasn't answered the last request yet
  const auto* catalogRewards = CatalogService::Instance().GetItemRewards(itemId);
  const std::vector<Reward> gems = catalogRewards ? *catalogRewards : std::vector<Reward>();
  // Becomes null if the shop is destroyed before the answer arrives.
  const Engine::Ref<DiamondShopUI> shop(this);
  const auto onAnswer = [shop, gems](bool granted) {
    if (shop) shop->Setup();  // the free gems may have a countdown now
    if (!granted) return ShowDailyGemsFailure(shop);
    UserService::Instance().SaveUserData();
    if (IsStillOpen(shop)) ShowDailyGems(gems);
  };
  const auto onError = [shop] { ShowDailyGemsFailure(shop); };
  const auto action = std::make_shared<PlayFabGrantDailyFreeDiamondsAction>();
  // WhenAnswered hides the spinner before it calls the function.
  action->OnDone().RegisterListener(purchase->WhenAnswered(onAnswer));
  action->RegisterErrorEvent(purchase->WhenAnswered(onError));
  ActionService::Instance().ExecuteImmediate(action);
}

void DiamondShopUI::Close() {
  if (!InitializedOrOpen()) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  onStorePurchase = {};
  OnPurchaseStarted.Clear();
  UIContainer::Close();
}

}  // namespace QIV::Metagame::UI
