#include "game/metagame/events/collection/dynamic_ui_element.h"

#include "engine/animate/tween.h"
#include "game/events/collection/themed_graphic.h"
#include "game/metagame/events/collection/collection_event_main_ui.h"

namespace QIV::Metagame {

ENGINE_REGISTER(DynamicUIElement, FillingVessel);

void DynamicUIElement::Describe(Engine::Description<DynamicUIElement>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&DynamicUIElement::id>();
}

void DynamicUIElement::UpdateContent() {
  const auto theme = ThemedGraphic::ActiveTheme();
  const auto decoration = theme ? theme->DynamicUI().GetDynamicUIElementById(id) : nullptr;
  if (decoration && decoration.Tree()->Number() == shownTemplate) return;
  RemoveContent();
  if (!decoration) return;
  shownTemplate = decoration.Tree()->Number();
  content = &decoration.Instantiate({.parent = &Object()});
}

void DynamicUIElement::RemoveContent() {
  Engine::Destroy(content.Get());
  shownTemplate = noTemplate;
}

void FillingVessel::Describe(Engine::Description<FillingVessel>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&FillingVessel::finds>();
}

void FillingVessel::Enabled() {
  screen = Object().FindInSelfOrAncestors<CollectionEventMainUI>();
  Fill(/*animated=*/false);
}

void FillingVessel::Fill(bool animated) {
  constexpr float secondsToSpringUp = 0.35f;
  const auto& all = finds->Children();
  const float wanted = (screen ? screen->BarFill() : 1) * static_cast<float>(all.size());
  for (std::size_t i = 0; i < all.size(); ++i) {
    Engine::SceneObject& find = *all[all.size() - 1 - i];
    const bool shown = static_cast<float>(i) < wanted;
    if (shown == find.ActiveSelf()) continue;
    Engine::Tween::Stop(find, /*complete=*/true);
    find.SetActive(shown);
    if (shown && animated)
      Engine::Tween::ScaleFrom(find, Engine::Vec3(0), secondsToSpringUp).Ease(Engine::Ease::Spring);
  }
}

}  // namespace QIV::Metagame
