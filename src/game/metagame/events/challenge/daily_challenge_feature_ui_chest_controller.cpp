/*
 * Puts the theme's chest into the overview, drives its animator from the outcome of the level and
 * reports when the animation has ended. Setup first loads the chest, then starts listening to its
 * animator and only then sets the parameters. The end of a state is found in one of two ways: from
 * durations set by content, counted from the entry into the state, or from the animator's own
 * events for a state that has played through or is left. Both ways lead to ReportEndOfAnimation,
 * which calls the listeners of OnAnimationComplete. A second, separate class plays the chest's
 * sounds.
 */
#include "game/metagame/events/challenge/daily_challenge_feature_ui_chest_controller.h"

#include "game/core/audio/audio_action_names.h"

namespace QIV::DailyChallenge {

using Audio::AudioActionNames;
using Engine::Listen;
using ChestController = DailyChallengeFeatureUIChestController;
ENGINE_REGISTER(DailyChallengeFeatureUIChestController, DailyChallengeChestSounds);

void ChestController::Describe(Engine::Description<ChestController>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&ChestController::chestFXAnimator, &ChestController::stateTimeOverrides>();
}

void ChestController::Setup(const DailyChallengeVO& challenge, const DailyChallengePlayerVO& player,
                            DailyChallengeFeatureUIState state) {
  using State = DailyChallengeFeatureUIState;
  LoadChest(challenge.Theme);
  // Must come before the parameters are set below, so that a state entered because of them is
  // already being listened to.
  ListenToChestAnimation();
  if (state == State::Failed && chestFXAnimator) chestFXAnimator->SetTrigger(CHEST_ANIMATOR_FAILED_TRIGGER);
  // Without an animator there are no parameters to set, but ListenToChestAnimation has already
  // arranged the report, so whoever waits for the end isn't left waiting.
  if (!chestAnimator) return;
  // The record is from before the level, so the lock of a level just won is still counted here.
  // With 5 levels and LevelIndex 2, the chest starts with 3 locks, and the unlock parameter below
  // then plays the opening of one.
  chestAnimator->Set(CHEST_ANIMATOR_AMOUNT_OF_LOCKS_LEFT,
                     static_cast<int>(challenge.Levels.size()) - player.LevelIndex);
  // Also set for a challenge that is over, whereas the effects animator above is triggered only by
  // a loss.
  chestAnimator->Set(CHEST_ANIMATOR_FAILED_TRIGGER, state == State::Failed || state == State::IsOver);
  chestAnimator->Set(CHEST_ANIMATOR_UNLOCK_TRIGGER, IsAfterWonLevel(state));
}

/// Makes sure that OnAnimationComplete is called when the chest's animation has ended.
void ChestController::ListenToChestAnimation() {
  const std::vector<AnimatorStateEvents*> stateEvents = StateEvents();  // of the chest's only animator
  const bool hasAnimation = !stateEvents.empty();
  // Goes through CallLater even with no time to wait, so that the listeners are called after Setup
  // and not from inside it.
  if (!hasAnimation) return CallLater(Listen<&ChestController::ReportEndOfAnimation>(this), /*seconds=*/0);
  const bool contentSetsDurations = !stateTimeOverrides.empty();
  for (AnimatorStateEvents* events : stateEvents)
    if (contentSetsDurations)  // they count from the start of a state
      events->OnEnterStateRef.Add(Listen<&ChestController::ScheduleEndOfState>(this));
    else
      ListenToEndOfState(*events);
}

/// A state that has played through is also left later. So OnAnimationComplete can be called twice.
void ChestController::ListenToEndOfState(AnimatorStateEvents& events) {
  events.OnStateAnimationComplete.Add(Listen<&ChestController::ReportEndOfState>(this));
  events.OnExitState.Add(Listen<&ChestController::ReportEndOfState>(this));
}

void ChestController::LoadChest(DailyChallengeThemeId theme) {
  // Setup may run again for another theme. Without this, the old chest would stay beside the new
  // one.
  if (chest) Engine::Destroy(chest.Get());
  const auto config = ConfigOf(theme);
  if (!config || !config->ChestTemplate()) return;
  chest = &config->ChestTemplate().Instantiate({.parent = &Object()});
  chestAnimator = chest->Get<Engine::Animator>();
}

void ChestController::Disabled() {
  for (AnimatorStateEvents* events : StateEvents()) {
    events->OnStateAnimationComplete.Remove(Listen<&ChestController::ReportEndOfState>(this));
    events->OnExitState.Remove(Listen<&ChestController::ReportEndOfState>(this));
  }
}

std::vector<AnimatorStateEvents*> ChestController::StateEvents() const {
  if (!chestAnimator) return {};
  return chestAnimator->Behaviours<AnimatorStateEvents>();
}

/// Called when the chest's animator enters a state. If content sets no duration for this state, waits until
/// its animation has ended.
void ChestController::ScheduleEndOfState(AnimatorStateEvents& events, Engine::Animator&,
                                         const Engine::AnimatorState& state) {
  // The first entry with the state's name wins. With a duration of 1.5, the end is reported 1.5
  // seconds after the state was entered, however long its clip is.
  for (const auto& entry : stateTimeOverrides)
    if (entry.stateName == state.name)
      return CallLater(Listen<&ChestController::ReportEndOfAnimation>(this), entry.duration);
  StartRoutine(ReportEndWhenPlayedThrough(&events));
}

Engine::Routine ChestController::ReportEndWhenPlayedThrough(AnimatorStateEvents* events) {
  // Keeps its own reference, because LoadChest can replace chestAnimator while this routine waits.
  // `owner` is tested before each use of `events`, and if the animator is gone, nothing is
  // reported.
  const Engine::Ref<Engine::Animator> owner = chestAnimator;  // owns `events`, which is destroyed with it
  while (owner && events->NormalizedTime() < 1) co_await Engine::NextFrame();
  if (owner) ReportEndOfAnimation();
}

void DailyChallengeChestSounds::Describe(Engine::Description<DailyChallengeChestSounds>& d) {
  using S = DailyChallengeChestSounds;
  d.Base<Vexo::SceneBehaviour>().Operations<&S::LockOpens, &S::LidOpens, &S::StaysShut>();
}

void DailyChallengeChestSounds::LockOpens() { Audio::PlaySound(AudioActionNames::PlayBarrierBreaksSound); }
void DailyChallengeChestSounds::LidOpens() { Audio::PlaySound(AudioActionNames::PlayTreasureChestOpenSound); }
void DailyChallengeChestSounds::StaysShut() { Audio::PlaySound(AudioActionNames::PlayShellClosesSound); }

}  // namespace QIV::DailyChallenge
