// The list of a theme's rewards.
#pragma once
#include "engine/scene/template.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/ids/reward.h"
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui_state.h"
#include "game/ui/animation/animator_state_events.h"

namespace QIV::DailyChallenge {

class DailyChallengeRewardEntry : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DailyChallengeRewardEntry>& d);
  void Setup(const Reward& value);

 private:
  Engine::Ref<Engine::Image> image;
  Engine::Ref<Engine::Text> amountText;
  Reward reward;
};

class DailyChallengesRewardsController : public Vexo::SceneBehaviour {
 public:
  static constexpr std::string_view ANIMATOR_FAILED = "Failed";
  static void Describe(Engine::Description<DailyChallengesRewardsController>& d);

  /// Called once after a Setup in the state Failed: when the animation has ended, or right after Setup if
  /// there is no animation.
  EventList<> OnFailedAnimationCompleted;

  /// Shows the rewards. If the challenge was lost, also plays the animation for that.
  void Setup(const std::vector<Reward>& rewards, DailyChallengeFeatureUIState state);
  void CreateEntry(const Reward& reward);

 private:
  void PlayLossAnimation();
  AnimatorStateEvents* StateEvents() const;
  void OnAnimatorStateEnded(Engine::Animator&, const Engine::AnimatorState&);
  void AnnounceEndOfLossAnimation() { OnFailedAnimationCompleted.CallListeners(); }

  Engine::Ref<Engine::SceneObject> rewardRoot;
  Engine::Template<DailyChallengeRewardEntry> rewardEntryTemplate;
  Engine::Ref<Engine::Animator> animator;  // may be missing
};

}  // namespace QIV::DailyChallenge
