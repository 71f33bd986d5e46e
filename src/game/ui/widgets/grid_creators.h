// Lays elements out in lines, which a scroll bar moves.
#pragma once
#include "engine/ui/value_controls.h"

namespace Vexo::CanvasUI::GridCreators {

/// Arranges the elements from the top left: a vertical list in rows, a horizontal one in columns. The scroll
/// bar for this direction then moves the list. Removes earlier listeners from both scroll bars, which may be
/// null.
void RepositionGrid(Engine::Rect& contentCanvas, const std::vector<Engine::Rect*>& gridElements,
                    Engine::Scrollbar* verticalScrollBar, Engine::Scrollbar* horizontalScrollBar,
                    bool isVerticalList);

}  // namespace Vexo::CanvasUI::GridCreators
