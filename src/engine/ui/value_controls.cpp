#include "engine/ui/value_controls.h"

namespace Engine {

ENGINE_REGISTER(Toggle, Slider, Scrollbar);

namespace {

bool Backwards(Way way) { return way == Way::Left || way == Way::Down; }

bool RunsAlong(Way way, Vec2 direction) {
  return std::fabs(direction[AxisOf(way)]) >= std::fabs(direction[1 - AxisOf(way)]);
}

/// Returns how far along the rectangle the finger is: 0 to 1 inside it, and less or more outside.
float PartBefore(const Rect& rect, Way way, const Pointer& pointer) {
  const auto point = rect.PointAt(pointer.position, pointer.camera);
  const Box area = const_cast<Rect&>(rect).Area();
  const float length = AxisOf(way) ? area.height : area.width;
  if (!point || length <= 0) return 0;
  const float part = ((*point)[AxisOf(way)] - (AxisOf(way) ? area.bottom : area.left)) / length;
  return Backwards(way) ? 1 - part : part;
}

/// Stretches the rectangle from one point of its parent to another. `from` and `to` are fractions of the
/// parent's length.
void Span(Rect& rect, Way way, float from, float to) {
  const int axis = AxisOf(way);
  Vec2 least = rect.LeastAnchor(), greatest = rect.GreatestAnchor();
  least[axis] = Backwards(way) ? 1 - to : from;
  greatest[axis] = Backwards(way) ? 1 - from : to;
  if (least != rect.LeastAnchor() || greatest != rect.GreatestAnchor()) rect.SetAnchors(least, greatest);
}

}  // namespace

void Toggle::Describe(Description<Toggle>& d) {
  d.Base<ValueControl<bool>>().Fields<&Toggle::whenOn, &Toggle::whenOff>();
}

void Toggle::PointerClick(const Pointer&) {
  if (Reacts()) Set(!Value());
}

void Toggle::Show() {
  if (whenOn) whenOn->SetActive(Value());
  if (whenOff) whenOff->SetActive(!Value());
}

void Slider::Describe(Description<Slider>& d) {
  d.Base<ValueControl<float>>()
      .Fields<&Slider::least, &Slider::greatest, &Slider::whole, &Slider::way, &Slider::fill,
              &Slider::handle>();
}

float Slider::Allowed(float wanted) const {
  const float value = std::clamp(wanted, least, std::max(least, greatest));
  return whole ? std::round(value) : value;
}

void Slider::SetRange(float from, float to) {
  least = from;
  greatest = to;
  Set(Value());
  Show();
}

float Slider::Part() const { return greatest > least ? (Value() - least) / (greatest - least) : 0; }

void Slider::Show() {
  if (fill) {
    Span(*fill, way, 0, Part());
    fill->Object().SetActive(Part() > 0);  // an empty bar would still show its round ends
  }
  if (handle) Span(*handle, way, Part(), Part());
}

bool Slider::WantsDrag(Vec2 direction) const { return Reacts() && RunsAlong(way, direction); }

void Slider::Follow(const Pointer& pointer) {
  const Rect* moving = handle ? handle.Get() : fill.Get();
  if (!Reacts() || !moving || !moving->ParentRect()) return;
  Set(least + PartBefore(*moving->ParentRect(), way, pointer) * (greatest - least));
}

void Scrollbar::Describe(Description<Scrollbar>& d) {
  d.Base<ValueControl<float>>().Fields<&Scrollbar::size, &Scrollbar::way, &Scrollbar::handle>();
}

void Scrollbar::SetSize(float part) {
  size = std::clamp(part, 0.f, 1.f);
  Show();
}

void Scrollbar::Show() {
  const float from = Value() * (1 - size);
  if (handle) Span(*handle, way, from, from + size);
}

float Scrollbar::At(const Pointer& pointer) const {
  return handle && handle->ParentRect() ? PartBefore(*handle->ParentRect(), way, pointer) : 0;
}

bool Scrollbar::WantsDrag(Vec2 direction) const { return Reacts() && size < 1 && RunsAlong(way, direction); }
void Scrollbar::DragBegan(const Pointer& pointer) { held = At(pointer) - Value() * (1 - size); }
void Scrollbar::Dragged(const Pointer& pointer) {
  if (Reacts()) Set((At(pointer) - held) / (1 - size));
}
void Scrollbar::PointerClick(const Pointer& pointer) {
  if (Reacts() && size < 1) Set((At(pointer) - size / 2) / (1 - size));
}

}  // namespace Engine
