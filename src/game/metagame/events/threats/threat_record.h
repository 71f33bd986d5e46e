// The record that the threats follow.
#pragma once
#include <optional>

#include "game/events/challenge/daily_challenge_vo.h"

namespace QIV::DailyChallenge {

/// The player's; in a scene without the game root that of DailyChallenges_LocalDebugData.
std::optional<DailyChallengePlayerVO> ThreatRecord();
/// The theme of the service's VisibleDailyChallenge, or likewise of the sample. None without a challenge.
DailyChallengeThemeId ThreatThemeId();

}  // namespace QIV::DailyChallenge
