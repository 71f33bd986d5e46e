/*
 * Opens the daily challenge's popups for callers that deal only in themes, callbacks and results.
 * Most of the work is choosing the container and checking beforehand that there is something to
 * show. The introduction differs: it uses a toaster, and asks the challenge service whether it is
 * due.
 */
#include "game/metagame/events/challenge/challenge_screens.h"

#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui.h"
#include "game/metagame/events/challenge/daily_challenge_level_ui.h"
#include "game/metagame/events/challenge/themed_part.h"
#include "game/metagame/shop/reward_ui_container.h"
#include "game/player/economy/catalog_service.h"
#include "game/ui/ui_service.h"

namespace QIV::DailyChallenge {

using com::kvib::qiv::service::DailyChallengeService;

namespace {
template <class T>
T& NewPopup() {
  return ServiceLocator::GetUIService()->GetUIContainer<T>();
}
}  // namespace

Vexo::UIContainer* ChallengeScreens::ShowOverview(float delay) {
  auto& overview = NewPopup<DailyChallengeFeatureUIContainer>();
  // If this is empty, Show falls back to the current challenge. If there is none either, the popup
  // is destroyed and the caller gets null.
  const auto& seen = DailyChallengeFeatureUIController::LastDailyChallenge();
  return overview.Show(seen, delay) ? &overview : nullptr;
}

bool ChallengeScreens::ShowChallengeEnd(Theme ended, bool anotherFollows, const Action& onContinue) {
  return anotherFollows ? NewPopup<DailyChallengeEndOfChallengeUIContainer>().Show(onContinue, ended)
                        : NewPopup<DailyChallengeNoMoreChallengesUIContainer>().Show(onContinue, ended);
}

bool ChallengeScreens::ShowContinueOffer(int bubbles, const Answer& confirm, const Answer& cancel) {
  const auto* item = com::kvib::qiv::service::CatalogService::Instance().GetItem("DesperateBuy");
  // Without the catalog item, the && stops before a container is fetched, and neither answer is
  // ever called.
  return item && NewPopup<DailyChallengesDesperateBuyUIContainer>().Show(bubbles, *item, confirm, cancel);
}

bool ChallengeScreens::ShowDontLeave(const Action& onLeave) {
  return NewPopup<DailyChallengeDontLeaveUIContainer>().Show(onLeave);
}

bool ChallengeScreens::ShowChallengeIntroduction(const Action& onClosed) {
  const DailyChallengeService& service = DailyChallengeService::Instance();
  // The order matters: PlayerData() is dereferenced only after IsAbleToPlay has agreed.
  if (!service.IsAbleToPlay() || service.PlayerData()->IsCurrentThemeIntroductionDone()) return false;
  ShowChallengeToaster(service.IsTutorialChallenge() ? "DailyChallengesGeneric/activation_dialogue_tutorial"
                                                     : service.LocalizationPrefix() + "/activation_dialogue",
                       [onClosed] {
                         // Marked as done in the toaster's callback, not on opening, and before
                         // onClosed, so that the caller's next step already finds it done. The
                         // lambda holds its own copy of onClosed, as it outlives this call.
                         DailyChallengeService::Instance().SetIsIntroDialogDone(true);
                         if (onClosed) onClosed();
                       });
  return true;
}

RewardUIContainer* ChallengeScreens::ShowReward(Theme theme, std::vector<Reward> rewards, Action onContinue) {
  const auto config = ConfigOf(theme);
  // Checked before the container is fetched, so a theme without a reward UI leaves no popup
  // behind.
  if (!config || !config->RewardUI()) return nullptr;
  auto& popup = NewPopup<RewardUIContainer>();
  popup.ShowInSkin(RewardUIType::DailyChallenge, config->RewardUI(), std::move(rewards),
                   std::move(onContinue));
  // Comes after ShowInSkin, so that the skin is already below the popup when its parts are
  // dressed.
  ThemedPart::DressAllBelow(popup.Object(), *config);
  return &popup;
}

}  // namespace QIV::DailyChallenge
