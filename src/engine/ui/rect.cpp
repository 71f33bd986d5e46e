#include "engine/ui/rect.h"

#include <glm/gtc/matrix_inverse.hpp>

#include "engine/render/camera.h"
#include "engine/ui/arrangement.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"

namespace Engine {

ENGINE_REGISTER(Rect);

namespace {

constexpr std::pair<std::string_view, Vec2> namedSpots[] = {
    {"centre", {0.5f, 0.5f}}, {"top", {0.5f, 1}},     {"bottom", {0.5f, 0}},
    {"left", {0, 0.5f}},      {"right", {1, 0.5f}},   {"topleft", {0, 1}},
    {"topright", {1, 1}},     {"bottomleft", {0, 0}}, {"bottomright", {1, 0}}};

/// Returns null for an unknown name.
const Vec2* FindSpot(std::string_view name) {
  const auto found = std::find_if(std::begin(namedSpots), std::end(namedSpots),
                                  [&](auto& spot) { return spot.first == name; });
  return found == std::end(namedSpots) ? nullptr : &found->second;
}

}  // namespace

void Spot::Read(std::string_view name, const ReadContext& c) {
  const Vec2* found = FindSpot(name);
  if (!found) c.Fail("expected a position such as centre, top or topleft, got \"" + std::string(name) + '"');
  point = *found;
}

void Rect::Describe(Description<Rect>& d) {
  d.Base<Behaviour>()
      .Fields<&Rect::place>()
      // Numbers that animation clips can set. Content, too, sets "pos" and "z" in this way.
      .Part<[](Rect& r) -> Vec2& { return r.place.position; }>("pos")
      .Part<[](Rect& r) -> Vec2& { return r.place.sizeDifference; }>("size")
      .Part<[](Rect& r) -> Vec2& { return r.place.pivot; }>("pivot")
      .Part<[](Rect& r) -> float& { return r.place.z; }>("z")
      // For these keys, content calls functions instead: they accept words, as in size=fill,80, or set
      // several fields.
      .ContentReader<&Rect::ReadAt>("at")
      .ContentReader<&Rect::ReadSize>("size")
      .ContentReader<&Rect::ReadInset>("inset")
      .ContentReader<&Rect::ReadPivot>("pivot")
      .Changed<&Rect::Changed>();
}

Rect::~Rect() { GetTransform().SetLayout(nullptr); }

/// Takes over the position that the object had without a layout. From now on, this rectangle sets it.
void Rect::Attached() {
  const Vec3 position = GetTransform().LocalPosition();
  place.position = position;
  place.z = position.z;
  graphic = Get<Graphic>();  // a Graphic that is added later sets this field itself
  GetTransform().SetLayout(this);
  const bool hasNoLayerYet = Object().Layer() == 0;
  if (hasNoLayerYet) Object().SetLayer(std::max(Layers::Number("UI"), 0));  // 0 if there is no such layer
  ILayout::MarkChanged();
}

Rect* Rect::ParentRect() const {
  const SceneObject* parent = Object().Parent();
  return parent ? Of(*parent) : nullptr;
}

// Reading content -----------------------------------------------------------------------------------------

/// Reads "at", which sets the anchors and the pivot. But the keys "pivot" and "size=fill" have priority, even
/// if they come before "at".
void Rect::ReadAt(std::string_view text, const ReadContext& c) {
  const bool fillsBoth = text == "fill";
  const Vec2* spot = FindSpot(fillsBoth ? "centre" : text);
  if (!spot)
    c.Fail("expected fill, or a position such as centre, top or topleft, got \"" + std::string(text) + '"');
  if (!place.hasOwnPivot) place.pivot = *spot;  // else the key "pivot" has set it
  for (int axis = 0; axis < 2; ++axis) {
    const bool hasFillAsSize = place.fills[axis];  // for example, for the width after "size=fill,80"
    const bool fills = fillsBoth || hasFillAsSize;
    place.lowerAnchor[axis] = fills ? 0 : (*spot)[axis];
    place.upperAnchor[axis] = fills ? 1 : (*spot)[axis];
  }
}

/// Reads "size", as in size=fill,80.
void Rect::ReadSize(std::string_view text, const ReadContext& c) {
  std::string width, height;
  ReadParts(text, c, width, height);
  ReadLength(/*axis=*/0, width, c);
  ReadLength(/*axis=*/1, height, c);
}

/// Reads the width (axis 0) or the height (axis 1): a number, "fill" or "auto".
void Rect::ReadLength(int axis, std::string_view text, const ReadContext& c) {
  const bool fills = text == "fill", fitsContent = text == "auto";
  if (fills)
    FillParent(axis);
  else
    UndoFillParent(axis);
  place.hasSize[axis] = !fitsContent;
  place.sizeDifference[axis] = 0;
  // This is simply the length while both anchors are the same point, as after "at=top". If the anchors
  // differ, CalculateLength adds the distance between them.
  if (!fills && !fitsContent) ReadValue(place.sizeDifference[axis], text, c);
}

/// Lets the rectangle reach from one edge of its parent to the other.
void Rect::FillParent(int axis) {
  place.fills[axis] = true;
  place.lowerAnchor[axis] = 0;
  place.upperAnchor[axis] = 1;
}

/// Called when content sets a length other than "fill". If the object's template has set "fill", both anchors
/// become the same point again.
void Rect::UndoFillParent(int axis) {
  if (!place.fills[axis]) return;
  place.fills[axis] = false;
  // The point that "at" has named. It is still in the pivot, unless content gives another pivot.
  place.lowerAnchor[axis] = place.upperAnchor[axis] = place.pivot[axis];
}

/// Reads "inset": the margins between this rectangle and its parent.
void Rect::ReadInset(std::string_view text, const ReadContext& c) {
  float left = 0, top = 0, right = 0, bottom = 0;
  ReadParts(text, c, left, top, right, bottom);
  place.lowerAnchor = {0, 0};
  place.upperAnchor = {1, 1};
  SetOffsets({left, bottom}, {-right, -top});
}

void Rect::ReadPivot(std::string_view text, const ReadContext& c) {
  ReadValue(place.pivot, text, c);
  place.hasOwnPivot = true;
}

// Setters -------------------------------------------------------------------------------------------------

void Rect::SetAnchoredPosition(Vec2 value) {
  place.position = value;
  // No other rectangle's layout depends on the position, so this needs no ILayout::MarkChanged. If the
  // position is outdated anyway, UpdateLayout will update it.
  if (changeCountOfPosition == ILayout::ChangeCount()) UpdatePosition();
}

void Rect::SetSizeDifference(Vec2 value) {
  if (place.hasSize[0] && place.hasSize[1] && place.sizeDifference == value) return;
  place.sizeDifference = value;
  place.hasSize[0] = place.hasSize[1] = true;
  ILayout::MarkChanged();
}

void Rect::SetOffsets(Vec2 lower, Vec2 upper) {
  place.sizeDifference = upper - lower;
  place.position = lower + place.pivot * place.sizeDifference;
  place.hasSize[0] = place.hasSize[1] = true;
  ILayout::MarkChanged();
}

void Rect::SetAnchors(Vec2 lower, Vec2 upper) {
  place.lowerAnchor = lower;
  place.upperAnchor = upper;
  ILayout::MarkChanged();
}

void Rect::SetPivot(Vec2 value) {
  place.pivot = value;
  ILayout::MarkChanged();
}

void Rect::SetSize(Vec2 value) {
  Rect* parent = ParentRect();
  SetSizeDifference(parent ? value - (place.upperAnchor - place.lowerAnchor) * parent->Size() : value);
}

/// Called when other code moves the object. Changes the anchored position by the same distance.
void Rect::SetLocalPosition(Vec3 localPosition) {
  const Vec3 oldPosition = GetTransform().LocalPosition();  // up to date, as reading it calls UpdateLayout
  place.z = localPosition.z;
  place.position += Vec2(localPosition - oldPosition);
  UpdatePosition();
}

// Layout --------------------------------------------------------------------------------------------------

bool Rect::IsOutermostCanvas() const { return canvas && canvas.Get() == ownCanvas.Get(); }

/// Returns the rectangle of the nearest parent that has one, or null.
Rect* Rect::NearestOuterRect() const {
  for (const SceneObject* o = Object().Parent(); o; o = o->Parent())
    if (Rect* rect = Of(*o)) return rect;
  return nullptr;
}

/// Updates `canvas`, and moves that canvas to its place in front of its camera.
void Rect::UpdateCanvas() {
  const bool hasLayoutChanged = changeCountOfCanvas != ILayout::ChangeCount();
  if (hasLayoutChanged) {
    changeCountOfCanvas = ILayout::ChangeCount();
    canvas = FindOutermostCanvas();
  }
  if (Canvas* outermost = canvas.Get()) outermost->FollowCamera();
}

/// Returns the canvas that contains the outer rectangle. Only without that, the object's own canvas counts.
Ref<Canvas> Rect::FindOutermostCanvas() const {
  Rect* outer = NearestOuterRect();
  if (outer) outer->UpdateCanvas();
  return outer && outer->canvas ? outer->canvas : ownCanvas;
}

Canvas* Rect::GetCanvas() {
  UpdateCanvas();
  return canvas.Get();
}

Arrangement* Rect::EnabledArrangement() const {
  Arrangement* own = arrangement.Get();
  return own && own->IsEnabled() ? own : nullptr;
}

float Rect::Length(int axis) {
  UpdateCanvas();
  const auto changeCount = ILayout::ChangeCount();
  if (changeCountOfLength[axis] != changeCount) {  // a layout has changed since `length` was calculated
    changeCountOfLength[axis] = changeCount;       // set first, so that circular calls get the old length
    length[axis] = std::max(CalculateLength(axis), 0.f);
  }
  return length[axis];
}

/// Returns the row, column or grid in which the parent places this object, or null. A child that fills its
/// parent is a background, which the parent's row, column or grid leaves out.
Arrangement* Rect::ParentArrangement() const {
  const Rect* parent = ParentRect();
  return parent && !FillsParent() ? parent->EnabledArrangement() : nullptr;
}

/// `axis` is 0 for the width, and 1 for the height.
float Rect::CalculateLength(int axis) {
  if (IsOutermostCanvas()) return canvas->Size()[axis];
  Arrangement* parentArrangement = ParentArrangement();
  if (parentArrangement)
    if (const auto cellLength = parentArrangement->UniformChildLength(axis)) return *cellLength;  // of a grid
  // Anchors have no effect along an axis on which the parent places its children one after the other.
  const bool useAnchors = !parentArrangement || !parentArrangement->ArrangesAlong(axis);
  Rect* parent = ParentRect();
  if (parent && useAnchors && IsStretched(axis))  // adds the distance between the anchors
    return place.sizeDifference[axis] +
           (place.upperAnchor[axis] - place.lowerAnchor[axis]) * parent->Length(axis);
  return CalculateUnstretchedLength(axis);
}

/// Returns the length of an object that doesn't grow with its parent.
float Rect::CalculateUnstretchedLength(int axis) {
  const float explicitLength = place.sizeDifference[axis];  // 0 if neither content nor code has set a length
  if (GrowsWithChildren(axis)) return std::max(explicitLength, EnabledArrangement()->PreferredLength(axis));
  const bool fitsGraphic = graphic && !place.hasSize[axis];  // as large as its text or picture
  return fitsGraphic ? graphic->PreferredLength(axis) : explicitLength;
}

/// Whether this is a row, column or grid that is at least as long as its children need.
bool Rect::GrowsWithChildren(int axis) const {
  const Arrangement* own = EnabledArrangement();
  if (!own) return false;
  if (own->ArrangesAlong(axis)) return true;  // such as the width of a row
  return place.sizeDifference[axis] <= 0;     // such as the height of a row, if nothing has set it
}

/// Returns the position of this object's pivot, relative to that of the parent.
Vec2 Rect::CalculatePosition() {
  Rect* parent = ParentRect();
  if (!parent) return place.position;
  const Vec2 parentSize = parent->Size(), size = Size();
  Vec2 fromParentCorner = AnchoredPivot(parentSize);
  // A row, column or grid places its children itself, instead of the anchors.
  if (Arrangement* parentArrangement = ParentArrangement()) {
    parentArrangement->ArrangeIfNeeded();  // sets `arrangedCorner`
    for (int axis = 0; axis < 2; ++axis)
      if (parentArrangement->ArrangesAlong(axis))
        fromParentCorner[axis] = arrangedCorner[axis] + place.pivot[axis] * size[axis];
  }
  return fromParentCorner - parent->place.pivot * parentSize;
}

/// Returns where the anchors place the pivot, measured from the parent's lower left corner.
Vec2 Rect::AnchoredPivot(Vec2 parentSize) const {
  // `place.position` is measured from a point between the anchors: from the lower one if the pivot is 0, from
  // the upper one if it is 1.
  const Vec2 anchor = place.lowerAnchor + (place.upperAnchor - place.lowerAnchor) * place.pivot;
  return anchor * parentSize + place.position;
}

void Rect::UpdatePosition() {
  if (!IsOutermostCanvas()) GetTransform().PlaceByLayout(Vec3(CalculatePosition(), place.z));
}

/// Called before the object's position is read. Updates it if any layout has changed since the last time.
void Rect::UpdateLayout() {
  UpdateCanvas();
  const auto changeCount = ILayout::ChangeCount();
  if (changeCountOfPosition == changeCount) return;
  changeCountOfPosition = changeCount;
  // This object's position in the world depends on the outer rectangle.
  if (Rect* outer = NearestOuterRect()) outer->UpdateLayout();
  UpdatePosition();
}

Box Rect::Area() {
  const Vec2 size = Size(), lowerLeft = -place.pivot * size;
  return {lowerLeft.x, lowerLeft.y, size.x, size.y};
}

std::optional<Vec2> Rect::PointAt(Vec2 pixel, const Camera* camera) const {
  const Ray ray = camera ? camera->RayThrough(pixel) : Ray{Vec3(pixel, 0), {0, 0, 1}};
  const Mat4 toLocal = glm::affineInverse(GetTransform().ToWorld());
  const Vec3 from = Vec3(toLocal * Vec4(ray.from, 1)), direction = Vec3(toLocal * Vec4(ray.direction, 0));
  if (direction.z == 0) return {};  // parallel to the rectangle
  const float distance = -from.z / direction.z;
  if (camera && distance < 0) return {};  // behind the camera
  return Vec2(from + direction * distance);
}

bool Rect::Contains(Vec2 pixel, const Camera* camera) {
  constexpr float tolerance = 0.1f;  // in units; points this far outside still count as inside
  const auto point = PointAt(pixel, camera);
  if (!point) return false;
  const Vec2 outside = glm::abs(*point - Area().Centre()) - Size() / 2.f;
  return outside.x <= tolerance && outside.y <= tolerance;
}

}  // namespace Engine
