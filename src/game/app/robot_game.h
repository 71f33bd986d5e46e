// Plays only levels, for robots, tools and tests: no start screen, no login, no screen after a level.
#pragma once
#include "game/core/audio/audio_service.h"
#include "game/core/camera/camera_service.h"
#include "game/core/i_game_service.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/ui/ui_service.h"

namespace QIV {

/// Declines the continue offer, and saves nothing. LevelToPlay returns the last played level, so that a
/// restart repeats it.
class RobotHost : public Engine::Tracked,
                  public Gameplay::ILevelHost,
                  public Gameplay::ITriggerPreGameBoostAction {
 public:
  Gameplay::LevelSetup LevelToPlay(Gameplay::GameplayMode) override { return {lastLevel}; }
  void LevelBegan(const Gameplay::LevelStart& start) override { lastLevel = start.level; }
  Gameplay::ITutorialsInLevel* Tutorials() const override { return nullptr; }
  ITriggerPreGameBoostAction& TriggerPreGameBoost() override { return *this; }
  EventList<ItemType, int>& OnPurchasedPreGameBoost() override { return onPurchasedPreGameBoost; }
  int GrantedInGamePlus(ItemType) const override { return 0; }
  void OfferContinue(const Gameplay::ContinueOffer& offer) override;
  void LevelEnded(const Gameplay::LevelReport&) override {}
  void GrantWin(const Gameplay::LevelResult&) override {}
  Vexo::UIContainer* ShowResult(const Gameplay::LevelResult&) override { return nullptr; }

 private:
  Engine::Asset<Gameplay::LevelData> lastLevel;
  EventList<ItemType, int> onPurchasedPreGameBoost;
};

/// The root of RobotGame.tree, in place of GameService. It has no loading screen and no metagame.
class RobotGame : public Vexo::SceneBehaviour, public IGameService {
 public:
  static void Describe(Engine::Description<RobotGame>& d);

  /// Call this once. If `host` is null, uses a RobotHost.
  Gameplay::GameplayService& Initialize(Gameplay::ILevelHost* host);

  Vexo::Input::IEventInput* Input() const override;
  Vexo::Audio::IAudioService* Audio() const override { return audioService.Get(); }
  Vexo::UIService* UI() const override { return uiService.Get(); }
  Gameplay::IGameplayService* Gameplay() const override { return gameplay.Get(); }
  EventList<Gameplay::GameplayMode>& OnGameplayStarted() override { return onGameplayStarted; }
  EventList<>& OnMetagameStarted() override { return onMetagameStarted; }
  void StartGameplay(Action onDoneStarting, Action onDoneLoading, Gameplay::GameplayMode mode) override;
  void StartMetagame(bool) override { onMetagameStarted.CallListeners(); }
  void StartGame(bool) override {}
  void FinishInitialization() override {}
  const TextureConfiguration* TextureConfig() const override { return nullptr; }
  EventList<>& OnResetPlayerProgress() override { return onResetPlayerProgress; }
  int GetHopperExperimentGroup() const override { return 0; }
  bool StartedGameplayFromCollectionUI() const override { return false; }
  void SetStartedGameplayFromCollectionUI(bool) override {}
  bool LevelFinishedEventNeedsFiring() const override { return false; }
  void SetLevelFinishedEventNeedsFiring(bool) override {}

  void Created() override;

 private:
  Engine::Ref<Vexo::Audio::AudioService> audioService;
  Engine::Ref<Vexo::UIService> uiService;
  Engine::Ref<CameraService> cameraService;
  Engine::Ref<Gameplay::GameplayService> gameplay;
  RobotHost ownHost;
  EventList<Gameplay::GameplayMode> onGameplayStarted;
  EventList<> onMetagameStarted, onResetPlayerProgress;
};

struct RobotGameOptions {
  Gameplay::ILevelHost* host = nullptr;
  Engine::SceneObject* parent = nullptr;
};
/// Opens a RobotGame that is played through `input`. Play begins with the first StartLevel.
Gameplay::GameplayService& OpenGameFor(Vexo::Input::IEventInput& input, RobotGameOptions options = {});

}  // namespace QIV
