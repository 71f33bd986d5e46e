// Dresses the screen before a level: in the theme's look for a challenge level, else in the standard look.
#pragma once
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/scene_behaviour.h"
#include "game/events/challenge/daily_challenge_theme_id.h"
#include "game/gameplay/contracts/game_mode.h"
#include "game/ui/pregame_view_theme_config.h"
#include "game/util/string_builder.h"

namespace QIV::Metagame {

class PreGameDailyChallengeUI : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<PreGameDailyChallengeUI>& d);

  /// At every opening of the screen.
  void Show(Gameplay::GameplayMode gameplayMode);
  void Reskin(DailyChallengeThemeId themeId);
  /// "Level 2 of 5", and the objective.
  void UpdateContent(Gameplay::GameplayMode gameplayMode);
  /// A text whose edge the look doesn't give keeps the one that it has.
  void ApplyTheme(const DailyChallengePregameViewThemeConfig& look);

 private:
  Engine::Ref<Engine::Image> background, closeButtonImage, embeddedPanelImage, headerBanner,
      gemsBackgroundImage, livesBackgroundImage;
  Engine::Ref<Engine::Text> headerLevelText, headerLevelObjectiveText;  // the second may be missing
  Engine::Ref<Engine::SceneObject> headerLives, decorationsRoot;
  std::vector<Engine::Ref<Engine::SceneObject>> standardDecorations;  // they make way for a theme's

  Vexo::GCFree::Strings::StringBuilder levelStringBuilder{10};
};

}  // namespace QIV::Metagame
