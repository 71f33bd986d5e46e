/*
 * Shows one level of the theme as a waypoint, by setting animator parameters from the player's
 * record and the outcome of the level. The waypoint compares its own index with the player's
 * LevelIndex, so each one can be set up independently of the others.
 */
#include "game/metagame/events/challenge/daily_challenge_feature_ui_progress_waypoint.h"

namespace QIV::DailyChallenge {

using Waypoint = DailyChallengeFeatureUIProgressWaypoint;
ENGINE_REGISTER(DailyChallengeFeatureUIProgressWaypoint);

void Waypoint::Describe(Engine::Description<Waypoint>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&Waypoint::waypointOrderIndex, &Waypoint::activeTransitionDelay>()
      .FieldsFromSameObject<&Waypoint::animator>();
}

void Waypoint::Setup(const DailyChallengePlayerVO& player, DailyChallengeFeatureUIState state) {
  const bool isCurrentLevel = waypointOrderIndex == player.LevelIndex;
  // With LevelIndex 2, waypoints 0 and 1 are complete and 2 is the current one. If that level was
  // won, 2 plays its completion and 3 becomes active after the delay.
  animator->Set(WAYPOINT_ANIMATOR_COMPLETE, waypointOrderIndex < player.LevelIndex);
  // After a loss the current waypoint is marked as failed instead of active, and nothing moves on.
  if (state == DailyChallengeFeatureUIState::Failed)
    return animator->Set(WAYPOINT_ANIMATOR_FAILED_TRIGGER, isCurrentLevel);
  animator->Set(WAYPOINT_ANIMATOR_ACTIVE, isCurrentLevel);
  if (!IsAfterWonLevel(state)) return;
  // The current level has been won: completes its waypoint, and activates the next one a little later.
  if (isCurrentLevel) animator->Set(WAYPOINT_ANIMATOR_COMPLETION_TRANSITION, true);
  if (waypointOrderIndex == player.LevelIndex + 1)
    CallLater(Engine::Listen<&Waypoint::Activate>(this), activeTransitionDelay);
}

}  // namespace QIV::DailyChallenge
