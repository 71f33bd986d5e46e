/*
 * Lists the rewards of a challenge and, if it was lost, plays the loss animation and announces its
 * end. Setup replaces the old entries with new copies of the template, one for each reward. The
 * end of the animation is reported by the animator's state events or, without these, by CallLater;
 * both ways lead to AnnounceEndOfLossAnimation.
 */
#include "game/metagame/events/challenge/daily_challenges_rewards_controller.h"

#include "game/ui/sprite_configuration.h"

namespace QIV::DailyChallenge {

using RewardsController = DailyChallengesRewardsController;
ENGINE_REGISTER(DailyChallengeRewardEntry, DailyChallengesRewardsController);

void DailyChallengeRewardEntry::Describe(Engine::Description<DailyChallengeRewardEntry>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&DailyChallengeRewardEntry::image, &DailyChallengeRewardEntry::amountText>();
}

void DailyChallengeRewardEntry::Setup(const Reward& value) {
  if (!image || !amountText)
    return Engine::Log::Error("The reward entry " + LogName() +
                              " is not set up correctly: it needs image and amountText");
  reward = value;
  image->SetSprite(SpriteConfiguration::Instance()->GetItemSprite(reward.itemType));
  // For example, a pet with the id 37 shows "1", while 37 pieces of another item show "37".
  const int count = reward.itemType == ItemType::Pet ? 1 : reward.amount;  // for pets, `amount` is the id
  amountText->Set(std::to_string(count));
}

void RewardsController::Describe(Engine::Description<RewardsController>& d) {
  using R = RewardsController;
  d.Base<Vexo::SceneBehaviour>().Fields<&R::rewardRoot, &R::rewardEntryTemplate, &R::animator>();
}

void RewardsController::Setup(const std::vector<Reward>& rewards, DailyChallengeFeatureUIState state) {
  // Removes all children of rewardRoot, even those that CreateEntry didn't make. Going backwards
  // keeps the remaining indexes valid if a child leaves the list at once. With three children, i
  // is 2, 1, 0; with none, the body never runs.
  for (std::size_t i = rewardRoot->Children().size(); i-- > 0;)
    Engine::Destroy(rewardRoot->Children()[i].get());
  for (const Reward& reward : rewards) CreateEntry(reward);
  if (state == DailyChallengeFeatureUIState::Failed) PlayLossAnimation();
}

/// Some themes have no animation for a lost challenge. Their listeners are called all the same.
void RewardsController::PlayLossAnimation() {
  // Listens before the animator is set to failed below, so that the end of the animation can't be
  // missed.
  if (AnimatorStateEvents* events = StateEvents())
    events->OnStateAnimationComplete.Add(Engine::Listen<&RewardsController::OnAnimatorStateEnded>(this));
  else
    CallLater(Engine::Listen<&RewardsController::AnnounceEndOfLossAnimation>(this), /*seconds=*/0);
  // Tested separately, as an animator without state events still gets the flag, though the end is
  // then announced by CallLater.
  if (animator) animator->Set(ANIMATOR_FAILED, true);
}

void RewardsController::CreateEntry(const Reward& reward) {
  rewardEntryTemplate.Instantiate({.parent = rewardRoot.Get()}).Setup(reward);
}

AnimatorStateEvents* RewardsController::StateEvents() const {
  if (!animator) return nullptr;
  // If the animator has several of these behaviours, only the first is used.
  const auto stateEvents = animator->Behaviours<AnimatorStateEvents>();
  return stateEvents.empty() ? nullptr : stateEvents.front();
}

void RewardsController::OnAnimatorStateEnded(Engine::Animator&, const Engine::AnimatorState&) {
  // Stops listening first, so that later states of the animator don't announce the end again, and
  // a listener that calls Setup anew doesn't lose its fresh registration.
  StateEvents()->OnStateAnimationComplete.Remove(
      Engine::Listen<&RewardsController::OnAnimatorStateEnded>(this));
  AnnounceEndOfLossAnimation();
}

}  // namespace QIV::DailyChallenge
