// The game's root object: sets up the scene's services, and switches between islands and levels.
#pragma once
#include "game/app/account_screens.h"
#include "game/app/experiment_groups.h"
#include "game/backend/backend_service.h"
#include "game/core/audio/audio_service.h"
#include "game/core/camera/camera_service.h"
#include "game/core/i_game_service.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/events/event_levels.h"
#include "game/metagame/events/event_screens.h"
#include "game/metagame/events/island_events.h"
#include "game/metagame/islands/metagame_service.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/tutorial/game_ftue_service.h"
#include "game/ui/sprite_configuration.h"
#include "game/ui/ui_service.h"

namespace QIV {

namespace Metagame {
class PetGraphicsPools;
}

/// Created while the loading bar is shown, after the services that App starts.
class GameService : public Vexo::SceneBehaviour, public IGameService {
 public:
  static void Describe(Engine::Description<GameService>& d);
  /// Called when the player enters the game for the first time in this run.
  static EventList<>& OnFinishedInitialization();

  // Reads the ServiceLocator at each call and can be null: AddInputHandler() tests this to find
  // out whether it has to make a handler.
  Vexo::Input::IEventInput* Input() const override;
  Vexo::Audio::IAudioService* Audio() const override { return audioService.Get(); }
  Vexo::UIService* UI() const override { return uiService.Get(); }
  Gameplay::IGameplayService* Gameplay() const override { return gameplay.Get(); }
  // Null until InitializeMetagame() has initialized the metagame, even though the field `metagame`
  // is set earlier. Island() and IsMetagameActive() go through the field instead.
  Metagame::IMetagameService* Metagame() const override;
  Metagame::IIslandService* Island() const override;
  bool IsMetagameActive() const override { return metagame->Activated(); }
  const TextureConfiguration* TextureConfig() const override { return textureConfig.Get(); }
  EventList<Gameplay::GameplayMode>& OnGameplayStarted() override { return onGameplayStarted; }
  EventList<>& OnMetagameStarted() override { return onMetagameStarted; }
  EventList<>& OnResetPlayerProgress() override { return onResetPlayerProgress; }

  // The callback of the loading screen runs onDoneLoading, then the listeners of
  // onGameplayStarted, then onDoneStarting. Either action may be empty.
  void StartGameplay(Action onDoneStarting, Action onDoneLoading,
                     Gameplay::GameplayMode gameplayMode) override;
  // Stores levelWon before the listeners of onMetagameStarted run, so that they can read it
  // through LevelFinishedEventNeedsFiring(). The loading screen is shown without a frame count to
  // end it, so a listener has to hide it, as OnReturnToMetagame() does.
  void StartMetagame(bool levelWon) override;
  using IGameService::StartGame;
  // May be called twice: StartGame(false) sets up the backend and the metagame without loading an
  // island, and a later StartGame(true) skips the backend, travels to the island and enters the
  // game. The backend comes first because IslandToShow() reads its islands.
  void StartGame(bool finishInitialization) override;
  // Raises onMetagameStarted at every call. The flag initializationIsFinished keeps the later
  // steps from running twice, which would register OnReturnToMetagame() again.
  void FinishInitialization() override;
  // The number is the value of the enum: 0 for None, 1 for A, 2 for B. Reordering Group would
  // change what callers get.
  int GetHopperExperimentGroup() const override;
  /// The levels of the player's group in the funnel experiment.
  Engine::Asset<Backend::AllLevelData> AllLevelData() const { return experiments.Levels(allLevelData); }
  /// Puts the player into group A or B of the funnel experiment, for this run.
  void SwitchExperiment(bool experimentA);
  bool LevelFinishedEventNeedsFiring() const override { return levelFinishedEventNeedsFiring; }
  void SetLevelFinishedEventNeedsFiring(bool value) override { levelFinishedEventNeedsFiring = value; }
  bool StartedGameplayFromCollectionUI() const override { return startedGameplayFromCollectionUI; }
  void SetStartedGameplayFromCollectionUI(bool value) override { startedGameplayFromCollectionUI = value; }

  void Created() override;

 private:
  void RegisterServices();
  void SwitchAudioOn();
  // Turns a locale such as en_US into en-US before storing it, and leaves a stored choice alone.
  void InitializeLocalization();
  void RegisterForNotifications();
  void AddInputHandler();
  void InitializePets();
  void InitializeBackend();
  void InitializeMetagame(bool loadIslandOnInitialize);
  Metagame::IslandData& IslandToShow() const;
  void OnReturnToMetagame();

  Engine::Ref<Vexo::Audio::AudioService> audioService;
  Engine::Ref<Vexo::UIService> uiService;
  Engine::Ref<CameraService> cameraService;
  Engine::Ref<Metagame::PetGraphicsPools> petGraphicsPools;
  Engine::Ref<Gameplay::GameplayService> gameplay;
  Engine::Ref<LevelPlay> levels;
  Engine::Ref<Metagame::MetagameService> metagame;
  Engine::Ref<Engine::SceneObject> startCamera;  // renders the screens until the player enters the game
  Engine::Asset<TextureConfiguration> textureConfig;
  Engine::Template<FTUE::FTUEService> tutorials;
  Engine::Asset<RewardData> rewardData;
  Engine::Asset<Backend::AllIslandData> allIslandData;
  Engine::Asset<Backend::AllLevelData> allLevelData;
  Engine::Asset<AllBossLevelData> allBossLevelData;

  ExperimentGroups experiments;
  AccountScreens accountScreens;
  // Created() hands out the addresses of this field and the next two, so they have to outlive
  // their users. KeepForever() is called there on the object that holds them.
  PictureSource pictureSource;
  EventLevels eventLevels;
  EventScreens eventScreens;
  Metagame::IslandEvents islandEvents;
  EventList<> onMetagameStarted{5}, onResetPlayerProgress{5};
  EventList<Gameplay::GameplayMode> onGameplayStarted{5};
  bool levelFinishedEventNeedsFiring = false, startedGameplayFromCollectionUI = false;
  bool backendIsInitialized = false, initializationIsFinished = false;
};

}  // namespace QIV
