/*
 * Measures what a row of cells leaves of the target's width, then spreads it over the gaps or the
 * cells.
 */
#include "game/ui/widgets/grid_layout_group_adjuster.h"

namespace Vexo::UI {

ENGINE_REGISTER(GridLayoutGroupAdjuster);

void GridLayoutGroupAdjuster::Describe(Engine::Description<GridLayoutGroupAdjuster>& d) {
  using G = GridLayoutGroupAdjuster;
  d.Base<SceneBehaviour>()
      .FieldsFromSameObject<&G::reference>()
      .Fields<&G::elementAmountX, &G::targetRectTransform, &G::useFullWidthBySpacing, &G::useFullWidthBySize,
              &G::keepSizeRatio>();
}

// Makes a row of the grid as wide as the target, by wider gaps or by wider cells.
void GridLayoutGroupAdjuster::Started() {
  const Engine::Vec2 cell = reference->Cell(), spacing = reference->Spacing();
  const auto count = static_cast<float>(elementAmountX), gaps = count - 1;
  // Negative if the row is too wide, which then shrinks it. A width of 500 with 4 cells of 100 and
  // gaps of 10 leaves 70.
  const float unusedWidth = targetRectTransform->Width() - count * cell.x - gaps * spacing.x;
  if (useFullWidthBySpacing) {
    // A single column has no gap to widen.
    if (gaps > 0) reference->SetSpacing({spacing.x + unusedWidth / gaps, spacing.y});
  } else if (useFullWidthBySize) {
    const float width = cell.x + unusedWidth / count;
    // With those 70 spread over 4 cells, 100 by 80 becomes 117.5 by 94.
    reference->SetCell({width, keepSizeRatio ? cell.y * width / cell.x : cell.y});
  }
}

}  // namespace Vexo::UI
