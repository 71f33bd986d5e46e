#include "game/metagame/events/island_events.h"

#include "engine/scene/frame.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/shop/reward_ui_container.h"
#include "game/player/economy/reward_service.h"
#include "game/ui/ui_service.h"

namespace QIV::Metagame {

using Engine::Listen;

void IslandEvents::Initialize() {
  Join(this);
  DailyChallengeService::Instance().OnDailyChallengeEnded.RegisterListener(
      Listen<&IslandEvents::OnDailyChallengeEnded>(this));
  ServiceLocator::GetRoutineService()->StartRoutine(WatchForDueChallengeContent(this));
  WatchCollectionEvent();
}

// ---- The daily challenge

bool IslandEvents::HasOldDailyChallenge() const { return DailyChallengeService::Instance().IsOutroDue(); }

std::optional<IIslandEvents::ChallengeIntroduction> IslandEvents::DueChallengeIntroduction() const {
  const DailyChallengeService& challenge = DailyChallengeService::Instance();
  if (!challenge.IsIntroductionDue()) return {};
  return ChallengeIntroduction{.localizationPrefix = challenge.LocalizationPrefix(),
                               .affectedIslandIndex = challenge.PlayerData()->AffectedIslandIndex,
                               .isIntroDialogDone = challenge.IsIntroDialogDone()};
}

void IslandEvents::SetIntroDialogDone() { DailyChallengeService::Instance().SetIsIntroDialogDone(true); }

bool IslandEvents::HasEndedDailyChallenge() const {
  const DailyChallengeService& challenge = DailyChallengeService::Instance();
  return challenge.HasReachedLevelToPlay() &&
         challenge.EndedDailyChallengeThemeId() != DailyChallengeService::ThemeId::None;
}

void IslandEvents::ShowEndOfChallengeUI() { DailyChallengeService::Instance().ShowEndOfChallengeUI({}); }

bool IslandEvents::ShowDailyChallengeReward(std::string_view themeName, const std::vector<Reward>& rewards) {
  const auto theme = DailyChallengeThemeNames::Value(themeName);
  return theme && ServiceLocator::GetUIService()->GetUIContainer<RewardUIContainer>().ShowDailyChallenge(
                      *theme, rewards, {});
}

/// Announces the end only on the island. After a level, the overview announces it.
void IslandEvents::OnDailyChallengeEnded(const DailyChallengeService::Challenge&) {
  MetagameService* metagame = ServiceLocator::GetMetagameService();
  if (metagame && metagame->IsAtRest()) metagame->OnDailyChallengeEnded();
}

/// The welcome chain is the series of popups that greets the player on the island. If a challenge begins or
/// ends while the player is there, runs the chain again. If rewards are pending after that, runs it once
/// more.
Engine::Routine IslandEvents::WatchForDueChallengeContent(Engine::Ref<IslandEvents> self) {
  constexpr float minSecondsAtRest = 0.75f;  // longer than one popup takes to close and the next to open
  float secondsAtRest = 0;
  // Set in each frame in which content is due. It is still set after the content was shown, so the loop then
  // also looks for rewards.
  bool mustCheckAtRest = false;
  while (self) {
    MetagameService* metagame = ServiceLocator::GetMetagameService();
    const bool isContentDue = self->HasOldDailyChallenge() ||
                              DailyChallengeService::Instance().IsIntroductionDue() ||
                              self->HasEndedDailyChallenge();
    mustCheckAtRest |= isContentDue;
    const bool isWaitingAtRest = mustCheckAtRest && metagame && metagame->IsAtRest();
    secondsAtRest = isWaitingAtRest ? secondsAtRest + Engine::Frame::Delta() : 0;
    if (secondsAtRest > minSecondsAtRest) {
      secondsAtRest = 0;
      mustCheckAtRest = false;
      const bool hasMoreToShow = isContentDue || RewardService::Instance().HasPendingRewards();
      if (hasMoreToShow) metagame->OnMetagameReadyForInteraction().CallListeners();  // runs the welcome chain
    }
    co_await Engine::NextFrame();
  }
}

}  // namespace QIV::Metagame
