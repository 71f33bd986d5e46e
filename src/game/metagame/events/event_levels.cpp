/*
 * Chooses the level to play for a live event from the requested gameplay mode. Each event's
 * service supplies the level id and the level data, and the backend service returns the level for
 * them. An empty setup means that there is nothing to play: the mode belongs to neither event, the
 * event can't be played now, or its level id is 0.
 */
#include "game/metagame/events/event_levels.h"

#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/events/collection/collection_event_service.h"
#include "game/events/collection/collection_event_view_manager.h"

namespace QIV {

namespace {
Gameplay::LevelSetup DailyChallengeLevel() {
  auto& challenge = DailyChallengeService::Instance();
  const int levelId = challenge.CurrentLevelId();
  if (!challenge.IsAbleToPlay() || levelId == 0) return {};
  // Returns no level until the player has been told about the challenge. Otherwise, players could lose a
  // challenge without knowing about it.
  if (challenge.IsIntroductionDue() && !challenge.IsIntroDialogDone()) return {};
  return {.level = ServiceLocator::GetBackendService()->GetEventLevel(levelId, challenge.LevelData().Get()),
          .dailyChallengeLevelIndex = challenge.CurrentLevelIndex()};
}

// Unlike the daily challenge, this doesn't wait for an introduction, and it leaves
// `dailyChallengeLevelIndex` at its default.
Gameplay::LevelSetup CollectionEventLevel() {
  auto& event = CollectionEventService::Instance();
  const int levelId = event.CurrentLevelId();
  if (!event.IsAllowedToPlay() || levelId == 0) return {};
  return {.level = ServiceLocator::GetBackendService()->GetEventLevel(levelId, event.LevelData().Get())};
}
}  // namespace

Gameplay::LevelSetup EventLevels::LevelToPlay(Gameplay::GameplayMode mode) {
  if (mode == Gameplay::GameplayMode::DailyChallenge) return DailyChallengeLevel();
  if (mode == Gameplay::GameplayMode::CollectionEvent) return CollectionEventLevel();
  return {};
}

int EventLevels::RemaingPumpkinsInLevel() const {
  return CollectionEventViewManager::Instance().RemaingPumpkinsInLevel();
}

}  // namespace QIV
