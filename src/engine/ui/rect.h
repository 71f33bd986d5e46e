// The rectangle of a UI element, placed in the rectangle of its parent. In content, a few words describe it:
//
//   Headline at=top pos=0,-60 size=680,80     its top middle is 60 below that of the parent
//   Bar at=bottom size=fill,160               as wide as the parent
//   List inset=0,200,0,180                    all of the parent but these margins: left, top, right, bottom
//   Icon +Image sprite=ui/gem                 without a size: as large as what it shows
//   Body size=600,auto +Text                  only the height depends on what it shows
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

/// A point of a rectangle. In content: centre, top, topleft and so on.
struct Spot {
  Vec2 point{0.5f, 0.5f};
  void Read(std::string_view name, const ReadContext& c);
  friend bool operator==(Spot, Spot) = default;
};

/// The direction in which a slider's value increases, or in which an image is filled.
enum class Way { Right, Left, Up, Down };
Enum<Way::Right, Way::Down> Names(Way);
constexpr int AxisOf(Way way) { return way >= Way::Up; }

/// Anchors are points of the parent's rectangle, and the pivot is a point of this rectangle. 0,0 is the lower
/// left corner, and 1,1 the upper right one. If the two anchors differ, the rectangle grows with its parent.
/// The object's position is that of its pivot. Sizes and positions are calculated when they are read.
class Rect : public Behaviour, public ILayout {
 public:
  static void Describe(Description<Rect>& d);
  ~Rect() override;
  /// Returns an object's rectangle, or null.
  static Rect* Of(const SceneObject& object) { return static_cast<Rect*>(object.GetTransform().Layout()); }
  Rect* ParentRect() const;

  /// The position of the pivot, relative to the anchors. It counts from LowerAnchor() if the pivot is 0, from
  /// UpperAnchor() if the pivot is 1, and otherwise from a point between them.
  Vec2 AnchoredPosition() const { return place.position; }
  void SetAnchoredPosition(Vec2 value);
  /// The size, minus the distance between the anchors.
  Vec2 SizeDifference() const { return place.sizeDifference; }
  void SetSizeDifference(Vec2 value);
  /// How far the lower left and the upper right corner are from their anchors.
  Vec2 LowerOffset() const { return place.position - place.pivot * place.sizeDifference; }
  Vec2 UpperOffset() const { return LowerOffset() + place.sizeDifference; }
  void SetOffsets(Vec2 lower, Vec2 upper);

  /// SetAnchors and SetPivot don't change AnchoredPosition() and SizeDifference().
  Vec2 LowerAnchor() const { return place.lowerAnchor; }
  Vec2 UpperAnchor() const { return place.upperAnchor; }
  void SetAnchors(Vec2 lower, Vec2 upper);
  Vec2 Pivot() const { return place.pivot; }
  void SetPivot(Vec2 value);

  Vec2 Size() { return {Length(0), Length(1)}; }
  float Width() { return Length(0); }
  float Height() { return Length(1); }
  /// Changes SizeDifference so that the rectangle has this size now.
  void SetSize(Vec2 value);
  /// The rectangle in the object's own coordinates. The pivot is at 0,0.
  Box Area();

  /// Returns the outermost canvas that contains this rectangle, or null.
  Canvas* GetCanvas();
  /// Converts a point of the screen to this object's coordinates. Empty if the camera doesn't see the
  /// rectangle's plane at this pixel. Without a camera, world positions are pixels.
  std::optional<Vec2> PointAt(Vec2 pixel, const Camera* camera) const;
  bool Contains(Vec2 pixel, const Camera* camera);

  /// Returns the width for axis 0 and the height for axis 1.
  float Length(int axis);

  void UpdateLayout() override;
  void SetLocalPosition(Vec3 localPosition) override;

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
    Vec2 lowerAnchor{0.5f}, upperAnchor{0.5f}, pivot{0.5f}, position{0}, sizeDifference{0};
    float z = 0;
    bool hasSize[2] = {false, false};  // false: fits its text or image
    bool fills[2] = {false, false};    // "size" has the value "fill" for this axis
    bool hasOwnPivot = false;          // content gives a pivot, which "at" must not change
  };
  void Changed() { ILayout::MarkChanged(); }
  void ReadAt(std::string_view text, const ReadContext& c);
  void ReadSize(std::string_view text, const ReadContext& c);
  void ReadLength(int axis, std::string_view text, const ReadContext& c);
  void FillParent(int axis);
  void UndoFillParent(int axis);
  void ReadInset(std::string_view text, const ReadContext& c);
  void ReadPivot(std::string_view text, const ReadContext& c);

  Rect* NearestOuterRect() const;
  void UpdateCanvas();
  Ref<Canvas> FindOutermostCanvas() const;
  bool IsOutermostCanvas() const;
  Arrangement* EnabledArrangement() const;  // null if this object has none, or a disabled one
  bool IsStretched(int axis) const { return place.lowerAnchor[axis] != place.upperAnchor[axis]; }
  /// Whether this is a background, which the parent's row, column or grid leaves out.
  bool FillsParent() const { return IsStretched(0) && IsStretched(1); }
  Arrangement* ParentArrangement() const;
  float CalculateLength(int axis);
  float CalculateUnstretchedLength(int axis);
  bool GrowsWithChildren(int axis) const;
  Vec2 CalculatePosition();
  Vec2 AnchoredPivot(Vec2 parentSize) const;
  void UpdatePosition();

  Place place;
  Ref<Canvas> canvas;  // the result of GetCanvas()
  // Behaviours of the same object.
  Ref<Canvas> ownCanvas;
  Ref<Arrangement> arrangement;
  Ref<CanvasGroup> canvasGroup;
  Ref<Crop> crop;
  Ref<Graphic> graphic;
  Ref<PointerTarget> pointerTarget;

  Vec2 arrangedCorner{0};  // lower left corner in the parent, if an Arrangement places this object
  float length[2] = {0, 0};
  // ILayout::ChangeCount() when `canvas`, `length` and the object's position were last calculated.
  std::uint32_t changeCountOfCanvas = 0, changeCountOfLength[2] = {0, 0}, changeCountOfPosition = 0;
};

}  // namespace Engine
