#include "game/metagame/shop/convert_coins_ui.h"

#include <climits>

#include "game/backend/actions/currency_actions.h"
#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/metagame/shop/diamond_shop_ui.h"
#include "game/metagame/shop/pending_purchase.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/ui/close_with_popups_above.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "game/ui/widgets/grouped_digits.h"
#include "game/util/script_localization.h"
#include "platform/backend/coin_price.h"

namespace QIV {

using Backend::UserService;
ENGINE_REGISTER(ConvertCoinsUI);

namespace {
/// False until the player has bought the second pet of the tutorial.
bool MayDeclineConversion() {
  constexpr std::string_view secondTutorialPet = "Pet51";
  return InventoryService::Instance().ContainsItem(secondTutorialPet);
}

/// Called when the backend has refused to convert coins. Outdated balances may have caused this. So updates
/// them before the player can try again.
void UpdateBalances(std::function<void()> onUpdated) {
  ServiceLocator::GetBackendService()->UpdateCombinedPlayerInfo(/*waitForInventoryChanges=*/true,
                                                                std::move(onUpdated));
}

void ShowServerError() {
  ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI>().Show(
      Loc::ScriptLocalization::Misc::Sorry(), Loc::ScriptLocalization::Error::InternalServerError());
}
}  // namespace

void ConvertCoinsUI::Describe(Engine::Description<ConvertCoinsUI>& d) {
  using C = ConvertCoinsUI;
  d.Base<UIContainer>()
      .Fields<&C::coinText, &C::gemText, &C::coinAmount, &C::diamondAmount>()
      .Operations<&C::Confirm, &C::OpenDiamondShop>();
}

void ConvertCoinsUI::Created() {
  UIContainer::Created();
  for (const auto* balance : {&UserService::Instance().Coins, &UserService::Instance().Gems})
    balance->Subscribe(this, Engine::Listen<&ConvertCoinsUI::BalanceChanged>(this));
}

/// Another device may earn or spend coins or gems while the dialog is open.
void ConvertCoinsUI::BalanceChanged(int) {
  if (InitializedOrOpen() && UserService::Instance().Coins.Value() < coinPrice) UpdateCost();
}

int ConvertCoinsUI::CalculateGemCosts(int missing) {
  const auto& table = UserService::Instance().ConvertCoinsGemsTable;
  return table ? Platform::GemsForCoins(table->Table, missing) : -1;
}

void ConvertCoinsUI::Show(IGameService& game, std::uint32_t price, std::function<void()> done) {
  FinishClosingNow();
  gameService = &game;
  coinPrice = static_cast<int>(std::min<std::uint32_t>(price, INT_MAX));
  UpdateCost();   // sets gemCost
  ++offerNumber;  // so that OnConverted ignores answers to earlier offers
  onDone = std::move(done);
  // While the backend's table of prices is missing, this dialog can't sell coins. But the gem shop can.
  const bool isGemCostKnown = gemCost >= 1;
  if (!isGemCostKnown) return OfferGemShop();
  ShowCloseButtons(MayDeclineConversion());
  Show();
}

/// Instead of this dialog, opens one that only leads to the gem shop.
void ConvertCoinsUI::OfferGemShop() {
  namespace PetList = Loc::ScriptLocalization::PetList;
  const auto openShop = [game = gameService](ConfirmUI& dialog) {
    dialog.Close();
    game->UI()->GetUIContainer<Metagame::UI::DiamondShopUI>().Show(*game);
  };
  gameService->UI()->GetUIContainer<ConfirmUI>().Show(PetList::NotEnoughCoinsHeader(),
                                                      PetList::NotEnoughCoinsInfo(),
                                                      PetList::NotEnoughCoinsButton(), openShop,
                                                      /*cancel=*/{}, /*confirmOnly=*/false);
}

/// Shows how many coins are missing, and how many gems replace them.
void ConvertCoinsUI::UpdateCost() {
  const UserService& user = UserService::Instance();
  missingCoins = coinPrice - user.Coins.Value();
  gemCost = CalculateGemCosts(missingCoins);
  coinText->Set(QIV::UI::Grouped(user.Coins.Value()));
  gemText->Set(QIV::UI::Grouped(user.Gems.Value()));
  coinAmount->Set(QIV::UI::Grouped(missingCoins));
  diamondAmount->Set(QIV::UI::Grouped(gemCost));
}

void ConvertCoinsUI::ShowCloseButtons(bool visible) {
  std::vector<Engine::Button*> buttons;
  Object().FindAllInSubtree(buttons, /*inactiveToo=*/true);
  for (Engine::Button* button : buttons)
    if (button->Object().Name() == CLOSE_BUTTON_NAME) button->Object().SetActive(visible);
  mayDecline = visible;
}

/// Pays gems for the missing coins. Opens the gem shop if the player has too few gems.
void ConvertCoinsUI::Confirm() {
  if (!InitializedOrOpen()) return;
  PlayButtonSound();
  // A player who is offline can't convert coins, and needs a way out of the dialog.
  if (!PurchaseFlow::RequireLogin()) return ShowCloseButtons(/*visible=*/true);
  const UserService& user = UserService::Instance();
  // The player may have earned the missing coins on another device. Goes on as after a conversion.
  if (user.Coins.Value() >= coinPrice) return OnConverted(offerNumber);
  if (user.Gems.Value() < gemCost) return OpenDiamondShop();
  SendConversion();
}

/// Asks the backend to take the gems and grant the coins. The spinner is shown until it answers.
void ConvertCoinsUI::SendConversion() {
  const auto purchase = PendingPurchase::Begin("convertCoins", {.dialog = this});
  if (!purchase) return;  // the backend hasn't answered the last request yet
  // When the answer comes, the dialog may be gone, or show another offer.
  const auto onConverted = [self = Engine::Ref<ConvertCoinsUI>(this), convertedOffer = offerNumber] {
    if (self) self->OnConverted(convertedOffer);
  };
  const auto hideSpinnerAndCallBack = purchase->WhenAnswered(onConverted);
  const auto hideSpinnerAndShowError = purchase->WhenRefused(ShowServerError);
  const auto action =
      std::make_shared<PlayFabConvertCoinsAction>(PlayFabConvertCoinsVO{.coins = coinPrice, .gems = gemCost});
  action->RegisterOnDoneCallback(hideSpinnerAndCallBack);
  action->RegisterErrorEvent([hideSpinnerAndShowError](const std::string&) {
    UpdateBalances(/*onUpdated=*/hideSpinnerAndShowError);
  });
  ActionService::Instance().ExecuteImmediate(action);
}

/// Called when the backend has converted the coins. By then, the player may have closed the dialog, or opened
/// it again for another purchase. Then the coins stay converted, but nothing is bought with them.
void ConvertCoinsUI::OnConverted(int convertedOffer) {
  InventoryService::Instance().CacheToDiskDeferred();
  const bool showsSameOffer = offerNumber == convertedOffer && InitializedOrOpen();
  if (showsSameOffer) CloseAndCallBack();
}

/// The player has enough coins now, and `onDone` may spend them.
void ConvertCoinsUI::CloseAndCallBack() {
  const auto done = std::exchange(onDone, {});
  CloseWithPopupsAbove(this);
  if (done) done();
}

void ConvertCoinsUI::OpenDiamondShop() {
  Close();
  PlayButtonSound();
  gameService->UI()->GetUIContainer<Metagame::UI::DiamondShopUI>().Show(*gameService);
}

void ConvertCoinsUI::BackButtonPressed() {
  if (mayDecline) UIContainer::BackButtonPressed();
}

}  // namespace QIV
