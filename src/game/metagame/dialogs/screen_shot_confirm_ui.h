// Shows a picture before it is shared.
#pragma once
#include "game/ui/confirm_ui.h"

class ScreenShotConfirmUI : public QIV::ConfirmUI {
 public:
  static void Describe(Engine::Description<ScreenShotConfirmUI>& d) { d.Base<ConfirmUI>(); }
  using ConfirmUI::Show;
  /// Both callbacks must close the dialog. The back key cancels.
  void Show(const Engine::Asset<Engine::Sprite>& picture, Callback confirm, Callback cancel);
  void BackButtonPressed() override;

 private:
  Callback cancelCallback;
};
