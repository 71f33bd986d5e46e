// Applies the look of a theme to the layouts that all challenges share:
//
//   Paper at=fill +Image +ThemedPart part=Panel
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/events/challenge/daily_challenges_theme_config.h"

namespace QIV::DailyChallenge {

class ThemedPart : public Vexo::SceneBehaviour {
 public:
  using ThemeConfig = DailyChallengesThemeConfig;
  enum class Part {
    // These set the sprite of the object's Image.
    Panel,
    Ribbon,
    CloseButton,
    Scenery,
    SignPost,
    // Sets the colours of the object's Text.
    Headline,
    // These add a copy of a template as a child.
    Decoration,
    Threat,
    OpenChest,
  };
  static void Describe(Engine::Description<ThemedPart>& d);
  /// Applies the theme to all ThemedParts below `root`. Don't call this twice for the same object, as it adds
  /// children.
  static void ApplyThemeToAllBelow(const Engine::SceneObject& root, const ThemeConfig& theme);

 private:
  void ApplyTheme(const ThemeConfig& theme);
  Engine::SceneObject* AddChild(const ThemeConfig::ObjectTemplate& childTemplate);

  Part part = Part::Panel;
};
Engine::Enum<ThemedPart::Part::Panel, ThemedPart::Part::OpenChest> Names(ThemedPart::Part);

}  // namespace QIV::DailyChallenge
