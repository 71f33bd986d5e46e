// The decorations that a theme brings to the screens of its collection event.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/events/collection/collection_event_theme_config.h"

namespace QIV::Metagame {

class CollectionEventMainUI;

/// Shows the decoration with this `id` from the event's theme, if there is one.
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
  int shownTemplateNumber = noTemplate;  // Resource::Number() of the shown decoration
};

/// A decoration that fills with found items, in step with the progress bar of its screen.
class FillingVessel : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<FillingVessel>& d);
  void Enabled() override;
  void Update() override { Fill(/*animated=*/true); }

 private:
  void Fill(bool animated);
  const auto& Items() const { return finds->Children(); }

  Engine::Ref<Engine::SceneObject> finds;  // the parent of the found items
  Engine::Ref<CollectionEventMainUI> screen;
};

}  // namespace QIV::Metagame
