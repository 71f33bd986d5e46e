#include "engine/ui/arrangement.h"

namespace Engine {

ENGINE_REGISTER(Arrangement, Line, Row, Column, Grid);

void Arrangement::Describe(Description<Arrangement>& d) {
  d.Base<Behaviour>().Needs<Rect>().Changed<&Arrangement::Changed>();
}
void Line::Describe(Description<Line>& d) { d.Base<Arrangement>().Fields<&Line::spacing>(); }
void Grid::Describe(Description<Grid>& d) { d.Base<Arrangement>().Fields<&Grid::cell, &Grid::spacing>(); }

void Arrangement::Attached() {
  OwnRect().arrangement = this;
  Changed();
}

void Arrangement::ArrangeIfNeeded() {
  if (arrangedAtChange == ILayout::ChangeCount()) return;
  arrangedAtChange = ILayout::ChangeCount();
  ArrangeChildren();
}

/// Along the main axis, returns the sum of the children's lengths and the gaps between them. Across it,
/// returns the longest length. This skips children that stretch with this object, as they follow its length.
float Line::PreferredLength(int axis) {
  float sum = -spacing, longest = 0;  // there is one gap less than there are children
  ForEachChild([&](Rect& child) {
    if (axis == mainAxis)
      sum += child.Length(axis) + spacing;
    else if (!StretchesWithParent(child, axis))
      longest = std::max(longest, child.Length(axis));
  });
  return axis == mainAxis ? std::max(sum, 0.f) : longest;
}

/// Places the children of a row side by side, and those of a column one below the other. Centres them all
/// together.
void Line::ArrangeChildren() {
  const float ownLength = OwnRect().Length(mainAxis);
  float offset = (ownLength - PreferredLength(mainAxis)) / 2;  // from the left, or from the top downwards
  ForEachChild([&](Rect& child) {
    const float length = child.Length(mainAxis);
    // Sets both coordinates, but only the one along the main axis is used.
    PlaceChild(child, Vec2(mainAxis == 0 ? offset : ownLength - offset - length));
    offset += length + spacing;
  });
}

int Grid::Columns() const {
  const float step = cell.x + spacing.x;
  constexpr float closeEnough = 0.01f;  // so that a rounding error doesn't remove the last column
  return step > 0 ? std::max(1, static_cast<int>((OwnRect().Width() + spacing.x + closeEnough) / step)) : 1;
}

int Grid::Rows() const {
  int childCount = 0;
  ForEachChild([&childCount](Rect&) { ++childCount; });
  const int columns = Columns();
  return (childCount + columns - 1) / columns;
}

/// A grid needs the width of one column at least, and the height of all rows.
float Grid::PreferredLength(int axis) {
  if (axis == 0) return cell.x;
  const auto rows = static_cast<float>(Rows());
  return std::max(rows * (cell.y + spacing.y) - spacing.y, 0.f);
}

/// Fills the rows from left to right. The first row is at the top, where y is greatest.
void Grid::ArrangeChildren() {
  const Vec2 ownSize = OwnRect().Size(), step = cell + spacing;
  const int columns = Columns();
  const float left = (ownSize.x - (static_cast<float>(columns) * step.x - spacing.x)) / 2;
  int i = 0;
  ForEachChild([&](Rect& child) {
    const auto column = static_cast<float>(i % columns), row = static_cast<float>(i / columns);
    PlaceChild(child, {left + column * step.x, ownSize.y - cell.y - row * step.y});
    ++i;
  });
}

}  // namespace Engine
