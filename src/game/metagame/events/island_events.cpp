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

namespace {
/// Whether the player is on the island, and nothing happens there.
bool IsIslandAtRest() {
  const MetagameService* metagame = ServiceLocator::GetMetagameService();
  return metagame && metagame->IsAtRest();
}

/// The welcome chain is the series of popups that greets the player on the island.
void RunWelcomeChain() {
  ServiceLocator::GetMetagameService()->OnMetagameReadyForInteraction().CallListeners();
}
}  // namespace

void IslandEvents::Initialize() {
  SetCurrent(this);
  DailyChallengeService::Instance().OnDailyChallengeEnded.RegisterListener(
      Listen<&IslandEvents::OnDailyChallengeEnded>(this));
  ServiceLocator::GetRoutineService()->StartRoutine(WatchForDueChallengeContent());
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
  if (IsIslandAtRest()) ServiceLocator::GetMetagameService()->OnDailyChallengeEnded();
}

/// Whether the island must still show that the daily challenge has begun, changed or ended.
bool IslandEvents::IsChallengeContentDue() const {
  return HasOldDailyChallenge() || DailyChallengeService::Instance().IsIntroductionDue() ||
         HasEndedDailyChallenge();
}

/// The popups that greet the player on the island (the "welcome chain") also tell that a daily challenge has
/// begun or ended. If that happens while the player is already there, shows them again.
Engine::Routine IslandEvents::WatchForDueChallengeContent() {
  constexpr float minSecondsAtRest = 0.75f;  // longer than one popup takes to close and the next to open
  for (;;) {
    co_await Engine::Until([this] { return IsChallengeContentDue(); });
    float secondsAtRest = 0;
    const auto hasRestedLongEnough = [&secondsAtRest] {
      secondsAtRest = IsIslandAtRest() ? secondsAtRest + Engine::Frame::Delta() : 0;
      return secondsAtRest > minSecondsAtRest;
    };
    co_await Engine::Until(hasRestedLongEnough);
    // During this wait, the player may have seen the news, but not yet the reward of an ended challenge.
    const bool isNewsStillDue = IsChallengeContentDue();
    if (isNewsStillDue || RewardService::Instance().HasPendingRewards()) RunWelcomeChain();
    co_await Engine::NextFrame();
  }
}

}  // namespace QIV::Metagame
