// The banner that shows the goal of a level at its start, and appears again when the goal is reached.
#pragma once
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/i_game_service.h"
#include "game/core/time/duration.h"
#include "game/gameplay/ui/game_mode_configuration.h"
#include "game/gameplay/ui/standard_hard_level_scene_objects.h"
#include "game/ui/ui_container.h"
#include "game/util/string_builder.h"

namespace QIV::Gameplay::UI {

/// The banner always shows the level's game mode. These values add more about the level.
struct LevelOnBanner {
  const RackData* rack = nullptr;
  int number = 0;  // if 0, the banner shows no level number
  bool hard = false;
};

/// The banner closes by itself, and then calls IGameplayService::OnObjectiveUIClosed. Until then the player
/// can't shoot.
class LevelObjectiveUI : public QIV::UI::UIContainer {
 public:
  enum class Form { LevelStart, LevelEnd };
  static void Describe(Engine::Description<LevelObjectiveUI>& d);

  using UIContainer::Show;
  void Show(GameMode mode, IGameService& game, Form form, LevelOnBanner level = {});
  /// Called when the player taps the banner to close it.
  void Leave();
  void Update() override;

 protected:
  void Closed() override;

 private:
  // ---- set up by content
  Engine::Ref<Engine::Animator> animator;
  Engine::Ref<Engine::Text> headline, description, levelNumber;
  Engine::Ref<Engine::Image> goal;
  Engine::Asset<GameModeConfiguration> gameModeConfiguration;
  StandardHardLevelSceneObjects standardHardLevelSceneObjects;
  Vexo::Duration timeTillAutoDisappearance{2.5f};

  Engine::Ref<IGameService> gameService;
  Vexo::GCFree::Strings::StringBuilder levelText{16};
};

}  // namespace QIV::Gameplay::UI
