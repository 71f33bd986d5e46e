#include "game/metagame/events/event_levels.h"

#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"

namespace QIV {

namespace {
Gameplay::LevelSetup DailyChallengeLevel() {
  auto& challenge = com::kvib::qiv::service::DailyChallengeService::Instance();
  const int levelId = challenge.CurrentLevelId();
  if (!challenge.IsAbleToPlay() || levelId == 0) return {};
  return {.level = ServiceLocator::GetBackendService()->GetEventLevel(levelId, challenge.LevelData().Get()),
          .dailyChallengeLevelIndex = challenge.CurrentLevelIndex()};
}
}  // namespace

Gameplay::LevelSetup EventLevels::LevelToPlay(Gameplay::GameplayMode mode) {
  if (mode == Gameplay::GameplayMode::DailyChallenge) return DailyChallengeLevel();
  return {};
}

int EventLevels::RemaingPumpkinsInLevel() const { return 0; }

}  // namespace QIV
