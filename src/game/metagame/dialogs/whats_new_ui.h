// The release notes of this version, shown once.
#pragma once
#include <functional>

#include "engine/ui/text.h"
#include "game/ui/dynamic_ui_container.h"

namespace QIV {

class WhatsNewUIContainer : public UI::DynamicUIContainer {
 public:
  static void Describe(Engine::Description<WhatsNewUIContainer>& d) { d.Base<DynamicUIContainer>(); }
  using DynamicUIContainer::Show;
  void Show(std::function<void()> onClosedCallback);

  // May be empty. It belongs to the current showing, and the controller's OnClosed removes it just
  // before calling it.
  std::function<void()> OnClosedCallback;
};

class WhatsNewUIController : public UI::DynamicUIContent {
 public:
  static void Describe(Engine::Description<WhatsNewUIController>& d);

  void Initialize() override;
  // Counts as a click on the close button, and is therefore tracked as "button_close" too.
  bool OnBackButtonPressed() override;
  void OnClosed() override;

  // ---- from the controls
  void CloseButtonClicked() { Close("button_close"); }
  void ContinueButtonClicked() { Close("button_ok"); }

 private:
  // The argument is the name under which the tracking service learns what closed the popup.
  void Close(std::string_view trackedButton);

  Engine::Ref<Engine::Text> headlineText, contentText, buttonText;
};

}  // namespace QIV
