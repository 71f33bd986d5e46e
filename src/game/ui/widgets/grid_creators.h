// Lays elements out in lines, which a scroll bar moves.
#pragma once
#include "engine/ui/value_controls.h"

namespace Vexo::CanvasUI::GridCreators {

/// Starts at the top left and puts as many in a line as fit: rows in a vertical list, columns in a horizontal
/// one. The scroll bar of the list's direction moves the content. Both bars may be null, and lose their
/// earlier listeners.
void RepositionGrid(Engine::Rect& contentCanvas, const std::vector<Engine::Rect*>& gridElements,
                    Engine::Scrollbar* verticalScrollBar, Engine::Scrollbar* horizontalScrollBar,
                    bool isVerticalList);

}  // namespace Vexo::CanvasUI::GridCreators
