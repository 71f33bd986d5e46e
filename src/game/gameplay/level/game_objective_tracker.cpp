#include "game/gameplay/level/game_objective_tracker.h"

#include "game/core/audio/audio_action_names.h"

namespace QIV::Gameplay {

void GameObjectiveTracker::Clear() {
  goals = {};
  target.Set(0);
  current.Set(0);
}

/// Returns for example "2 / 3". `shownValue` is lower than the real progress while effects fly to the
/// counter.
std::string_view GameObjectiveTracker::Progress(int shownValue) {
  const int shown = std::min({current.Value(), shownValue, target.Value()});
  return text.OverwriteWithFormat("{0} / {1}", shown, target.Value()).ToString();
}

/// From now on, TargetValue() and CurrentValue() return the values of this game mode.
void GameObjectiveTracker::SetGameMode(QIV::Gameplay::GameMode newMode) {
  const Goal& goal = GoalOf(newMode);
  const QIV::Gameplay::GameMode oldMode = mode.Value();
  mode.Set(newMode);               // notifies the subscribers, even if the mode stays the same
  if (newMode == oldMode) return;  // `target` and `current` already have the values of this mode
  target.Set(goal.target);
  current.Set(goal.current);
}

void GameObjectiveTracker::SetTargetValue(QIV::Gameplay::GameMode gameMode, int value) {
  GoalOf(gameMode).target = value;
  if (mode.Value() == gameMode) target.Set(value);
}

void GameObjectiveTracker::SetCurrentValue(QIV::Gameplay::GameMode gameMode, int value) {
  GoalOf(gameMode).current = value;
  if (mode.Value() == gameMode) current.Set(value);
}

void GameObjectiveTracker::IncreaseRescuedAnimalAmount() {
  Audio::PlaySound(Audio::AudioActionNames::PlayPetRescuedSound);
  RescueAnimalsValueChanged(GoalOf(QIV::Gameplay::GameMode::RescueAnimals).current + 1);
}

void GameObjectiveTracker::ClearedBossStage() {
  Audio::PlaySound(Audio::AudioActionNames::BossStageClearedSound);
  BossStagesClearedValueChanged(GoalOf(QIV::Gameplay::GameMode::BeatTheBoss).current + 1);
}

}  // namespace QIV::Gameplay
