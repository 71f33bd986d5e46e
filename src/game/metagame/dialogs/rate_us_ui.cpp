/*
 * Runs the rating popup, whose stars and button both follow from currentPlayerStarRating. ShowUI
 * resets that number to 0 before the popup appears, each tap on a star replaces it through
 * ShowRating, and the rate button closes the popup and chooses the destination from it.
 */
#include "game/metagame/dialogs/rate_us_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/i_game_service.h"
#include "game/core/service_locator.h"
#include "game/services/chat/helpshift_service.h"
#include "game/services/rate_us_service.h"
#include "game/ui/ui_service.h"

namespace QIV {

ENGINE_REGISTER(RateUsUI);

void RateUsUI::Describe(Engine::Description<RateUsUI>& d) {
  d.Base<UIContainer>()
      .Fields<&RateUsUI::rateButton, &RateUsUI::ratingStars>()
      .Operations<&RateUsUI::OnStarTapped, &RateUsUI::OnRateUsButtonTapped>();
}

void RateUsUI::OnRateUsDue() { ServiceLocator::GetUIService()->GetUIContainer<RateUsUI>().ShowUI(); }

bool RateUsUI::MayLeaveQueue() const { return ServiceLocator::GetGameService()->IsMetagameActive(); }

void RateUsUI::ShowUI() {
  ShowRating(0);
  Show();
}

void RateUsUI::OnStarTapped(int star) {
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  ShowRating(star);
}

void RateUsUI::ShowRating(int stars) {
  currentPlayerStarRating = stars;
  // With 3 stars, the objects at indexes 0 to 2 become active and the others inactive.
  // std::cmp_less compares the unsigned index with the signed count by value, so a negative count
  // would activate none.
  for (std::size_t i = 0; i < ratingStars.size(); ++i) ratingStars[i]->SetActive(std::cmp_less(i, stars));
  // The button appears with the first star, so the player can't send an empty rating.
  rateButton->SetActive(stars > 0);
}

void RateUsUI::OnRateUsButtonTapped() {
  // Closes first, as ShowConversation may open a popup, and only the topmost popup can close.
  Close();
  if (currentPlayerStarRating >= RATING_THRESHOLD_STORE_REVIEW)
    RateUsService::Instance().OpenMarketPage();
  else if (currentPlayerStarRating > 0)
    HelpshiftService::Instance().ShowConversation();
}

}  // namespace QIV
