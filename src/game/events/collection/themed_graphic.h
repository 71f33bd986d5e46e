// Gives the screens of a collection event the look of its theme. For each image or text, the layout names the
// values that come from the theme:
//
//   Label +Text +ThemedGraphic colour=HeadlineTextColor material=HeadlineTextMaterial term=CEInfoHeader
//
// The screen chooses the part of the theme that has these values.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/events/collection/collection_event_theme_config.h"

namespace QIV::Metagame {

class IReskinnable {
 public:
  virtual ~IReskinnable() = default;
  virtual void Reskin(CollectionEventThemeId themeId) = 0;
};

/// Gives the Image or Text on the same object the look of the event's theme. Values that the theme lacks stay
/// as in the template. An image without a sprite is hidden.
class ThemedGraphic : public Vexo::SceneBehaviour {
 public:
  using Part = EventThemePart;
  static void Describe(Engine::Description<ThemedGraphic>& d);

  /// The theme of the running event or, if none runs, of the next event. May be null.
  static Engine::Asset<CollectionEventThemeConfig> ActiveTheme();
  /// Applies the theme to `root` and all its descendants, including inactive ones.
  static void ReskinAll(Engine::SceneObject& root, const Part& part, bool hardLevel = false);
  /// Restores the template's sprites and colours, for a screen that players also see without an event.
  static void RestoreAll(Engine::SceneObject& root);
  /// A term in the theme's category; empty when the text is the same in all themes.
  const std::string& Term() const { return term; }

 private:
  struct Look {
    Engine::Asset<Engine::Sprite> sprite;
    Engine::Colour colour, edge;
  };
  void Reskin(const Part& part, bool hardLevel);
  Look CurrentLook() const;
  Engine::Asset<Engine::Sprite> ChooseSprite(const Part& part) const;
  void ApplyLook(const Look& look);

  // Names of values in an EventThemePart, such as "HeadlineTextColor".
  std::string sprite, colour, material;
  std::string hardColour, hardMaterial;  // replace `colour` and `material` in hard levels, unless empty
  std::string term;

  std::optional<Look> templateLook;  // the original look, while the theme replaces it
};

}  // namespace QIV::Metagame
