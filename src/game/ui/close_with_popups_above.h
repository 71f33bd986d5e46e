// Closing a screen that may no longer be the top one, as when an answer comes late.
#pragma once

namespace Vexo {
class UIContainer;
}

namespace QIV {

/// Those above it go at once. Nothing happens when the screen has gone or is closing.
void CloseWithPopupsAbove(Vexo::UIContainer* screen);
void ClosePopupsAbove(Vexo::UIContainer* screen);
/// Leaves those above it.
void CloseIfOpen(Vexo::UIContainer* screen);

}  // namespace QIV
