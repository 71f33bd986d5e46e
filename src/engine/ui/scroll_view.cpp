#include "engine/ui/scroll_view.h"

#include "engine/input/input.h"
#include "engine/scene/frame.h"
#include "engine/ui/canvas.h"

namespace Engine {

ENGINE_REGISTER(ScrollView);

namespace {

constexpr float resistancePastEnd = 0.4f;  // factor for drags past the end
constexpr float keptSpeed = 0.135f;        // fraction of the speed that is left after a second
constexpr float returnRate = 14;  // the distance past the end is multiplied by exp(-returnRate) each second
constexpr float snapDistance = 0.5f;  // content that is less than this past its end returns at once
constexpr float minGlideSpeed = 20;   // units per second; the content stops below this speed
constexpr float wheelSpeed = 480;     // units per second, for a step of the wheel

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

ScrollView::ContentPlace ScrollView::PlaceOfContent(int axis) const {
  Rect& view = *Rect::Of(Object());
  const float contentLength = content->Length(axis), viewLength = view.Length(axis);
  const float pivotPosition = content->GetTransform().LocalPosition()[axis];
  return {pivotPosition - content->Pivot()[axis] * contentLength + view.Pivot()[axis] * viewLength,
          contentLength - viewLength};
}

/// Returns how far the content has been moved past its end, and must move back: above 0 at its lower or left
/// end, below 0 at the other end, 0 between them.
float ScrollView::DistancePastEnd(int axis) const {
  const ContentPlace place = PlaceOfContent(axis);
  // Content that fits into the view stays at its anchor.
  if (place.hiddenLength <= 0) return content->AnchoredPosition()[axis];
  return place.start > 0 ? place.start : std::min(place.start + place.hiddenLength, 0.f);
}

Vec2 ScrollView::Position() const {
  Vec2 position(0, 1);
  for (int axis = 0; axis < 2 && content; ++axis)
    if (const ContentPlace place = PlaceOfContent(axis); place.hiddenLength > 0)
      position[axis] = std::clamp(-place.start / place.hiddenLength, 0.f, 1.f);
  return position;
}

void ScrollView::SetPosition(Vec2 value) {
  if (!content) return;
  speed = {0, 0};
  Vec2 distance(0);  // stays 0 on an axis where all of the content fits into the view
  for (int axis = 0; axis < 2; ++axis)
    // `start` is 0 at the position 0, and -hiddenLength at the position 1.
    if (const ContentPlace place = PlaceOfContent(axis); place.hiddenLength > 0)
      distance[axis] = -place.hiddenLength * std::clamp(value[axis], 0.f, 1.f) - place.start;
  MoveContent(distance);
}

void ScrollView::MoveContent(Vec2 distance) {
  if (distance == Vec2(0)) return;
  content->SetAnchoredPosition(content->AnchoredPosition() + distance);
  ReportPosition();
}

/// Updates the scroll bars, and calls OnScroll if the position has changed.
void ScrollView::ReportPosition() {
  const Vec2 position = Position();
  UpdateBar(horizontalBar.Get(), /*axis=*/0, position.x);
  UpdateBar(verticalBar.Get(), /*axis=*/1, position.y);
  if (position == reportedPosition) return;
  reportedPosition = position;
  OnScroll(position);
}

void ScrollView::UpdateBar(Scrollbar* bar, int axis, float position) {
  if (!bar) return;
  const float contentLength = content->Length(axis), viewLength = Rect::Of(Object())->Length(axis);
  const float visibleFraction = contentLength > 0 ? std::min(viewLength / contentLength, 1.f) : 1;
  if (visibleFraction != bar->Size()) bar->SetSize(visibleFraction);
  if (position != bar->Value()) bar->SetSilently(position);
}

/// Called when a finger or code moves one of the scroll bars.
void ScrollView::ScrollToBars(float) {
  SetPosition({horizontalBar ? horizontalBar->Value() : Position().x,
               verticalBar ? verticalBar->Value() : Position().y});
}

void ScrollView::Started() {
  for (Scrollbar* bar : {horizontalBar.Get(), verticalBar.Get()})
    if (bar) bar->OnChange.Add(Listen<&ScrollView::ScrollToBars>(this));
}

void ScrollView::Disabled() {
  speed = {0, 0};
  isDragged = false;
}

void ScrollView::Update() {
  if (!content) return;
  ScrollByWheel();
  const float passed = Frame::UnscaledDelta();
  if (!isDragged && passed > 0) MoveContent(AdvanceGlide(passed));
  ReportPosition();  // even if nothing moves, as the length of the content may have changed
}

void ScrollView::ScrollByWheel() {
  const Vec2 wheel = Input::Wheel();
  if (wheel == Vec2(0) || !vertical || PlaceOfContent(/*axis=*/1).hiddenLength <= 0) return;
  const Canvas* canvas = Rect::Of(Object())->GetCanvas();
  if (canvas && Rect::Of(Object())->Contains(Input::MousePosition(), canvas->GetCamera()))
    speed.y = -wheel.y * wheelSpeed;
}

/// Returns how far the content moves by itself in a frame, and updates its speed: content past its end
/// returns, other content glides on and gets slower.
Vec2 ScrollView::AdvanceGlide(float passed) {
  Vec2 distance(0);
  for (int axis = 0; axis < 2; ++axis) {
    if (!CanScroll(axis)) continue;
    if (const float pastEnd = DistancePastEnd(axis); pastEnd != 0) {
      speed[axis] = 0;
      distance[axis] =
          std::fabs(pastEnd) < snapDistance ? -pastEnd : -pastEnd * (1 - std::exp(-returnRate * passed));
    } else if (speed[axis] != 0) {
      distance[axis] = speed[axis] * passed;
      speed[axis] *= std::pow(keptSpeed, passed);
      if (std::fabs(speed[axis]) < minGlideSpeed) speed[axis] = 0;
    }
  }
  return distance;
}

void ScrollView::PointerDown(const Pointer&) { speed = {0, 0}; }

bool ScrollView::WantsDrag(Vec2 direction) const {
  const int axis = std::fabs(direction.x) > std::fabs(direction.y) ? 0 : 1;
  return !isDragged && content && CanScroll(axis) && PlaceOfContent(axis).hiddenLength > 0;
}

void ScrollView::DragBegan(const Pointer&) { isDragged = true; }

void ScrollView::Dragged(const Pointer& pointer) {
  const float pixelsPerUnit = Rect::Of(Object())->GetCanvas()->PixelsPerUnit();
  Vec2 distance = pointer.movement / pixelsPerUnit;
  for (int axis = 0; axis < 2; ++axis) {
    if (!CanScroll(axis) || PlaceOfContent(axis).hiddenLength <= 0) distance[axis] = 0;
    const bool movesFurtherPastEnd = DistancePastEnd(axis) * distance[axis] > 0;
    if (movesFurtherPastEnd) distance[axis] *= resistancePastEnd;
  }
  MoveContent(distance);
  if (const float passed = Frame::UnscaledDelta(); passed > 0)
    speed = Lerp(speed, distance / passed, 0.5f);  // averages the last frames
}

void ScrollView::DragEnded(const Pointer& pointer) {
  isDragged = false;
  if (pointer.movement == Vec2(0)) speed = {0, 0};  // the finger had stopped before the release
}

}  // namespace Engine
