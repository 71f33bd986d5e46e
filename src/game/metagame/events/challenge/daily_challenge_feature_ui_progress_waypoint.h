// A waypoint in the overview, which stands for one level of the theme.
#pragma once
#include "engine/animate/animator.h"
#include "game/core/scene_behaviour.h"
#include "game/events/challenge/daily_challenge_vo.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui_state.h"

namespace QIV::DailyChallenge {

class DailyChallengeFeatureUIProgressWaypoint : public Vexo::SceneBehaviour {
 public:
  static constexpr std::string_view WAYPOINT_ANIMATOR_ACTIVE = "Active";
  static constexpr std::string_view WAYPOINT_ANIMATOR_COMPLETE = "Complete";
  static constexpr std::string_view WAYPOINT_ANIMATOR_FAILED_TRIGGER = "Failed";
  static constexpr std::string_view WAYPOINT_ANIMATOR_COMPLETION_TRANSITION = "CompleteTransition";
  static void Describe(Engine::Description<DailyChallengeFeatureUIProgressWaypoint>& d);

  /// `player` is the record as it was before the level.
  void Setup(const DailyChallengePlayerVO& player, DailyChallengeFeatureUIState state);
  /// The index of the waypoint's level in the theme.
  int WaypointOrderIndex() const { return waypointOrderIndex; }

 private:
  void Activate() { animator->Set(WAYPOINT_ANIMATOR_ACTIVE, true); }

  int waypointOrderIndex = 0;
  float activeTransitionDelay = 0.5f;  // seconds after the previous waypoint's completion animation starts
  Engine::Ref<Engine::Animator> animator;
};

}  // namespace QIV::DailyChallenge
