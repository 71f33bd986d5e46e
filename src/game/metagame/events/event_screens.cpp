/*
 * Opens the screens and popups of the two live events for callers that know only IEventScreens.
 * The methods fetch a container from the UI service, hand it the caller's callbacks and report
 * whether something was opened, so that the caller can go on by itself if not. The introduction of
 * the daily challenge is the one that keeps state: its callback waits in a member until the
 * toaster has closed.
 */
#include "game/metagame/events/event_screens.h"

#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui.h"
#include "game/metagame/events/challenge/daily_challenge_level_ui.h"
#include "game/metagame/events/collection/collection_event_main_ui.h"
#include "game/metagame/events/collection/collection_event_views.h"
#include "game/metagame/level_flow/desperate_buy_offer.h"
#include "game/player/economy/catalog_service.h"
#include "game/tutorial/toasters.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV {

using Engine::Listen;

// ---- The daily challenge

Vexo::UIContainer* EventScreens::ShowOverview(float delay) {
  auto& overview =
      ServiceLocator::GetUIService()->GetUIContainer<DailyChallenge::DailyChallengeFeatureUIContainer>();
  const auto& lastShownChallenge = DailyChallenge::DailyChallengeFeatureUIController::LastDailyChallenge();
  // Null tells the caller that the overview did not open, so there is no container to listen to.
  return overview.Show(lastShownChallenge, delay) ? &overview : nullptr;
}

bool EventScreens::ShowContinueOffer(int bubbles, const Answer& confirm, const Answer& cancel) {
  using Offer = DailyChallenge::DailyChallengesDesperateBuyUIContainer;
  const auto* item = CatalogService::Instance().GetItem(Gameplay::DesperateBuyOffer::DESPERATE_BUY_ID);
  // The null check must come first, as the item is dereferenced for Show. If the catalog lacks the
  // item, the result is false and this method uses neither callback.
  return item &&
         ServiceLocator::GetUIService()->GetUIContainer<Offer>().Show(bubbles, *item, confirm, cancel);
}

bool EventScreens::ShowDontLeave(const Action& onLeave) {
  using Popup = DailyChallenge::DailyChallengeDontLeaveUIContainer;
  return ServiceLocator::GetUIService()->GetUIContainer<Popup>().Show(onLeave);
}

bool EventScreens::ShowEndOfChallenge(const Action& onContinue, ChallengeTheme ended) {
  using Popup = DailyChallenge::DailyChallengeEndOfChallengeUIContainer;
  return ServiceLocator::GetUIService()->GetUIContainer<Popup>().Show(onContinue, ended);
}

bool EventScreens::ShowNoMoreChallenges(const Action& onContinue, ChallengeTheme ended) {
  using Popup = DailyChallenge::DailyChallengeNoMoreChallengesUIContainer;
  return ServiceLocator::GetUIService()->GetUIContainer<Popup>().Show(onContinue, ended);
}

// Returns false if there is nothing to introduce. `onClosed` is then neither kept nor called, so
// the caller must continue by itself.
bool EventScreens::ShowChallengeIntroduction(const Action& onClosed) {
  DailyChallengeService& challenge = DailyChallengeService::Instance();
  // IsIntroDialogDone says whether this toaster was shown already.
  if (!challenge.IsIntroductionDue() || challenge.IsIntroDialogDone()) return false;
  afterChallengeIntroduction = onClosed;
  auto& toaster = ServiceLocator::GetUIService()->GetUIContainer<Vexo::FTUE::ImageToaster>();
  toaster.Show(FTUE::TalkingHeadCharacter::HeroCharacter,
               Loc::ScriptLocalization::Get(challenge.IsTutorialChallenge()
                                                ? "DailyChallengesGeneric/activation_dialogue_tutorial"
                                                : challenge.LocalizationPrefix() + "/activation_dialogue"),
               {.yPosition = 100, .showTapToContinue = true, .useCloseButton = true});
  // Set when the toaster opens, not when it closes. A second call in the meantime therefore
  // returns false above and can't replace the stored callback. This also ends the hold on the
  // challenge's level in event_levels.cpp.
  challenge.SetIsIntroDialogDone(true);  // until another challenge begins
  // Other code shows its own dialogues in this same toaster container, so a lasting listener would
  // also react when those close.
  toaster.OnClosed.RegisterOnce(Listen<&EventScreens::OnChallengeIntroductionClosed>(this));
  return true;
}

void EventScreens::OnChallengeIntroductionClosed(Vexo::UIContainer*) {
  // Empties the member before the call, so that the callback may start another introduction and
  // store a new action without losing it. An empty action is skipped.
  if (const Action onClosed = std::exchange(afterChallengeIntroduction, {})) onClosed();
}

// ---- The collection event

bool EventScreens::ShowCollectionMain() {
  IGameService& game = *ServiceLocator::GetGameService();
  return game.UI()->GetUIContainer<Metagame::CollectionEventMainUI>().ShowMainScreenIfFtueIsFinished(game);
}

bool EventScreens::ShowCollectionIntroduction(const Action& onPlay) {
  const auto& event = CollectionEventService::Instance();
  if (!event.IsAllowedToPlay() || event.HasCollectionEventFTUEUIShown()) return false;
  // Captures `onPlay` by value, because the player presses the button after this method has
  // returned and the caller's reference may be gone.
  const auto play = [onPlay](Metagame::CollectionEventPopup& view) {
    view.Close();  // first, so that onPlay can close the popup below it
    onPlay();
  };
  ServiceLocator::GetUIService()->GetUIContainer<Metagame::CollectionEventFTUEView>().Show(play,
                                                                                           /*cancel=*/{});
  // Show returns nothing, so true means only that the conditions above were met and the popup was
  // requested.
  return true;
}

}  // namespace QIV
