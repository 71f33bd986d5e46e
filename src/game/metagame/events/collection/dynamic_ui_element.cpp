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
  // Each loaded file has a number of its own.
  const int templateNumber = decoration ? decoration.Tree()->Number() : noTemplate;
  if (templateNumber == shownTemplateNumber) return;  // this decoration is already shown
  RemoveContent();
  shownTemplateNumber = templateNumber;
  if (decoration) content = &decoration.Instantiate({.parent = &Object()});
}

void DynamicUIElement::RemoveContent() {
  Engine::Destroy(content.Get());
  shownTemplateNumber = noTemplate;
}

void FillingVessel::Describe(Engine::Description<FillingVessel>& d) {
  d.Base<Vexo::SceneBehaviour>().Fields<&FillingVessel::finds>();
}

void FillingVessel::Enabled() {
  screen = Object().FindInSelfOrAncestors<CollectionEventMainUI>();
  Fill(/*animated=*/false);
}

/// Shows as many items as the screen's progress bar is full: half of them when the bar is half full. The last
/// item in the list appears first.
void FillingVessel::Fill(bool animated) {
  constexpr float secondsToSpringUp = 0.35f;
  const auto& items = Items();
  const float barFill = screen ? screen->BarFill() : 1;
  const float visibleItems = barFill * static_cast<float>(items.size());
  for (std::size_t i = 0; i < items.size(); ++i) {
    Engine::SceneObject& item = *items[items.size() - 1 - i];
    const bool isVisible = static_cast<float>(i) < visibleItems;
    if (isVisible == item.ActiveSelf()) continue;
    Engine::Tween::Stop(item, /*complete=*/true);
    item.SetActive(isVisible);
    if (isVisible && animated)
      Engine::Tween::ScaleFrom(item, Engine::Vec3(0), secondsToSpringUp).Ease(Engine::Ease::Spring);
  }
}

}  // namespace QIV::Metagame
