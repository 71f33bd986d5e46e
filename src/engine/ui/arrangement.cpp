#include "engine/ui/arrangement.h"

namespace Engine {

ENGINE_REGISTER(Arrangement, Line, Row, Column, Grid);

void Arrangement::Describe(Description<Arrangement>& d) {
  d.Base<Behaviour>().Needs<Rect>().Changed<&Arrangement::Changed>();
}
void Line::Describe(Description<Line>& d) { d.Base<Arrangement>().Fields<&Line::spacing>(); }
void Grid::Describe(Description<Grid>& d) { d.Base<Arrangement>().Fields<&Grid::cell, &Grid::spacing>(); }

void Arrangement::Attached() {
  Own().arrangement = this;
  Changed();
}

void Arrangement::Arrange() {
  if (arranged == ILayout::ChangeCount()) return;
  arranged = ILayout::ChangeCount();
  ArrangeNow();
}

float Line::Wanted(int a) {
  float sum = -spacing, most = 0;
  ForEachChild([&](Rect& child) {
    if (a == axis)
      sum += child.Length(a) + spacing;
    else if (!StretchedAcross(child, a))
      most = std::max(most, child.Length(a));
  });
  return a == axis ? std::max(sum, 0.f) : most;
}

void Line::ArrangeNow() {
  const float room = Own().Length(axis);
  float next = (room - Wanted(axis)) / 2;  // from the left, or from the top downwards
  ForEachChild([&](Rect& child) {
    const float length = child.Length(axis);
    Put(child, Vec2(axis == 0 ? next : room - next - length));
    next += length + spacing;
  });
}

int Grid::Columns() const {
  const float step = cell.x + spacing.x;
  constexpr float closeEnough = 0.01f;  // so that a rounding error doesn't remove the last column
  return step > 0 ? std::max(1, static_cast<int>((Own().Width() + spacing.x + closeEnough) / step)) : 1;
}

int Grid::Rows() const {
  int count = 0;
  ForEachChild([&count](Rect&) { ++count; });
  const int columns = Columns();
  return (count + columns - 1) / columns;
}

float Grid::Wanted(int axis) {
  if (axis == 0) return cell.x;
  const auto rows = static_cast<float>(Rows());
  return std::max(rows * (cell.y + spacing.y) - spacing.y, 0.f);
}

void Grid::ArrangeNow() {
  const Vec2 room = Own().Size(), step = cell + spacing;
  const int columns = Columns();
  const float left = (room.x - (static_cast<float>(columns) * step.x - spacing.x)) / 2;
  int i = 0;
  ForEachChild([&](Rect& child) {
    const Vec2 place(i % columns, i / columns);
    Put(child, {left + place.x * step.x, room.y - cell.y - place.y * step.y});
    ++i;
  });
}

}  // namespace Engine
