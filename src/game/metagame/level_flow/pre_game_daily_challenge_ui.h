// Gives PreGameUI the look of the daily challenge's theme, or the standard look.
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

  /// Called whenever the pre-game screen opens.
  void Show(Gameplay::GameplayMode gameplayMode);
  void Reskin(DailyChallengeThemeId themeId);
  /// Shows the level's number in the challenge, and its objective.
  void UpdateContent(Gameplay::GameplayMode gameplayMode);
  /// Text keeps its edge colour if `theme` has none for it.
  void ApplyTheme(const DailyChallengePregameViewThemeConfig& theme);

 private:
  Engine::Ref<Engine::Image> background, closeButtonImage, embeddedPanelImage, headerBanner,
      gemsBackgroundImage, livesBackgroundImage;
  Engine::Ref<Engine::Text> headerLevelText, headerLevelObjectiveText;  // the second may be missing
  Engine::Ref<Engine::SceneObject> headerLives, decorationsRoot;
  std::vector<Engine::Ref<Engine::SceneObject>> standardDecorations;  // hidden in a challenge

  Vexo::GCFree::Strings::StringBuilder levelStringBuilder{10};
};

}  // namespace QIV::Metagame
