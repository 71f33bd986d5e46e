// The rectangle of a part of a screen, placed in the rectangle of its parent. Content says it in a few words:
//
//   Headline at=top pos=0,-60 size=680,80     its own top middle lies 60 below that of the parent
//   Bar at=bottom size=fill,160               as wide as the parent
//   List inset=0,200,0,180                    all of the parent but these margins: left, top, right, bottom
//   Icon +Image sprite=ui/gem                 without a size: as large as what it shows
//   Body size=600,auto +Text                  one side alone
//
// "at" is centre, top, topleft and so on, or fill.
#pragma once
#include "engine/scene/behaviour.h"

namespace Engine {

class Arrangement;
class Camera;
class Canvas;
class CanvasGroup;
class Crop;
class Graphic;
class PointerTarget;

/// A point of a rectangle by its name.
struct Spot {
  Vec2 at{0.5f, 0.5f};
  void Read(std::string_view name, const ReadContext& c);
  friend bool operator==(Spot, Spot) = default;
};

/// Where something grows to.
enum class Way { Right, Left, Up, Down };
Enum<Way::Right, Way::Down> Names(Way);
constexpr int AxisOf(Way way) { return way >= Way::Up; }

/// Anchors are points of the parent's rectangle, the pivot is one of its own: 0,0 the lower left, 1,1 the
/// upper right. Where the anchors lie apart, the rectangle grows with its parent. The object's position is
/// that of its pivot. All sizes and places are worked out when they are read.
class Rect : public Behaviour, public ILayout {
 public:
  static void Describe(Description<Rect>& d);
  ~Rect() override;
  /// Of an object; none when it has no rectangle.
  static Rect* Of(const SceneObject& object) { return static_cast<Rect*>(object.GetTransform().Layout()); }
  /// That of the parent.
  Rect* Above() const;

  /// From the anchors' point that belongs to the pivot.
  Vec2 AnchoredPosition() const { return place.position; }
  void SetAnchoredPosition(Vec2 value);
  /// The size without what comes from the parent.
  Vec2 SizeDifference() const { return place.difference; }
  void SetSizeDifference(Vec2 value);
  /// How far the lower left and the upper right corner are from their anchors.
  Vec2 LowerOffset() const { return place.position - place.pivot * place.difference; }
  Vec2 UpperOffset() const { return LowerOffset() + place.difference; }
  void SetOffsets(Vec2 lower, Vec2 upper);

  /// These leave position and size difference as they are.
  Vec2 LeastAnchor() const { return place.least; }
  Vec2 GreatestAnchor() const { return place.greatest; }
  void SetAnchors(Vec2 least, Vec2 greatest);
  Vec2 Pivot() const { return place.pivot; }
  void SetPivot(Vec2 value);

  Vec2 Size() { return {Length(0), Length(1)}; }
  float Width() { return Length(0); }
  float Height() { return Length(1); }
  /// Changes the difference so that the rectangle has this size now.
  void SetSize(Vec2 value);
  /// In its own coordinates, whose middle is the pivot.
  Box Area();

  /// The canvas that shows it; none outside of canvases.
  Canvas* GetCanvas();
  /// Where a point of the screen lies in its own coordinates; none when it lies behind the camera. Without a
  /// camera the world is the screen.
  std::optional<Vec2> PointAt(Vec2 pixel, const Camera* camera) const;
  bool Contains(Vec2 pixel, const Camera* camera);

  /// Width is 0, height is 1.
  float Length(int axis);

  void Settle() override;
  void Take(Vec3 localPosition) override;

 protected:
  void Attached() override;

 private:
  friend class Arrangement;
  friend class Canvas;
  friend class CanvasGroup;
  friend class Crop;
  friend class Graphic;
  friend class HitFinder;
  friend class PointerTarget;
  friend class HitTest;
  struct Place {
    Vec2 least{0.5f}, greatest{0.5f}, pivot{0.5f}, position{0}, difference{0};
    float z = 0;
    bool sized[2] = {false, false};  // else as long as what it shows
    bool fills[2] = {false, false};  // "size" asked for the parent's length
    bool pivotGiven = false;
  };
  void Changed() { ILayout::Change(); }
  void ReadAt(std::string_view text, const ReadContext& c);
  void ReadSize(std::string_view text, const ReadContext& c);
  void ReadInset(std::string_view text, const ReadContext& c);
  void ReadPivot(std::string_view text, const ReadContext& c);

  void FindCanvas();
  bool IsRoot() const;
  Arrangement* Arranging() const;  // the one of its children
  bool Stretched(int axis) const { return place.least[axis] != place.greatest[axis]; }
  /// Such a child is a background: it stays out of a parent's row, column or grid.
  bool FillsParent() const { return Stretched(0) && Stretched(1); }
  float WorkOutLength(int axis);
  Vec2 WorkOutPosition();
  void Move();

  Place place;
  Ref<Canvas> canvas;  // the outermost one around it
  // What stands on the same object.
  Ref<Canvas> ownCanvas;
  Ref<Arrangement> arrangement;
  Ref<CanvasGroup> group;
  Ref<Crop> crop;
  Ref<Graphic> graphic;
  Ref<PointerTarget> target;

  Vec2 arranged{0};  // lower left corner in the parent, when that arranges its children
  float length[2] = {0, 0};
  std::uint32_t known = 0, measured[2] = {0, 0}, settled = 0;  // the layout's changes that each includes
};

}  // namespace Engine
