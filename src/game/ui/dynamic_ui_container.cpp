/*
 * Opens a screen around content copied from a template, and passes the screen's closing and back
 * key events on to it. A copy stays after closing, until the next opening replaces it.
 */
#include "game/ui/dynamic_ui_container.h"

#include "game/ui/widgets/relative_ui_sorting_order.h"

namespace QIV::UI {

ENGINE_REGISTER(DynamicUIContainer);

void DynamicUIContainer::Describe(Engine::Description<DynamicUIContainer>& d) {
  d.Base<UIContainer>().Fields<&DynamicUIContainer::contentRoot>();
}

void DynamicUIContainer::Show(const Engine::Template<DynamicUIContent>& contentTemplate) {
  if (!contentTemplate) return Engine::Log::Error(LogName() + " can't open without content");
  // A pending close must end while `content` is still the old copy, or the new one would receive
  // its OnClosed.
  FinishClosingNow();
  if (content) Engine::Destroy(&content->Object());  // from the last time that the screen was open
  content = &contentTemplate.Instantiate({.parent = contentRoot.Get()});
  content->SetParentUIContainer(this);
  Show();                // opens the screen itself
  if (!content) return;  // a listener may have destroyed it
  std::vector<Vexo::UI::RelativeUISortingOrder*> sortingOrders;
  content->Object().FindAllInSubtree(sortingOrders);
  for (auto* sortingOrder : sortingOrders) sortingOrder->Setup(this);
  // Comes last, so the content finds its parent set and its sorting orders set up.
  content->Initialize();
}

void DynamicUIContainer::Show(std::string_view contentName) {
  const std::string path = "DynamicUIContent/" + std::string(contentName);
  if (const auto contentTemplate = Engine::Template<DynamicUIContent>::Load(path))
    Show(contentTemplate);
  else
    Engine::Log::Error("Missing screen content " + path);
}

void DynamicUIContainer::Close() {
  UIContainer::Close();
  if (content) content->OnClose();
}

void DynamicUIContainer::Closed() {
  UIContainer::Closed();
  if (content) content->OnClosed();
}

void DynamicUIContainer::BackButtonPressed() {
  // The content can hold back the key by returning false; without content, the base class handles
  // it.
  if (!content || content->OnBackButtonPressed()) UIContainer::BackButtonPressed();
}

}  // namespace QIV::UI
