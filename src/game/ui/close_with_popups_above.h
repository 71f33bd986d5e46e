// Closes a screen even if popups have opened above it.
#pragma once

namespace Vexo {
class UIContainer;
}

namespace QIV {

/// Closes the popups above the screen immediately, and then the screen. Does nothing if the screen is closed
/// or closing.
void CloseWithPopupsAbove(Vexo::UIContainer* screen);
void ClosePopupsAbove(Vexo::UIContainer* screen);
/// Closes the screen, but not the popups above it.
void CloseIfOpen(Vexo::UIContainer* screen);

}  // namespace QIV
