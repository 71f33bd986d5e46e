// The record and the theme that decide which threat appears, and where.
#pragma once
#include <optional>

#include "game/events/challenge/daily_challenge_vo.h"

namespace QIV::DailyChallenge {

/// The player's record; in a scene without the game root, the one in DailyChallenges_LocalDebugData.
std::optional<DailyChallengePlayerVO> ThreatRecord();
/// The theme of the service's VisibleDailyChallenge, or of the same debug data. None without a challenge.
DailyChallengeThemeId ThreatThemeId();

}  // namespace QIV::DailyChallenge
