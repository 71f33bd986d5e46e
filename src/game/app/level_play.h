// Leads the player from level to level.
#pragma once
#include "game/core/camera_service.h"
#include "game/core/i_game_service.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/gameplay/ui/gameplay_ui.h"
#include "game/ui/ui_container.h"

namespace QIV {

/// Play starts the first level that is not yet won. A won level leads to the next, a lost one to itself.
class LevelPlay : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<LevelPlay>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&LevelPlay::gameplay, &LevelPlay::cameraOfScreens>();
  }
  /// For developers: begins with this level.
  static void BeginWith(int level);
  static bool HasLevelToBeginWith();

  void Initialize(IGameService& game, CameraService& cameras);

 private:
  static int LevelToPlay();
  void GameplayStarted(Gameplay::GameplayMode mode);
  void ShowScreenOfLevel();
  void MetagameStarted();
  void LevelEnded(bool won);
  void AskHowToGoOn();
  void QuestionClosed(Vexo::UIContainer* question);

  Engine::Ref<Gameplay::GameplayService> gameplay;
  Engine::Ref<Engine::SceneObject> cameraOfScreens;  // rests while the level has its own
  Engine::Ref<Gameplay::UI::GameplayUI> screen;
  Engine::Ref<IGameService> game;
  Engine::Ref<CameraService> cameras;
  bool won = false, answered = false;
};

}  // namespace QIV
