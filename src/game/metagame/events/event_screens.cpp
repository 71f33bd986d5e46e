#include "game/metagame/events/event_screens.h"

#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/events/collection/collection_event_main_ui.h"
#include "game/metagame/events/collection/collection_event_views.h"
#include "game/tutorial/toasters.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV {

using com::kvib::qiv::service::DailyChallengeService;
using Engine::Listen;

// ---- The daily challenge

bool EventScreens::ShowChallengeIntroduction(const Action& onClosed) {
  const DailyChallengeService& challenge = DailyChallengeService::Instance();
  if (!challenge.IsAbleToPlay() || challenge.PlayerData()->IsCurrentThemeIntroductionDone()) return false;
  afterChallengeIntroduction = onClosed;
  auto& toaster = ServiceLocator::GetUIService()->GetUIContainer<Vexo::FTUE::ImageToaster>();
  toaster.Show(Loc::ScriptLocalization::Get(challenge.IsTutorialChallenge()
                                                ? "DailyChallengesGeneric/activation_dialogue_tutorial"
                                                : challenge.LocalizationPrefix() + "/activation_dialogue"),
               {.yPosition = 100, .showTapToContinue = true, .useCloseButton = true});
  toaster.OnClosed.RegisterListener(Listen<&EventScreens::OnChallengeIntroductionClosed>(this));
  return true;
}

void EventScreens::OnChallengeIntroductionClosed(Vexo::UIContainer* toaster) {
  toaster->OnClosed.DeregisterListener(Listen<&EventScreens::OnChallengeIntroductionClosed>(this));
  DailyChallengeService& challenge = DailyChallengeService::Instance();
  challenge.SetIsIntroDialogDone(challenge.IsAbleToPlay());  // it may have ended meanwhile
  if (const Action onClosed = std::exchange(afterChallengeIntroduction, {})) onClosed();
}

// ---- The collection event

bool EventScreens::ShowCollectionMain() {
  IGameService& game = *ServiceLocator::GetGameService();
  return game.UI()->GetUIContainer<Metagame::CollectionEventMainUI>().ShowMainScreenIfFtueIsFinished(game);
}

bool EventScreens::ShowCollectionIntroduction(const Action& onPlay) {
  const auto& event = com::kvib::qiv::service::CollectionEventService::Instance();
  if (!event.IsAllowedToPlay() || event.HasCollectionEventFTUEUIShown()) return false;
  const auto play = [onPlay](Metagame::CollectionEventPopup& view) {
    view.Close();  // first: a retry closes the pre-game screen below it
    onPlay();
  };
  ServiceLocator::GetUIService()->GetUIContainer<Metagame::CollectionEventFTUEView>().Show(play, {});
  return true;
}

}  // namespace QIV
