/*
 * Gives the threats their data from the DailyChallengeService if there is a GameService, and
 * otherwise from the local sample. Both functions make this choice anew on each call and keep
 * nothing.
 */
#include "game/metagame/events/threats/challenge_progress.h"

#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/challenge/daily_challenges_theme_config.h"

namespace QIV::DailyChallenge {

std::optional<DailyChallengeService::Progress> ChallengeProgress() {
  if (ServiceLocator::GetGameService()) return DailyChallengeService::Instance().PlayerData();
  // The sample can be missing too, and then there is no progress.
  const auto sample = DailyChallenges_LocalDebugData::Instance();
  return sample ? std::optional(sample->PlayerVO()) : std::nullopt;
}

DailyChallengeThemeId ThreatThemeId() {
  if (ServiceLocator::GetGameService()) {
    const auto& visible = DailyChallengeService::Instance().VisibleDailyChallenge();
    // No visible challenge gives None, for which VisibleThemeConfig returns no theme.
    return visible ? visible->Theme : DailyChallengeThemeId::None;
  }
  const auto sample = DailyChallenges_LocalDebugData::Instance();
  return sample ? sample->DailyChallengeVO().Theme : DailyChallengeThemeId::None;
}

}  // namespace QIV::DailyChallenge
