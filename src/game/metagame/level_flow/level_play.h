// Leads the player from level to level.
#pragma once
#include "game/core/i_game_service.h"
#include "game/core/scene_behaviour.h"
#include "game/gameplay/level/i_level_host.h"

namespace QIV {

/// Play starts the first level that is not yet won. A won level leads to the next, and whoever leaves one
/// comes to the start screen.
class LevelPlay : public Vexo::SceneBehaviour, public Gameplay::ILevelHost {
 public:
  static void Describe(Engine::Description<LevelPlay>& d) {
    d.Base<Vexo::SceneBehaviour>().Fields<&LevelPlay::cameraOfScreens>();
  }
  /// For developers: begins with this level.
  static void BeginWith(int level);
  static bool HasLevelToBeginWith();

  EventList<> OnStartScreenWanted{1};  // the player has left a level

  void Initialize(IGameService& game);

  // ---- ILevelHost
  Gameplay::LevelSetup LevelToPlay(Gameplay::GameplayMode mode) override;
  void LevelBegan(const Gameplay::LevelStart& start) override;
  Gameplay::ITutorialsInLevel* Tutorials() const override { return nullptr; }
  int GrantedInGamePlus(ItemType) const override { return 0; }
  void OfferContinue(const Gameplay::ContinueOffer& offer) override;
  void LevelEnded(const Gameplay::LevelReport&) override {}
  void GrantWin(const Gameplay::LevelResult& result) override;
  Vexo::UIContainer* ShowResult(const Gameplay::LevelResult& result) override;

 private:
  void ShowSettings();
  void QuitGameplay();
  void MetagameStarted();

  Engine::Ref<Engine::SceneObject> cameraOfScreens;  // rests while the level has its own
  Engine::Ref<IGameService> game;
};

}  // namespace QIV
