#include "game/metagame/shop/purchase_confirm_ui.h"

#include <cmath>

#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/metagame/shop/diamond_shop_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/metagame/shop/shop_texts.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/ui_service.h"
#include "game/ui/widgets/grouped_digits.h"

namespace QIV {

using Audio::AudioActionNames, ItemTypeStringExtension::ToCurrency;
ENGINE_REGISTER(PurchaseConfirmUI);

namespace {
int PiecesIn(const PurchaseConfirmUI::ItemVO& item) {
  if (!item.BundledItems.empty()) return static_cast<int>(item.BundledItems.size());
  const std::uint32_t* lives = Vexo::FindValue(item.BundledVirtualCurrencies,
                                               ItemTypeStringExtension::ToPlayfabString(ItemType::Lives));
  return lives ? static_cast<int>(*lives) : 1;
}
}  // namespace

/// Names that end in DB belong to the "desperate buy": the offer of more bubbles before a level is lost.
void PurchaseConfirmUI::Describe(Engine::Description<PurchaseConfirmUI>& d) {
  using P = PurchaseConfirmUI;
  d.Base<UIContainer>()
      .Fields<&P::title, &P::description, &P::amount, &P::confirmButtonText, &P::gemAmount, &P::timer,
              &P::gemAmountDB, &P::image, &P::currencyImage, &P::currencyImageDB, &P::confirmButton,
              &P::confirmButtonDB, &P::tutorialCharacter, &P::timerContainer, &P::gameplayPfx,
              &P::metagamePfx, &P::standardHardLevelSceneObjects, &P::fontSizeNormalMax, &P::fontSizeDB,
              &P::descriptionSpacingOptionLine, &P::dontUseFontAutoResizeForDB>()
      .Operations<&P::Confirm, &P::Cancel, &P::OpenGemShop>();
}

void PurchaseConfirmUI::Created() {
  UIContainer::Created();
  Backend::UserService::Instance().Gems.Subscribe(this, Engine::Listen<&PurchaseConfirmUI::ShowGems>(this));
}

void PurchaseConfirmUI::Show(std::string_view headline, std::string_view text, Callback confirm,
                             int purchaseAmount, std::uint32_t price, Currency currency, Sprite sprite,
                             Callback cancel, int levelId) {
  ShowOffer({.title = std::string(headline),
             .description = std::string(text),
             .amount = GrantedAmountText(purchaseAmount),
             .price = price,
             .currency = currency,
             .sprite = std::move(sprite),
             .confirm = std::move(confirm),
             .cancel = std::move(cancel),
             .levelId = levelId},
            /*offersMoreBubbles=*/false);
}

void PurchaseConfirmUI::Show(std::string_view headline, std::string_view text, Callback confirm,
                             const ItemVO& catalogItem, Sprite sprite, Callback cancel, int levelId) {
  const ItemPriceCurrency cost = PurchaseFlow::GetItemPriceAndCurrency(catalogItem);
  ShowOffer({.title = std::string(headline),
             .description = std::string(text),
             .amount = std::to_string(PiecesIn(catalogItem)) + 'x',
             .price = cost.price,
             .currency = ToCurrency(cost.currency),
             .sprite = std::move(sprite),
             .confirm = std::move(confirm),
             .cancel = std::move(cancel),
             .levelId = levelId},
            /*offersMoreBubbles=*/false);
}

void PurchaseConfirmUI::ShowDesperateBuyPurchase(std::string_view headline, std::string_view text,
                                                 std::string_view objectiveText, int amountOfBubbles,
                                                 Callback confirm, const ItemVO& catalogItem, Sprite sprite,
                                                 Callback cancel, int levelId) {
  const ItemPriceCurrency cost = PurchaseFlow::GetItemPriceAndCurrency(catalogItem);
  ShowOffer({.title = std::string(headline),
             .description = std::string(text),
             .amount = '+' + std::to_string(amountOfBubbles),
             .price = cost.price,
             .currency = ToCurrency(cost.currency),
             .sprite = std::move(sprite),
             .confirm = std::move(confirm),
             .cancel = std::move(cancel),
             .levelId = levelId,
             .objective = std::string(objectiveText)},
            /*offersMoreBubbles=*/true);
}

void PurchaseConfirmUI::ShowOffer(Offer newOffer, bool offersMoreBubbles) {
  FinishClosingNow();
  offer = std::move(newOffer);
  SetUpControls(offersMoreBubbles);
  BaseShow();
}

/// A "desperate buy" offers more bubbles to a player who is about to lose a level. It has controls of its
/// own, whose names end in DB.
void PurchaseConfirmUI::SetUpControls(bool offersMoreBubbles) {
  desperateBuy = offersMoreBubbles;
  for (const auto& layer : tutorialCharacter) layer->SetActive(desperateBuy);
  confirmButton->SetActive(!desperateBuy);
  confirmButtonDB->SetActive(desperateBuy);
  const bool keepsFontSize = desperateBuy && dontUseFontAutoResizeForDB;
  description->SetShrinks(!keepsFontSize);
  description->SetSize(desperateBuy ? fontSizeDB : fontSizeNormalMax);
  description->SetLineSpacing(desperateBuy ? descriptionSpacingOptionLine : 1);
}

/// Fills the screen's texts and pictures from `offer`, and opens it.
void PurchaseConfirmUI::BaseShow() {
  ++timesShown;
  IGameService& game = *ServiceLocator::GetGameService();
  game.Input()->UnPauseUI();  // the dialog's buttons must work, even if the level has paused the UI
  game.Input()->Pause(this, {.gestures = true});
  title->Set(offer.title);
  description->Set(offer.description);
  amount->Set(offer.amount);
  image->SetSprite(offer.sprite);
  // The "desperate buy" (DB) of more bubbles has a button of its own.
  const auto& priceText = desperateBuy ? gemAmountDB : confirmButtonText;
  const auto& priceIcon = desperateBuy ? currencyImageDB : currencyImage;
  priceText->Set(QIV::UI::Grouped(offer.price));
  priceIcon->SetSprite(SpriteConfiguration::Instance()->GetCurrencySprite(offer.currency));
  standardHardLevelSceneObjects.ToggleVisualsByLevelDifficulty(
      Backend::UserService::Instance().IsHardLevel(offer.levelId), game.Gameplay()->GameplayMode());
  metagamePfx->SetActive(game.IsMetagameActive());
  gameplayPfx->SetActive(!game.IsMetagameActive());
  Show();
}

void PurchaseConfirmUI::ShowGems(int gems) { gemAmount->Set(QIV::UI::Grouped(gems)); }

int PurchaseConfirmUI::SecondsLeft() const {
  return std::max(static_cast<int>(std::floor(timerDuration.TimeRemaining())), 0);
}

void PurchaseConfirmUI::SetTimer(float seconds) {
  FinishClosingNow();  // must come first, because the end of closing removes the countdown
  timerDuration.Reset(/*restartDirectly=*/false);
  timerDuration.SetDurationLength(seconds);
  oldDisplayedTimerNumber = SecondsLeft();
  timer->Set(std::to_string(oldDisplayedTimerNumber));
  timerContainer->SetActive(true);  // so that Opened starts the countdown
}

void PurchaseConfirmUI::Opened() {
  UIContainer::Opened();
  if (timerContainer->ActiveSelf()) timerDuration.Start();
}

/// Counts down the seconds, if the offer has a countdown. At its end, shows the level's objective instead of
/// the offer's description.
void PurchaseConfirmUI::Update() {
  if (!timerContainer->ActiveSelf()) return;
  if (const int secondsLeft = SecondsLeft(); secondsLeft < oldDisplayedTimerNumber) {
    Audio::PlaySound(AudioActionNames::PlayDesperateBuyCounterSound);
    timer->Set(std::to_string(secondsLeft));
    oldDisplayedTimerNumber = secondsLeft;
  }
  // Only the offer of more bubbles in a level (a "desperate buy") has an objective to show.
  if (!desperateBuy || !timerDuration.Ended()) return;
  if (!offer.objective.empty()) description->Set(offer.objective);
  timerContainer->SetActive(false);
}

void PurchaseConfirmUI::Confirm() {
  if (!InitializedOrOpen()) return;
  PlayButtonSound();
  if (const Callback confirm = offer.confirm) confirm(*this);  // a copy, as closing clears the offer
}

void PurchaseConfirmUI::Cancel() {
  if (!InitializedOrOpen()) return;
  PlayButtonSound();
  if (const Callback cancel = offer.cancel)  // a copy, as closing clears the offer
    cancel(*this);
  else
    Close();
}

void PurchaseConfirmUI::OpenGemShop() {
  PlayButtonSound();
  ServiceLocator::GetUIService()->GetUIContainer<Metagame::UI::DiamondShopUI>().Show(
      *ServiceLocator::GetGameService());
}

/// Resets the screen first, so that a listener of OnClosed may show it again.
void PurchaseConfirmUI::Closed() {
  ServiceLocator::GetInputService()->UnPause(this);
  offer = {};
  SetUpControls(/*offersMoreBubbles=*/false);
  timerContainer->SetActive(false);
  timerDuration.Reset(/*restartDirectly=*/false);
  oldDisplayedTimerNumber = -1;
  UIContainer::Closed();
}

}  // namespace QIV
