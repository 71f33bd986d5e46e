// Closes a screen that may have popups above it by now, for instance after a late answer.
#pragma once

namespace Vexo {
class UIContainer;
}

namespace QIV {

/// Closes the popups above at once, then the screen. Does nothing if the screen is closed or closing.
void CloseWithPopupsAbove(Vexo::UIContainer* screen);
void ClosePopupsAbove(Vexo::UIContainer* screen);
/// Leaves the popups above open.
void CloseIfOpen(Vexo::UIContainer* screen);

}  // namespace QIV
