/*
 * Adapts ConfirmUI to show a picture, and keeps a copy of the cancel callback for the back key.
 */
#include "game/metagame/dialogs/screen_shot_confirm_ui.h"

ENGINE_REGISTER(ScreenShotConfirmUI);

void ScreenShotConfirmUI::Show(const Engine::Asset<Engine::Sprite>& picture, Callback onConfirm,
                               Callback onCancel) {
  cancelCallback = onCancel;
  Show(/*headLine=*/"", picture, /*text=*/"", std::move(onConfirm), std::move(onCancel),
       /*confirmOnly=*/false);
}

void ScreenShotConfirmUI::BackButtonPressed() {
  if (!InitializedOrOpen()) return;
  // The member is emptied before the call, so the callback runs once at most; without one, the
  // back key just closes.
  if (const Callback onCancel = std::exchange(cancelCallback, {}))
    onCancel(*this);
  else
    Close();
}
