// The game root: puts the scene's services together, and leads from the start screen to island and level.
#pragma once
#include "game/core/audio/audio_service.h"
#include "game/core/camera/camera_service.h"
#include "game/core/i_game_service.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/metagame/level_flow/level_play.h"
#include "game/ui/ui_service.h"

namespace QIV {

namespace Metagame {
class PetGraphicsPools;
}

/// Comes into being behind the loading screen, after the services of the whole process.
class GameService : public Vexo::SceneBehaviour, public IGameService {
 public:
  static void Describe(Engine::Description<GameService>& d);
  /// The game has started for the first time.
  static EventList<>& OnFinishedInitialization();

  Vexo::Input::IEventInput* Input() const override;
  Vexo::Audio::IAudioService* Audio() const override { return audioService.Get(); }
  Vexo::UIService* UI() const override { return uiService.Get(); }
  Gameplay::IGameplayService* Gameplay() const override { return gameplay.Get(); }
  EventList<Gameplay::GameplayMode>& OnGameplayStarted() override { return onGameplayStarted; }
  EventList<>& OnMetagameStarted() override { return onMetagameStarted; }

  void StartGameplay(Action onDoneStarting, Action onDoneLoading,
                     Gameplay::GameplayMode gameplayMode) override;
  void StartMetagame(bool levelWon) override;
  void StartGame() override;
  bool LevelFinishedEventNeedsFiring() const override { return levelFinishedEventNeedsFiring; }
  void SetLevelFinishedEventNeedsFiring(bool value) override { levelFinishedEventNeedsFiring = value; }

  void Created() override;

 private:
  void RegisterServices();
  void SwitchAudioOn();
  void InitializeLocalization();
  void AddInputHandler();
  void InitializeUI() { uiService->Initialize(); }
  void InitializePets();
  void InitializeLevels();
  void ShowStartScreen();
  void OnReturnToMetagame();

  Engine::Ref<Vexo::Audio::AudioService> audioService;
  Engine::Ref<Vexo::UIService> uiService;
  Engine::Ref<CameraService> cameraService;
  Engine::Ref<Metagame::PetGraphicsPools> petGraphicsPools;
  Engine::Ref<Gameplay::GameplayService> gameplay;
  Engine::Ref<LevelPlay> levels;
  EventList<> onMetagameStarted{5};
  EventList<Gameplay::GameplayMode> onGameplayStarted{5};
  bool levelFinishedEventNeedsFiring = false;
};

}  // namespace QIV
