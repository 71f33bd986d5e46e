// Lays elements out in lines and lets a scroll bar turn their pages.
#pragma once
#include "engine/ui/value_controls.h"

namespace Vexo::CanvasUI::GridCreators {

/// From the top left on, as many in a line as fit: rows in a vertical list, columns in a horizontal one. The
/// bar of the list's direction then moves the content; bars may be none, and forget their earlier listeners.
void RepositionGrid(Engine::Rect& contentCanvas, const std::vector<Engine::Rect*>& gridElements,
                    Engine::Scrollbar* verticalScrollBar, Engine::Scrollbar* horizontalScrollBar,
                    bool isVerticalList);

}  // namespace Vexo::CanvasUI::GridCreators
