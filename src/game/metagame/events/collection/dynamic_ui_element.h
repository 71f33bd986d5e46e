// The decorations that a theme brings to the screens of its collection event.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/events/collection/collection_event_theme_config.h"

namespace QIV::Metagame {

class CollectionEventMainUI;

/// A slot that shows the theme's decoration of its id, or nothing.
class DynamicUIElement : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DynamicUIElement>& d);
  void UpdateContent();
  void RemoveContent();
  void Enabled() override { UpdateContent(); }

 private:
  static constexpr int noTemplate = -1;
  DynamicUIElementId id{};

  Engine::Ref<Engine::SceneObject> content;
  int shownTemplate = noTemplate;  // the number of its asset
};

/// A decoration that holds more finds the fuller the progress bar of its screen is.
class FillingVessel : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<FillingVessel>& d);
  void Enabled() override;
  void Update() override { Fill(/*animated=*/true); }

 private:
  void Fill(bool animated);

  Engine::Ref<Engine::SceneObject> finds;  // its last child, which lies in front, comes first
  Engine::Ref<CollectionEventMainUI> screen;
};

}  // namespace QIV::Metagame
