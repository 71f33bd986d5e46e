#include "engine/ui/value_controls.h"

namespace Engine {

ENGINE_REGISTER(Toggle, Slider, Scrollbar);

namespace {

bool IsBackwards(Way way) { return way == Way::Left || way == Way::Down; }

/// Whether a drag in this direction moves a control that runs along `way`.
bool IsMovedBy(Vec2 dragDirection, Way way) {
  return std::fabs(dragDirection[AxisOf(way)]) >= std::fabs(dragDirection[1 - AxisOf(way)]);
}

/// Returns how far along the rectangle the finger is: 0 to 1 inside it, and less or more outside.
float FractionAlong(const Rect& rect, Way way, const Pointer& pointer) {
  const auto point = rect.PointAt(pointer.position, pointer.camera);
  const Box area = const_cast<Rect&>(rect).Area();  // not const, as it may update the layout
  const int axis = AxisOf(way);                     // 0: horizontal, 1: vertical
  const float start = axis ? area.bottom : area.left, length = axis ? area.height : area.width;
  if (!point || length <= 0) return 0;
  const float fraction = ((*point)[axis] - start) / length;
  return IsBackwards(way) ? 1 - fraction : fraction;
}

/// Stretches the rectangle from one point of its parent to another. `from` and `to` are fractions of the
/// parent's length.
void StretchInParent(Rect& rect, Way way, float from, float to) {
  const int axis = AxisOf(way);
  Vec2 lower = rect.LowerAnchor(), upper = rect.UpperAnchor();
  lower[axis] = IsBackwards(way) ? 1 - to : from;
  upper[axis] = IsBackwards(way) ? 1 - from : to;
  if (lower != rect.LowerAnchor() || upper != rect.UpperAnchor()) rect.SetAnchors(lower, upper);
}

}  // namespace

void Toggle::Describe(Description<Toggle>& d) {
  d.Base<ValueControl<bool>>().Fields<&Toggle::whenOn, &Toggle::whenOff>();
}

void Toggle::PointerClick(const Pointer&) {
  if (Reacts()) Set(!Value());
}

void Toggle::ShowValue() {
  if (whenOn) whenOn->SetActive(Value());
  if (whenOff) whenOff->SetActive(!Value());
}

void Slider::Describe(Description<Slider>& d) {
  d.Base<ValueControl<float>>()
      .Fields<&Slider::least, &Slider::greatest, &Slider::whole, &Slider::way, &Slider::fill,
              &Slider::handle>();
}

float Slider::NearestAllowed(float wanted) const {
  const float inRange = std::clamp(wanted, least, std::max(least, greatest));
  return whole ? std::round(inRange) : inRange;
}

void Slider::SetRange(float from, float to) {
  least = from;
  greatest = to;
  Set(Value());  // moves the value into the new range
  ShowValue();   // even if the value has not changed
}

float Slider::Fraction() const { return greatest > least ? (Value() - least) / (greatest - least) : 0; }

void Slider::ShowValue() {
  if (fill) {
    StretchInParent(*fill, way, 0, Fraction());
    fill->Object().SetActive(Fraction() > 0);  // an empty bar would still show its round ends
  }
  if (handle) StretchInParent(*handle, way, Fraction(), Fraction());
}

bool Slider::WantsDrag(Vec2 direction) const { return Reacts() && IsMovedBy(direction, way); }

/// Sets the value to the finger's position.
void Slider::MoveTo(const Pointer& pointer) {
  const Rect* movingPart = handle ? handle.Get() : fill.Get();
  if (!Reacts() || !movingPart || !movingPart->ParentRect()) return;
  Set(least + FractionAlong(*movingPart->ParentRect(), way, pointer) * (greatest - least));
}

void Scrollbar::Describe(Description<Scrollbar>& d) {
  d.Base<ValueControl<float>>().Fields<&Scrollbar::size, &Scrollbar::way, &Scrollbar::handle>();
}

void Scrollbar::SetSize(float visibleFraction) {
  size = std::clamp(visibleFraction, 0.f, 1.f);
  ShowValue();
}

void Scrollbar::ShowValue() {
  const float handleStart = Value() * (1 - size);
  if (handle) StretchInParent(*handle, way, handleStart, handleStart + size);
}

float Scrollbar::PositionOf(const Pointer& pointer) const {
  return handle && handle->ParentRect() ? FractionAlong(*handle->ParentRect(), way, pointer) : 0;
}

bool Scrollbar::WantsDrag(Vec2 direction) const { return Reacts() && size < 1 && IsMovedBy(direction, way); }
void Scrollbar::DragBegan(const Pointer& pointer) {
  const float handleStart = Value() * (1 - size);
  grabbedAt = PositionOf(pointer) - handleStart;
}
void Scrollbar::Dragged(const Pointer& pointer) {
  if (Reacts()) Set((PositionOf(pointer) - grabbedAt) / (1 - size));
}
/// Centres the handle on the finger.
void Scrollbar::PointerClick(const Pointer& pointer) {
  if (Reacts() && size < 1) Set((PositionOf(pointer) - size / 2) / (1 - size));
}

}  // namespace Engine
