// The record and the theme that decide which threat appears, and where.
#pragma once
#include <optional>

#include "game/events/challenge/daily_challenge_vo.h"

namespace QIV::DailyChallenge {

/// The player's record. In a preview, which has no GameService, a sample from DailyChallenges_LocalDebugData.
std::optional<DailyChallengePlayerVO> ThreatRecord();
/// The theme of the threat to show, or None. A preview uses the theme of a sample.
DailyChallengeThemeId ThreatThemeId();

}  // namespace QIV::DailyChallenge
