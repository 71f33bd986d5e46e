// The screen after a won level: score, coins and the button to go on.
#pragma once
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/gameplay/level/level_data.h"
#include "game/gameplay/ui/game_mode_configuration.h"
#include "game/gameplay/ui/standard_hard_level_scene_objects.h"
#include "game/metagame/level_flow/collection_event_panels.h"
#include "game/ui/ui_container.h"
#include "game/util/string_builder.h"

namespace QIV::Gameplay::UI {

/// Call PrepareContent first, then ShowDelayed.
class PostGameUI : public QIV::UI::UIContainer {
 public:
  static void Describe(Engine::Description<PostGameUI>& d);

  /// `coins` is what the player has earned in the level, including the bonus for the score.
  void PrepareContent(IGameService& game, const LevelData& level, int score, int coins);
  void OnContinueButtonClicked();
  void BackButtonPressed() override { OnContinueButtonClicked(); }
  /// Called by the fireworks with the number of rockets that burst in this frame.
  void FireworksBurst(int rockets);
  void Update() override;

 protected:
  void Opened() override;
  void Closed() override;

 private:
  void DrawHeading();
  void DrawScore(int points);
  void StartMetagame();

  // ---- set up by content
  Engine::Ref<Engine::Text> headingWin, scoreText, coinText, goalProgress;
  Engine::Ref<Engine::SceneObject> coinContainer, standardWinContainer;
  Engine::Ref<PostGameCollectionEventUI> collectionEventUI;
  StandardHardLevelSceneObjects standardHardLevelSceneObjects;
  Engine::Ref<Engine::Image> goal, background;
  Engine::Asset<GameModeConfiguration> gameModeConfiguration;
  float secondsToCount = 0.9f;

  Engine::Ref<IGameService> gameService;
  int score = 0, shownScore = -1;
  float secondsCounted = 0;  // since the score began to count up
  Vexo::GCFree::Strings::StringBuilder heading{48}, digits{16}, scoreBuilder{24};
};

}  // namespace QIV::Gameplay::UI
