#include "game/gameplay/level/game_objective_tracker.h"

#include "game/core/audio/audio_action_names.h"

namespace QIV::Gameplay {

void GameObjectiveTracker::Clear() {
  goals = {};
  target.Set(0);
  current.Set(0);
}

std::string_view GameObjectiveTracker::Progress(int shownValue) {
  const int shown = std::min({current.Value(), shownValue, target.Value()});
  return text.OverwriteWithFormat("{0} / {1}", shown, target.Value()).ToString();
}

void GameObjectiveTracker::SetGameMode(QIV::Gameplay::GameMode newMode) {
  const Goal& goal = Of(newMode);
  const bool changes = mode.Value() != newMode;
  mode.Set(newMode);
  if (!changes) return;
  target.Set(goal.target);
  current.Set(goal.current);
}

void GameObjectiveTracker::TargetValueChanged(QIV::Gameplay::GameMode which, int value) {
  Of(which).target = value;
  if (mode.Value() == which) target.Set(value);
}

void GameObjectiveTracker::ValueChanged(QIV::Gameplay::GameMode which, int value) {
  Of(which).current = value;
  if (mode.Value() == which) current.Set(value);
}

void GameObjectiveTracker::IncreaseRescuedAnimalAmount() {
  Audio::PlaySound(Audio::AudioActionNames::PlayPetRescuedSound);
  RescueAnimalsValueChanged(Of(QIV::Gameplay::GameMode::RescueAnimals).current + 1);
}

void GameObjectiveTracker::ClearedBossStage() {
  Audio::PlaySound(Audio::AudioActionNames::BossStageClearedSound);
  BossStagesClearedValueChanged(Of(QIV::Gameplay::GameMode::BeatTheBoss).current + 1);
}

}  // namespace QIV::Gameplay
