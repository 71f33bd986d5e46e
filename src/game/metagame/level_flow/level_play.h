// Leads the player from level to level.
#pragma once
#include "game/core/i_game_service.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/level/i_level_progress.h"

namespace QIV {

/// Play starts the first level that is not yet won. A won level leads to the next, and whoever leaves one
/// comes to the start screen.
class LevelPlay : public Vexo::SceneBehaviour, public Gameplay::ILevelProgress {
 public:
  static void Describe(Engine::Description<LevelPlay>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&LevelPlay::cameraOfScreens>();
  }
  /// For developers: begins with this level.
  static void BeginWith(int level);
  static bool HasLevelToBeginWith();

  void Initialize(IGameService& game);

  Engine::Asset<Gameplay::LevelData> GetCurrentLevelData(Gameplay::GameplayMode mode) override;
  void ToNextLevel() override;

 private:
  void LevelStarted();
  void MetagameStarted();

  Engine::Ref<Engine::SceneObject> cameraOfScreens;  // rests while the level has its own
  Engine::Ref<IGameService> game;
};

}  // namespace QIV
