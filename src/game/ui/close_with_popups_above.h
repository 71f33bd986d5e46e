// Closes a screen even if popups have opened above it, for instance while it waited for an answer.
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
