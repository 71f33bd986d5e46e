#include "engine/ui/scroll_view.h"

#include "engine/input/input.h"
#include "engine/scene/frame.h"
#include "engine/ui/canvas.h"

namespace Engine {

ENGINE_REGISTER(ScrollView);

namespace {

constexpr float resistance = 0.4f;  // factor for drags past the end
constexpr float slowing = 0.135f;   // fraction of the speed that is left after a second
constexpr float springing = 14;     // the distance past the end is multiplied by exp(-springing) each second
constexpr float standing = 20;      // units per second; the content stops below this speed
constexpr float wheelStep = 120;    // units per second; a step of the wheel sets 4 times this speed

}  // namespace

void ScrollView::Describe(Description<ScrollView>& d) {
  d.Base<PointerTarget>()
      .Needs<Rect>()
      .Needs<Crop>()
      .Fields<&ScrollView::content, &ScrollView::horizontal, &ScrollView::vertical,
              &ScrollView::horizontalBar, &ScrollView::verticalBar, &ScrollView::OnScroll>();
}

void ScrollView::SetVertical(bool on) {
  vertical = on;
  if (!on) speed.y = 0;
}

ScrollView::Room ScrollView::RoomAlong(int axis) const {
  Rect& window = *Rect::Of(Object());
  const float own = content->Length(axis), seen = window.Length(axis);
  const float place = content->GetTransform().LocalPosition()[axis];
  return {place - content->Pivot()[axis] * own + window.Pivot()[axis] * seen, own - seen};
}

float ScrollView::Beyond(int axis) const {
  const Room room = RoomAlong(axis);
  // Content that fits into the view stays at its anchor.
  if (room.hidden <= 0) return content->AnchoredPosition()[axis];
  return room.from > 0 ? room.from : std::min(room.from + room.hidden, 0.f);
}

Vec2 ScrollView::Position() const {
  Vec2 position(0, 1);
  for (int axis = 0; axis < 2 && content; ++axis)
    if (const Room room = RoomAlong(axis); room.hidden > 0)
      position[axis] = std::clamp(-room.from / room.hidden, 0.f, 1.f);
  return position;
}

void ScrollView::SetPosition(Vec2 value) {
  if (!content) return;
  speed = {0, 0};
  Vec2 by(0);
  for (int axis = 0; axis < 2; ++axis)
    if (const Room room = RoomAlong(axis); room.hidden > 0)
      by[axis] = -room.hidden * std::clamp(value[axis], 0.f, 1.f) - room.from;
  Move(by);
}

void ScrollView::Move(Vec2 by) {
  if (by == Vec2(0)) return;
  content->SetAnchoredPosition(content->AnchoredPosition() + by);
  Tell();
}

void ScrollView::Tell() {
  const Vec2 now = Position();
  Scrollbar* bars[] = {horizontalBar.Get(), verticalBar.Get()};
  for (int axis = 0; axis < 2; ++axis)
    if (Scrollbar* bar = bars[axis]) {
      const float all = content->Length(axis), seen = Rect::Of(Object())->Length(axis);
      const float size = all > 0 ? std::min(seen / all, 1.f) : 1;
      if (size != bar->Size()) bar->SetSize(size);
      if (now[axis] != bar->Value()) bar->SetSilently(now[axis]);
    }
  if (now == told) return;
  told = now;
  OnScroll(now);
}

void ScrollView::OnBar(float) {
  SetPosition({horizontalBar ? horizontalBar->Value() : Position().x,
               verticalBar ? verticalBar->Value() : Position().y});
}

void ScrollView::Started() {
  for (Scrollbar* bar : {horizontalBar.Get(), verticalBar.Get()})
    if (bar) bar->OnChange.Add(Listen<&ScrollView::OnBar>(this));
}

void ScrollView::Disabled() {
  speed = {0, 0};
  held = false;
}

void ScrollView::Update() {
  if (!content) return;
  const float passed = Frame::UnscaledDelta();
  if (const Vec2 wheel = Input::Wheel(); wheel != Vec2(0) && vertical && RoomAlong(1).hidden > 0) {
    const Canvas* canvas = Rect::Of(Object())->GetCanvas();
    if (canvas && Rect::Of(Object())->Contains(Input::MousePosition(), canvas->GetCamera()))
      speed.y = -wheel.y * wheelStep * 4;
  }
  Vec2 by(0);
  for (int axis = 0; axis < 2 && !held && passed > 0; ++axis) {
    if (!Moves(axis)) continue;
    if (const float beyond = Beyond(axis); beyond != 0) {
      speed[axis] = 0;
      by[axis] = std::fabs(beyond) < 0.5f ? -beyond : -beyond * (1 - std::exp(-springing * passed));
    } else if (speed[axis] != 0) {
      by[axis] = speed[axis] * passed;
      speed[axis] *= std::pow(slowing, passed);
      if (std::fabs(speed[axis]) < standing) speed[axis] = 0;
    }
  }
  Move(by);
  Tell();
}

void ScrollView::PointerDown(const Pointer&) { speed = {0, 0}; }

bool ScrollView::WantsDrag(Vec2 direction) const {
  const int axis = std::fabs(direction.x) > std::fabs(direction.y) ? 0 : 1;
  return !held && content && Moves(axis) && RoomAlong(axis).hidden > 0;
}

void ScrollView::DragBegan(const Pointer&) { held = true; }

void ScrollView::Dragged(const Pointer& pointer) {
  const float unit = Rect::Of(Object())->GetCanvas()->PixelsPerUnit();
  Vec2 by = pointer.movement / unit;
  for (int axis = 0; axis < 2; ++axis) {
    if (!Moves(axis) || RoomAlong(axis).hidden <= 0) by[axis] = 0;
    if (Beyond(axis) * by[axis] > 0) by[axis] *= resistance;
  }
  Move(by);
  if (const float passed = Frame::UnscaledDelta(); passed > 0) speed = Lerp(speed, by / passed, 0.5f);
}

void ScrollView::DragEnded(const Pointer& pointer) {
  held = false;
  if (pointer.movement == Vec2(0)) speed = {0, 0};  // the finger had stopped before the release
}

}  // namespace Engine
