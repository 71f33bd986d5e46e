/*
 * Runs the two popups of a challenge level: the offer of more bubbles and the warning before
 * leaving. Both take their theme and rewards from ChallengeOfLevel. Their containers hold the
 * callbacks given to Show, and their controllers fill in the texts and handle the buttons.
 * Declining the offer doesn't end the level directly: it opens the warning, and only if the player
 * insists there is the offer's cancel callback called. Each answer is reported to analytics before
 * it is carried out.
 */
#include "game/metagame/events/challenge/daily_challenge_level_ui.h"

#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/metagame/shop/diamond_shop_ui.h"
#include "game/metagame/shop/purchase_flow.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/ui_service.h"
#include "game/util/format_term.h"
#include "game/util/script_localization.h"

namespace QIV::DailyChallenge {

using DontLeave = DailyChallengeDontLeaveUIController;
using MoreBubblesDialog = DailyChallengesDesperateBuyUIController;
ENGINE_REGISTER(DailyChallengeDontLeaveUIContainer, DailyChallengeDontLeaveUIController,
                DailyChallengesDesperateBuyUIContainer, DailyChallengesDesperateBuyUIController);

namespace {

/// If there is no challenge, returns an empty record, which has the theme None.
DailyChallengeVO ChallengeOfLevel() {
  // The challenge being played goes first, as the current one may already be a different one, or
  // there may be none, when the level outlasts its challenge.
  const auto& played = DailyChallengeService::Instance().PlayedDailyChallenge();
  return played ? *played : CurrentChallenge().value_or(DailyChallengeVO());
}

/// Reports which button of a popup the player has pressed. Call this before doing what the button says, as
/// that may change the current level.
void TrackPressedButton(std::string_view popup, std::string_view button) {
  DataCortexTrackingService::Instance().SendDailyChallengePopupTracking(
      popup, button, std::to_string(DailyChallengeService::Instance().CurrentLevelId()),
      ServiceLocator::GetGameService()->Gameplay()->DailyChallengeLevelIndex());
}

}  // namespace

// ---- don't leave

bool DailyChallengeDontLeaveUIContainer::Show(Action leaveLevel) {
  ContinueCallback = std::move(leaveLevel);
  // If this returns false, no warning is open to ask the player, so the caller has to decide what
  // happens, as OnCancelButtonClicked does.
  return ShowThemed(ChallengeOfLevel().Theme, &DailyChallengesThemeConfig::DontLeaveUI);
}

void DontLeave::Describe(Engine::Description<DontLeave>& d) {
  using D = DontLeave;
  d.Base<ThemedContent>()
      .Fields<&D::headlineText, &D::contentText, &D::buttonText, &D::rewardsController>()
      .Operations<&D::OnCloseButtonClicked, &D::OnContinueButtonClicked>();
}

void DontLeave::Initialize() {
  rewardsController->Setup(ChallengeOfLevel().Rewards, DailyChallengeFeatureUIState::Default);
  headlineText->SetKey(ThemeTermKey("dont_leave_header"));
  contentText->SetKey(ThemeTermKey("dont_leave_body"));
  buttonText->SetKey(ThemeTermKey("dont_leave_button"));
}

// The back key counts as staying in the level. It takes the same path as the close button,
// including the click check and the report to analytics.
bool DontLeave::OnBackButtonPressed() {
  OnCloseButtonClicked();
  return false;
}

void DontLeave::OnCloseButtonClicked() {
  // A click that isn't accepted must be neither reported nor carried out, so this check comes
  // first in each of the button handlers here.
  if (!AcceptClick()) return;
  TrackPressedButton("dont_leave_screen", "return");
  parentUiContainer->Close();
}

void DontLeave::OnContinueButtonClicked() {
  if (!AcceptClick()) return;
  TrackPressedButton("dont_leave_screen", "exit");
  // Nothing is left from here directly: the container holds the action that was passed to Show.
  Container<ContinuingPopup>().Continue();
}

// ---- desperate buy

bool DailyChallengesDesperateBuyUIContainer::Show(int amountOfBubbles, const ItemVO& catalogItem,
                                                  Answer confirmCallback, Answer cancelCallback) {
  // Stored before the popup is shown, because the content's Initialize reads the item and the
  // amount through Offer().
  AmountOfBubbles = amountOfBubbles;
  CatalogItem = catalogItem;
  ConfirmCallback = std::move(confirmCallback);
  CancelCallback = std::move(cancelCallback);
  return ShowThemed(ChallengeOfLevel().Theme, &DailyChallengesThemeConfig::DesperateBuyUI);
}

void MoreBubblesDialog::Describe(Engine::Description<MoreBubblesDialog>& d) {
  using D = MoreBubblesDialog;
  d.Base<ThemedContent>()
      .Fields<&D::headlineText, &D::descriptionText, &D::purchaseText, &D::buttonText, &D::currentGemAmount,
              &D::confirmButtonCurrencyCost, &D::confirmButtonCurrency, &D::rewardsController>()
      .Operations<&D::OnConfirmButtonClicked, &D::OnCancelButtonClicked, &D::OnGemsButtonClicked>();
}

/// Shows the price of more bubbles, and the rewards that the player can still win with them.
void MoreBubblesDialog::Initialize() {
  ServiceLocator::GetInputService()->UnPauseUI();  // the level may have paused the buttons
  // Draws the player's gems now and after each change.
  Backend::UserService::Instance().Gems.Subscribe(this, Engine::Listen<&MoreBubblesDialog::DrawGems>(this));
  // The level isn't decided yet while the offer is open, so the rewards are shown in their default
  // state, neither won nor lost.
  rewardsController->Setup(ChallengeOfLevel().Rewards, DailyChallengeFeatureUIState::Default);
  const auto cost = PurchaseFlow::GetItemPriceAndCurrency(Offer().CatalogItem);
  confirmButtonCurrencyCost->Set(QIV::UI::Grouped(cost.price));
  // Any currency other than diamonds is drawn with the soft currency's icon.
  confirmButtonCurrency->SetSprite(SpriteConfiguration::Instance()->GetCurrencySprite(
      cost.currency == ItemType::Diamonds ? Currency::HardCurrency : Currency::SoftCurrency));
  // The offer is also called "very desperate buy", or "very_db" for short.
  headlineText->SetKey(ThemeTermKey("very_db_header"));
  descriptionText->SetKey(ThemeTermKey("very_db_body"));
  // Unlike the other texts, this one contains a number. So the term is looked up and filled in
  // here, and the finished text is set instead of a key.
  purchaseText->Set(
      FormatTerm(Loc::ScriptLocalization::Get(ThemeTermKey("very_db_footer")), Offer().AmountOfBubbles));
  buttonText->SetKey(ThemeTermKey("very_db_button"));
}

bool MoreBubblesDialog::OnBackButtonPressed() {
  OnCancelButtonClicked();
  return false;
}

void MoreBubblesDialog::OnConfirmButtonClicked() {
  if (!AcceptClick()) return;
  TrackPressedButton("very_desperate_buy", "keep_playing");
  // The offer passes itself along so that the callback can close it. This handler neither buys the
  // item nor closes the popup.
  Offer().ConfirmCallback(Offer());
}

void MoreBubblesDialog::OnCancelButtonClicked() {
  if (!AcceptClick()) return;
  TrackPressedButton("very_desperate_buy", "exit");
  // Without more bubbles, the level is lost. So declining the offer means leaving the level.
  const Action leaveLevel = [offer = Engine::Ref<DailyChallengesDesperateBuyUIContainer>(&Offer())] {
    // The offer may have been closed or destroyed while the warning was open above it. Then there
    // is nothing left to decline, and the callback must not run.
    if (offer && offer->InitializedOrOpen()) offer->CancelCallback(*offer);
  };
  auto& warning = ServiceLocator::GetUIService()->GetUIContainer<DailyChallengeDontLeaveUIContainer>();
  const bool isWarningOpen = warning.Show(leaveLevel);
  // Without the warning there is nobody to confirm, so the offer is declined at once. Otherwise
  // the cancel button would do nothing, and the player would be stuck in the offer.
  if (!isWarningOpen) leaveLevel();
}

void MoreBubblesDialog::OnGemsButtonClicked() {
  if (!AcceptClick()) return;
  IGameService& game = *ServiceLocator::GetGameService();
  // The offer isn't closed for this. When the player's gems change, the subscription made in
  // Initialize redraws the amount.
  game.UI()->GetUIContainer<Metagame::UI::DiamondShopUI>().Show(game);
}

}  // namespace QIV::DailyChallenge
