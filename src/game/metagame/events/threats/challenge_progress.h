// The player's progress in the daily challenge, and the theme of its threat.
#pragma once
#include <optional>

#include "game/events/challenge/daily_challenge_vo.h"

namespace QIV::DailyChallenge {

/// Returns the player's progress in the challenge. A preview has no GameService, so there it returns a sample
/// from DailyChallenges_LocalDebugData.
std::optional<DailyChallengePlayerVO> ChallengeProgress();
/// Returns the theme of the threat to show, or None. In a preview, this is the theme of the sample challenge.
DailyChallengeThemeId ThreatThemeId();

}  // namespace QIV::DailyChallenge
