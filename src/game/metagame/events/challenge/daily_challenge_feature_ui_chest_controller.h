// The chest of the overview, with a lock for each level that is still to be won.
#pragma once
#include "game/core/listeners/event_list.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui_state.h"
#include "game/metagame/events/challenge/themed_popup.h"
#include "game/ui/animation/animator_state_events.h"

namespace QIV::DailyChallenge {

class DailyChallengeFeatureUIChestController : public Vexo::SceneBehaviour {
 public:
  static constexpr std::string_view CHEST_ANIMATOR_AMOUNT_OF_LOCKS_LEFT = "Locks";
  static constexpr std::string_view CHEST_ANIMATOR_UNLOCK_TRIGGER = "Unlock";
  static constexpr std::string_view CHEST_ANIMATOR_FAILED_TRIGGER = "Failed";
  static void Describe(Engine::Description<DailyChallengeFeatureUIChestController>& d);

  /// Called when the chest's animation has ended, possibly more than once. If there is no chest, or its
  /// animator has no AnimatorStateEvents, called right after Setup.
  EventList<> OnAnimationComplete{10};

  /// Shows the chest as it was before the level, and then animates the change to `state`. `challenge` and
  /// `player` are the records from before the level.
  void Setup(const DailyChallengeVO& challenge, const DailyChallengePlayerVO& player,
             DailyChallengeFeatureUIState state);
  void LoadChest(DailyChallengeThemeId theme);

  void Disabled() override;

 private:
  void ListenToChestAnimation();
  void ListenToEndOfState(AnimatorStateEvents& events);
  std::vector<AnimatorStateEvents*> StateEvents() const;
  void ScheduleEndOfState(AnimatorStateEvents& events, Engine::Animator&, const Engine::AnimatorState& state);
  Engine::Routine ReportEndWhenPlayedThrough(AnimatorStateEvents* events);
  void ReportEndOfState(Engine::Animator&, const Engine::AnimatorState&) { ReportEndOfAnimation(); }
  void ReportEndOfAnimation() { OnAnimationComplete.CallListeners(); }

  // ---- set up by content
  Engine::Ref<Engine::Animator> chestFXAnimator;
  std::vector<AnimationStateDuration> stateTimeOverrides;

  Engine::Ref<Engine::SceneObject> chest;
  Engine::Ref<Engine::Animator> chestAnimator;
};

/// Plays the chest's sounds, at events in its animation clips.
class DailyChallengeChestSounds : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DailyChallengeChestSounds>& d);
  void LockOpens();
  void LidOpens();
  void StaysShut();
};

}  // namespace QIV::DailyChallenge
