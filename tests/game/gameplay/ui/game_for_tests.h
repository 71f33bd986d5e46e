// A level and its game, for the screens that stand over it.
#pragma once
#include "../level_for_tests.h"
#include "game/core/audio/audio_service.h"
#include "game/core/i_game_service.h"
#include "game/core/input/touch_input_handler.h"
#include "game/gameplay/contracts/i_game_objective_tracker.h"
#include "game/gameplay/level/game_objective_tracker.h"

namespace QIV::Gameplay {

// Hands out a real tracker that is a member, so it lives exactly as long as the level. Callers of
// ObjectiveTracker() get the read-only interface; a test that has to change the progress goes
// through the field itself.
struct LevelWithGoal : LevelForTests {
  IGameObjectiveTrackerReadOnly& ObjectiveTracker() override { return tracker; }
  GameObjectiveTracker tracker;
};

// Input(), Audio() and Gameplay() lead to real objects, while every request to start something
// does nothing, so a screen that makes one stays where it is. UI() and TextureConfig() return
// null, so code that runs against this game must not dereference them. The events are plain
// members, which a test can raise itself.
struct GameForTests : Engine::Tracked, IGameService {
  Vexo::Input::IEventInput* Input() const override { return &input; }
  Vexo::Audio::IAudioService* Audio() const override { return &audio; }
  Vexo::UIService* UI() const override { return nullptr; }
  IGameplayService* Gameplay() const override { return level.get(); }
  EventList<QIV::Gameplay::GameplayMode>& OnGameplayStarted() override { return gameplayStarted; }
  EventList<>& OnMetagameStarted() override { return metagameStarted; }
  void StartGameplay(Action, Action, QIV::Gameplay::GameplayMode) override {}
  void StartMetagame(bool) override {}
  void StartGame(bool) override {}
  void FinishInitialization() override {}
  const TextureConfiguration* TextureConfig() const override { return nullptr; }
  EventList<>& OnResetPlayerProgress() override { return onResetPlayerProgress; }
  int GetHopperExperimentGroup() const override { return 0; }
  bool StartedGameplayFromCollectionUI() const override { return false; }
  void SetStartedGameplayFromCollectionUI(bool) override {}
  EventList<> onResetPlayerProgress;
  bool LevelFinishedEventNeedsFiring() const override { return false; }
  void SetLevelFinishedEventNeedsFiring(bool) override {}

  std::unique_ptr<LevelWithGoal> level = std::make_unique<LevelWithGoal>();
  EventList<QIV::Gameplay::GameplayMode> gameplayStarted;
  EventList<> metagameStarted;
  // Members are initialised in the order of their declaration, so this and the next one must stay
  // below the level, whose world they are placed in.
  Input::TouchInputHandler& input =
      *level->world.Place("Input +TouchInputHandler").Get<Input::TouchInputHandler>();
  Vexo::Audio::AudioService& audio =
      *level->world.Place("Audio +AudioService").Get<Vexo::Audio::AudioService>();
};

}  // namespace QIV::Gameplay
