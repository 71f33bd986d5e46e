// What stands where the island will: the way from the start screen through the levels, and back.
#pragma once
#include "game/core/i_game_service.h"
#include "game/core/scene_behaviour.h"

namespace QIV {

/// Takes the metagame's turn. Play starts the current level, a won level leads to the next, and whoever
/// leaves one, or has won the last, comes to the start screen.
class LevelChain : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<LevelChain>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&LevelChain::cameraOfScreens>();
  }
  void Initialize(IGameService& game);

 private:
  void GameplayStarted(Gameplay::GameplayMode);
  void MetagameStarted();
  void ShowStartScreen();

  Engine::Ref<Engine::SceneObject> cameraOfScreens;  // off while the level has its own
  Engine::Ref<IGameService> game;
  bool inLevel = false;
};

}  // namespace QIV
