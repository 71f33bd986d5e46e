// How the screens of a collection event take on its theme. Content says which values an image or a text
// wears:
//
//   Label +Text +ThemedGraphic colour=HeadlineTextColor material=HeadlineTextMaterial term=CEInfoHeader
//
// and the screen says from which part of the theme they come.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/events/collection/collection_event_theme_config.h"

namespace QIV::Metagame {

class IReskinnable {
 public:
  virtual ~IReskinnable() = default;
  virtual void Reskin(CollectionEventThemeId themeId) = 0;
};

/// Stands beside an Image or a Text. A value that the theme lacks leaves the template's look, and an image
/// that then has no sprite, or for which the theme wants none, is hidden.
class ThemedGraphic : public Vexo::SceneBehaviour {
 public:
  using Part = EventThemePart;
  static void Describe(Engine::Description<ThemedGraphic>& d);

  /// The theme of the running event, or of the next; none without one.
  static Engine::Asset<CollectionEventThemeConfig> ActiveTheme();
  /// All at and below `root`, also the inactive ones.
  static void ReskinAll(Engine::SceneObject& root, const Part& part, bool hardLevel = false);
  /// Back to the template's sprites and colours, for a screen that also shows without an event.
  static void RestoreAll(Engine::SceneObject& root);
  /// In the theme's category; empty when its words don't change.
  const std::string& Term() const { return term; }

 private:
  struct Look {
    Engine::Asset<Engine::Sprite> sprite;
    Engine::Colour colour, edge;
  };
  void Reskin(const Part& part, bool hardLevel);
  Look CurrentLook() const;
  void Wear(const Look& look);

  // Names in the part.
  std::string sprite, colour, material;
  std::string hardColour, hardMaterial;  // for a hard level, where they differ
  std::string term;

  std::optional<Look> templateLook;  // from the first reskin on
};

}  // namespace QIV::Metagame
