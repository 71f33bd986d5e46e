// How far the player is from the objective of the level.
#pragma once
#include "game/core/i_gameplay_component.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/util/string_builder.h"

namespace QIV::Gameplay {

/// Counts the progress for each game mode. The getters return the values for the running level's mode.
class GameObjectiveTracker : public Engine::Tracked, public IGameplayComponent, public IGameObjectiveTracker {
 public:
  void Clear() override;

  // ---- IGameObjectiveTrackerReadOnly
  std::string_view Progress() override { return Progress(current.Value()); }
  std::string_view Progress(int shownValue) override;
  Vexo::ReadOnlyFresh<QIV::Gameplay::GameMode>& GameMode() const override { return mode; }
  Vexo::ReadOnlyFresh<int>& TargetValue() const override { return target; }
  Vexo::ReadOnlyFresh<int>& CurrentValue() const override { return current; }
  bool ObjectiveComplete() const override { return current.Value() >= target.Value(); }

  void SetGameMode(QIV::Gameplay::GameMode newMode);
  void TargetValueForCurrentGameMode(int value) { SetTargetValue(mode.Value(), value); }
  void TopRowClearedTargetValueChanged(int value) {
    SetTargetValue(QIV::Gameplay::GameMode::ClearTopRow, value);
  }
  void RescueAnimalsTargetValueChanged(int value) {
    SetTargetValue(QIV::Gameplay::GameMode::RescueAnimals, value);
  }
  void BossStagesClearedTargetValueChanged(int value) {
    SetTargetValue(QIV::Gameplay::GameMode::BeatTheBoss, value);
  }
  /// `count` is the number of empty fields in the top row.
  void TopRowClearedValueChanged(int count) override {
    SetCurrentValue(QIV::Gameplay::GameMode::ClearTopRow, count);
  }
  void RescueAnimalsValueChanged(int count) {
    SetCurrentValue(QIV::Gameplay::GameMode::RescueAnimals, count);
  }
  void BossStagesClearedValueChanged(int count) {
    SetCurrentValue(QIV::Gameplay::GameMode::BeatTheBoss, count);
  }
  /// Adds one, and plays the sound for it.
  void IncreaseRescuedAnimalAmount();
  void ClearedBossStage();

 private:
  struct Goal {
    int current = 0, target = 0;
  };
  Goal& GoalOf(QIV::Gameplay::GameMode gameMode) { return goals.at(static_cast<std::size_t>(gameMode)); }
  void SetCurrentValue(QIV::Gameplay::GameMode gameMode, int value);
  void SetTargetValue(QIV::Gameplay::GameMode gameMode, int value);

  Vexo::Fresh<QIV::Gameplay::GameMode> mode{QIV::Gameplay::GameMode::ClearTopRow};
  Vexo::Fresh<int> target{0}, current{0};
  std::array<Goal, 3> goals;
  Vexo::GCFree::Strings::StringBuilder text{16};
};

}  // namespace QIV::Gameplay
