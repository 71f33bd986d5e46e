// Lays elements out in lines, which a scroll bar moves.
#pragma once
#include "engine/ui/value_controls.h"

namespace Vexo::CanvasUI::GridCreators {

/// Arranges the elements from the top left, in rows for a vertical list and in columns for a horizontal one.
/// Connects the scroll bar of the same direction. Removes earlier listeners from both bars, which may be
/// null.
void RepositionGrid(Engine::Rect& contentCanvas, const std::vector<Engine::Rect*>& gridElements,
                    Engine::Scrollbar* verticalScrollBar, Engine::Scrollbar* horizontalScrollBar,
                    bool isVerticalList);

}  // namespace Vexo::CanvasUI::GridCreators
