// The functions of MetagameUI for special offers: their buttons, and the offers that open by themselves.
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/metagame/screens/metagame_ui.h"
#include "game/metagame/screens/promotion_ui.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/ftue_service.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/ui_service.h"
#include "game/util/time_helper.h"

namespace QIV::Metagame::UI {

namespace {
constexpr ItemType collectionEventItem = ItemType::CI;

int SecondsLeft(const PromotionBundleData& promotion) {
  if (!promotion.IsFlexiblePromotion()) return promotion.RemainingTimeInSeconds();
  // A flexible promotion starts when the game first offers it, so its end differs from player to player.
  return Backend::UserService::Instance().GetFlexiblePromotionTimeRemaining(promotion.promotionKind,
                                                                            promotion.flexiblePromotionTime);
}
}  // namespace

void MetagameUI::PromotionButton::Describe(Engine::Description<PromotionButton>& d) {
  using B = PromotionButton;
  d.Fields<&B::promotionKind, &B::highestInHierarchy, &B::button, &B::timerText, &B::eventItemIcon>();
}

MetagameUI::PromotionButton* MetagameUI::FindPromotionButton(Promotion kind) {
  for (PromotionButton& offer : promotionButtons)
    if (kind != Promotion::None && offer.promotionKind == kind) return &offer;
  return nullptr;
}

/// Returns the first running promotion that has a button, or null. May start a flexible promotion.
const PromotionBundleData* MetagameUI::ChoosePromotion() {
  Backend::UserService& user = Backend::UserService::Instance();
  for (const PromotionBundleData& promotion : user.CurrentAvailablePromotions())
    if (user.IsRunningPromotion(promotion) && FindPromotionButton(promotion.promotionKind)) return &promotion;
  return nullptr;
}

void MetagameUI::UpdatePromotionButtons() {
  const PromotionBundleData* promotion = ChoosePromotion();
  if (!promotion) {
    ShowOnlyPromotionButton(/*shownButton=*/nullptr);
    shownPromotion.reset();
    return;
  }
  const PromotionButton& button = *FindPromotionButton(promotion->promotionKind);  // ChoosePromotion found it
  ShowOnlyPromotionButton(&button);
  shownPromotion = *promotion;
  if (button.eventItemIcon)
    button.eventItemIcon->SetSprite(SpriteConfiguration::Instance()->GetItemSprite(collectionEventItem));
  const int seconds = SecondsLeft(*promotion);
  if (seconds > 0) button.timerText->Set(TimeHelper::FormatDuration(seconds));
}

/// Hides all other buttons. If `shownButton` is null, hides all.
void MetagameUI::ShowOnlyPromotionButton(const PromotionButton* shownButton) {
  // The object that contains the whole button. Several promotions may share it.
  const Engine::SceneObject* shownObject = shownButton ? shownButton->highestInHierarchy.Get() : nullptr;
  for (const PromotionButton& button : promotionButtons)
    button.highestInHierarchy->SetActive(button.highestInHierarchy.Get() == shownObject);
}

// Also updates the buttons: when the shown promotion ends, another one may take its place.
void MetagameUI::UpdatePromotionTimers() {
  UpdatePromotionButtons();
  if (shownPromotion && stateOfCurrentPormotionPopup == PromotionState::AlreadyShownPromotion &&
      delayBetweenForceOpeningPromoPopup.Ended())
    stateOfCurrentPormotionPopup = PromotionState::NotYetShown;
}

void MetagameUI::ShowPromotion() {
  if (!IsAllowedToShowPromotionPopup()) return;
  Vexo::UIService& ui = *gameService->UI();
  const CameraZoom introZoom = metagameService->StartMetagameCameraZoomState();
  const bool isIslandAtRest = ui.PopupCount() == 0 && !ui.IsInLetterboxMode() &&
                              introZoom == CameraZoom::Finished && !gameService->Input()->IsPaused();
  if (!isIslandAtRest) return;
  // A tutorial may be about to speak. Then the offer waits until the player next returns to the island.
  auto* tutorials = ServiceLocator::GetFTUEService();
  if (tutorials && tutorials->MightShowFTUEToasterInMetagame())
    stateOfCurrentPormotionPopup = PromotionState::DelayedUntilReenteringMeta;
  else
    OpenPromotion();
}

void MetagameUI::OpenPromotion() {
  if (!shownPromotion) return;
  stateOfCurrentPormotionPopup = PromotionState::AlreadyShownPromotion;
  delayBetweenForceOpeningPromoPopup.Restart();
  gameService->UI()->GetUIContainer<PromotionUI>().Show(*gameService, *shownPromotion,
                                                        /*manuallyOpened=*/true);
}

}  // namespace QIV::Metagame::UI
