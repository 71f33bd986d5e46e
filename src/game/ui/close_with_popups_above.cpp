/*
 * Clears popups off a screen from the top down with InstantClose, then gives the screen itself an
 * ordinary Close.
 */
#include "game/ui/close_with_popups_above.h"

#include "game/core/service_locator.h"
#include "game/ui/ui_service.h"

namespace QIV {

void ClosePopupsAbove(Vexo::UIContainer* screen) {
  Vexo::UIService* ui = ServiceLocator::GetUIService();  // null if ./play --show shows a screen alone
  if (!ui || !screen || !screen->InitializedOrOpen()) return;
  // The count bounds the loop: with 3 popups at most 2 are closed, even if the screen is never on
  // top.
  for (int popupsLeft = ui->PopupCount(); popupsLeft > 1 && ui->GetTopUIContainer() != screen; --popupsLeft)
    ui->GetTopUIContainer()->InstantClose();
}

void CloseWithPopupsAbove(Vexo::UIContainer* screen) {
  ClosePopupsAbove(screen);
  CloseIfOpen(screen);
}

void CloseIfOpen(Vexo::UIContainer* screen) {
  if (screen && screen->InitializedOrOpen()) screen->Close();
}

}  // namespace QIV
