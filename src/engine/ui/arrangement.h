// Rows, columns and grids, which place the children of an object.
#pragma once
#include "engine/ui/rect.h"

namespace Engine {

/// Places all active children that have a rectangle, in order, except those that fill the parent. A row gets
/// wide enough for its children, and a column or grid high enough. If the height of a row is 0, it also gets
/// as high as its highest child. The same goes for the width of a column.
class Arrangement : public Behaviour {
 public:
  static void Describe(Description<Arrangement>& d);
  ~Arrangement() override { ILayout::MarkChanged(); }
  void Enabled() override { ILayout::MarkChanged(); }
  void Disabled() override { ILayout::MarkChanged(); }

 protected:
  friend class Rect;
  void Attached() override;
  void Changed() { ILayout::MarkChanged(); }

  /// Calls ArrangeChildren if any layout has changed since the last time.
  void ArrangeIfNeeded();
  virtual void ArrangeChildren() = 0;
  /// The length of each child, if all have the same. Empty if each has its own.
  virtual std::optional<float> UniformChildLength(int) const { return {}; }
  /// Whether children are placed along this axis, one after the other. Their anchors then have no effect
  /// along the axis.
  virtual bool ArrangesAlong(int axis) const = 0;
  /// The length that the children need.
  virtual float PreferredLength(int axis) = 0;

  Rect& OwnRect() const { return *Rect::Of(Object()); }
  template <class F>
  void ForEachChild(F&& call) const {
    for (auto& object : Object().Children())
      if (Rect* child = object->Alive() && object->ActiveSelf() ? Rect::Of(*object) : nullptr)
        if (!child->FillsParent()) call(*child);
  }
  static bool StretchesWithParent(const Rect& child, int axis) { return child.IsStretched(axis); }
  /// Sets the child's lower left corner, relative to that of the parent.
  static void PlaceChild(Rect& child, Vec2 corner) { child.arrangedCorner = corner; }

 private:
  std::uint32_t arrangedAtChange = 0;  // ILayout::ChangeCount() at the last ArrangeChildren
};

/// The base of Row and Column. A row centres its children horizontally, and doesn't change their vertical
/// positions. A column centres them vertically.
class Line : public Arrangement {
 public:
  static void Describe(Description<Line>& d);
  float Spacing() const { return spacing; }
  void SetSpacing(float value) { spacing = value, Changed(); }

 protected:
  explicit Line(int mainAxis) : mainAxis(mainAxis) {}
  void ArrangeChildren() override;
  bool ArrangesAlong(int axis) const override { return axis == mainAxis; }
  float PreferredLength(int axis) override;

 private:
  int mainAxis;  // 0: children are side by side; 1: one below the other
  float spacing = 0;
};

/// Places children from left to right.
class Row : public Line {
 public:
  static void Describe(Description<Row>& d) { d.Base<Line>(); }
  Row() : Line(/*mainAxis=*/0) {}
};

/// Places children from top to bottom.
class Column : public Line {
 public:
  static void Describe(Description<Column>& d) { d.Base<Line>(); }
  Column() : Line(/*mainAxis=*/1) {}
};

/// Fills rows from top to bottom, with as many columns as fit. The columns are centred.
class Grid : public Arrangement {
 public:
  static void Describe(Description<Grid>& d);
  Vec2 Cell() const { return cell; }
  void SetCell(Vec2 size) { cell = size, Changed(); }
  Vec2 Spacing() const { return spacing; }
  void SetSpacing(Vec2 value) { spacing = value, Changed(); }

 protected:
  void ArrangeChildren() override;
  std::optional<float> UniformChildLength(int axis) const override { return cell[axis]; }
  bool ArrangesAlong(int) const override { return true; }
  float PreferredLength(int axis) override;

 private:
  int Columns() const;
  int Rows() const;
  Vec2 cell{100}, spacing{0};
};

}  // namespace Engine
