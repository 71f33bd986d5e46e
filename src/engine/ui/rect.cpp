#include "engine/ui/rect.h"

#include <glm/gtc/matrix_inverse.hpp>

#include "engine/render/camera.h"
#include "engine/ui/arrangement.h"
#include "engine/ui/canvas.h"
#include "engine/ui/graphic.h"

namespace Engine {

ENGINE_REGISTER(Rect);

namespace {

constexpr std::pair<std::string_view, Vec2> spots[] = {
    {"centre", {0.5f, 0.5f}}, {"top", {0.5f, 1}},     {"bottom", {0.5f, 0}},
    {"left", {0, 0.5f}},      {"right", {1, 0.5f}},   {"topleft", {0, 1}},
    {"topright", {1, 1}},     {"bottomleft", {0, 0}}, {"bottomright", {1, 0}}};

const Vec2* Find(std::string_view name) {
  const auto spot =
      std::find_if(std::begin(spots), std::end(spots), [&](auto& s) { return s.first == name; });
  return spot == std::end(spots) ? nullptr : &spot->second;
}

}  // namespace

void Spot::Read(std::string_view name, const ReadContext& c) {
  const Vec2* point = Find(name);
  if (!point) c.Fail("expected a position such as centre, top or topleft, got \"" + std::string(name) + '"');
  at = *point;
}

void Rect::Describe(Description<Rect>& d) {
  d.Base<Behaviour>()
      .Fields<&Rect::place>()
      .Part<[](Rect& r) -> Vec2& { return r.place.position; }>("pos")
      .Part<[](Rect& r) -> Vec2& { return r.place.difference; }>("size")
      .Part<[](Rect& r) -> Vec2& { return r.place.pivot; }>("pivot")
      .Part<[](Rect& r) -> float& { return r.place.z; }>("z")
      .CustomKey<&Rect::ReadAt>("at")
      .CustomKey<&Rect::ReadSize>("size")
      .CustomKey<&Rect::ReadInset>("inset")
      .CustomKey<&Rect::ReadPivot>("pivot")
      .Changed<&Rect::Changed>();
}

Rect::~Rect() { GetTransform().SetLayout(nullptr); }

void Rect::Attached() {
  const Vec3 at = GetTransform().LocalPosition();
  place.position = at;
  place.z = at.z;
  graphic = Get<Graphic>();  // a Graphic that is added later sets this field itself
  GetTransform().SetLayout(this);
  if (Object().Layer() == 0) Object().SetLayer(std::max(Layers::Number("UI"), 0));
  ILayout::MarkChanged();
}

Rect* Rect::ParentRect() const {
  const SceneObject* parent = Object().Parent();
  return parent ? Of(*parent) : nullptr;
}

// Reading content -----------------------------------------------------------------------------------------

void Rect::ReadAt(std::string_view text, const ReadContext& c) {
  const bool fill = text == "fill";
  const Vec2* spot = Find(fill ? "centre" : text);
  if (!spot)
    c.Fail("expected fill, or a position such as centre, top or topleft, got \"" + std::string(text) + '"');
  if (!place.pivotGiven) place.pivot = *spot;
  for (int axis = 0; axis < 2; ++axis) {
    const bool stretched = fill || place.fills[axis];
    place.least[axis] = stretched ? 0 : (*spot)[axis];
    place.greatest[axis] = stretched ? 1 : (*spot)[axis];
  }
}

void Rect::ReadSize(std::string_view text, const ReadContext& c) {
  std::string lengths[2];
  ReadParts(text, c, lengths[0], lengths[1]);
  for (int axis = 0; axis < 2; ++axis) {
    const bool fills = lengths[axis] == "fill";
    place.sized[axis] = lengths[axis] != "auto";
    place.difference[axis] = 0;
    if (fills)
      place.least[axis] = 0, place.greatest[axis] = 1;
    else if (place.fills[axis])
      place.least[axis] = place.greatest[axis] = place.pivot[axis];
    if (!fills && place.sized[axis]) ReadValue(place.difference[axis], lengths[axis], c);
    place.fills[axis] = fills;
  }
}

void Rect::ReadInset(std::string_view text, const ReadContext& c) {
  float left = 0, top = 0, right = 0, bottom = 0;
  ReadParts(text, c, left, top, right, bottom);
  place.least = {0, 0};
  place.greatest = {1, 1};
  SetOffsets({left, bottom}, {-right, -top});
}

void Rect::ReadPivot(std::string_view text, const ReadContext& c) {
  ReadValue(place.pivot, text, c);
  place.pivotGiven = true;
}

// Setters -------------------------------------------------------------------------------------------------

void Rect::SetAnchoredPosition(Vec2 value) {
  place.position = value;
  // No other rectangle's layout depends on the position, so this needs no ILayout::MarkChanged.
  if (settled == ILayout::ChangeCount()) Move();
}

void Rect::SetSizeDifference(Vec2 value) {
  if (place.sized[0] && place.sized[1] && place.difference == value) return;
  place.difference = value;
  place.sized[0] = place.sized[1] = true;
  ILayout::MarkChanged();
}

void Rect::SetOffsets(Vec2 lower, Vec2 upper) {
  place.difference = upper - lower;
  place.position = lower + place.pivot * place.difference;
  place.sized[0] = place.sized[1] = true;
  ILayout::MarkChanged();
}

void Rect::SetAnchors(Vec2 least, Vec2 greatest) {
  place.least = least;
  place.greatest = greatest;
  ILayout::MarkChanged();
}

void Rect::SetPivot(Vec2 value) {
  place.pivot = value;
  ILayout::MarkChanged();
}

void Rect::SetSize(Vec2 value) {
  Rect* above = ParentRect();
  SetSizeDifference(above ? value - (place.greatest - place.least) * above->Size() : value);
}

void Rect::SetLocalPosition(Vec3 wanted) {
  const Vec3 now = GetTransform().LocalPosition();  // up to date, as reading it calls Settle
  place.z = wanted.z;
  place.position += Vec2(wanted - now);
  Move();
}

// Layout --------------------------------------------------------------------------------------------------

bool Rect::IsRoot() const { return canvas && canvas.Get() == ownCanvas.Get(); }

void Rect::FindCanvas() {
  if (known != ILayout::ChangeCount()) {
    known = ILayout::ChangeCount();
    Rect* around = nullptr;
    for (auto* o = Object().Parent(); o && !around; o = o->Parent()) around = Of(*o);
    if (around) around->FindCanvas();
    canvas = around && around->canvas ? around->canvas : ownCanvas;
  }
  if (Canvas* shown = canvas.Get()) shown->FollowCamera();
}

Canvas* Rect::GetCanvas() {
  FindCanvas();
  return canvas.Get();
}

Arrangement* Rect::Arranging() const {
  Arrangement* a = arrangement.Get();
  return a && a->IsEnabled() ? a : nullptr;
}

float Rect::Length(int axis) {
  FindCanvas();
  const auto now = ILayout::ChangeCount();
  if (measured[axis] != now) {
    measured[axis] = now;  // set first, so that circular calls get the old length
    length[axis] = std::max(WorkOutLength(axis), 0.f);
  }
  return length[axis];
}

float Rect::WorkOutLength(int axis) {
  if (IsRoot()) return canvas->Size()[axis];
  Rect* above = ParentRect();
  Arrangement* around = above && !FillsParent() ? above->Arranging() : nullptr;
  if (around)
    if (const auto given = around->LengthOfEach(axis)) return *given;
  const bool stretched = above && Stretched(axis) && !(around && around->Along(axis));
  const float own = place.difference[axis];
  if (stretched) return own + (place.greatest[axis] - place.least[axis]) * above->Length(axis);
  if (Arrangement* a = Arranging(); a && (a->Along(axis) || own <= 0)) return std::max(own, a->Wanted(axis));
  return !place.sized[axis] && graphic ? graphic->Wanted(axis) : own;
}

Vec2 Rect::WorkOutPosition() {
  Rect* above = ParentRect();
  if (!above) return place.position;
  const Vec2 whole = above->Size(), size = Size();
  const Vec2 anchor = place.least + (place.greatest - place.least) * place.pivot;
  Vec2 at = anchor * whole + place.position;
  if (Arrangement* around = above->Arranging(); around && !FillsParent()) {
    around->Arrange();
    for (int axis = 0; axis < 2; ++axis)
      if (around->Along(axis)) at[axis] = arranged[axis] + place.pivot[axis] * size[axis];
  }
  return at - above->place.pivot * whole;
}

void Rect::Move() {
  if (!IsRoot()) GetTransform().PlaceByLayout(Vec3(WorkOutPosition(), place.z));
}

void Rect::Settle() {
  FindCanvas();
  const auto now = ILayout::ChangeCount();
  if (settled == now) return;
  settled = now;
  for (const SceneObject* o = Object().Parent(); o; o = o->Parent())
    if (Rect* around = Of(*o)) {
      around->Settle();  // this object's position in the world depends on `around`
      break;
    }
  Move();
}

Box Rect::Area() {
  const Vec2 size = Size(), corner = -place.pivot * size;
  return {corner.x, corner.y, size.x, size.y};
}

std::optional<Vec2> Rect::PointAt(Vec2 pixel, const Camera* camera) const {
  const Ray ray = camera ? camera->RayThrough(pixel) : Ray{Vec3(pixel, 0), {0, 0, 1}};
  const Mat4 toLocal = glm::affineInverse(GetTransform().ToWorld());
  const Vec3 from = Vec3(toLocal * Vec4(ray.from, 1)), way = Vec3(toLocal * Vec4(ray.direction, 0));
  if (way.z == 0) return {};
  const float distance = -from.z / way.z;
  if (camera && distance < 0) return {};
  return Vec2(from + way * distance);
}

bool Rect::Contains(Vec2 pixel, const Camera* camera) {
  constexpr float rounding = 0.1f;  // in units; points this far outside still count as inside
  const auto point = PointAt(pixel, camera);
  if (!point) return false;
  const Vec2 outside = glm::abs(*point - Area().Centre()) - Size() / 2.f;
  return outside.x <= rounding && outside.y <= rounding;
}

}  // namespace Engine
