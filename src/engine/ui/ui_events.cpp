#include "engine/ui/ui_events.h"

#include "engine/base/state.h"
#include "engine/input/input.h"
#include "engine/render/screen.h"
#include "engine/scene/frame.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"

namespace Engine {

ENGINE_REGISTER(PointerTarget, HitTest, SpendingButton);

void PointerTarget::Describe(Description<PointerTarget>& d) { d.Base<Behaviour>(); }
void PointerTarget::Attached() {
  Rect* rect = Rect::Of(Object());
  if (rect && !rect->pointerTarget) rect->pointerTarget = this;  // the first one is enough for HitsAt
}

void HitTest::Describe(Description<HitTest>& d) { d.Base<Behaviour>().Needs<Canvas>(); }
void HitTest::Attached() { Rect::Of(Object())->ownCanvas->hitTest = this; }

namespace {

constexpr float minimumDrag = 12;        // units of a canvas; a shorter drag is a tap that slipped
constexpr float doubleTapTime = 0.3f;    // seconds from the end of the first tap to the second press
constexpr float doubleTapDistance = 60;  // units of a canvas between the two taps
constexpr float hurriedTapTime = 0.5f;   // seconds since the last touch; too few to decide on a purchase
constexpr int hoveringMouse = -1;        // the mouse's Pointer::finger while no button is pressed

float PixelsPerCanvasUnit() {
  return std::min(float(Screen::Width()) / Canvas::minimumSize.x,
                  float(Screen::Height()) / Canvas::minimumSize.y);
}

/// One finger, from going down to going up.
struct Press {
  Pointer pointer;
  Ref<SceneObject> topmost;  // the topmost object under the finger
  Ref<SceneObject> control;  // the object whose PointerTargets get the events: `topmost` or a parent
  Ref<PointerTarget> dragTarget;
  bool isInside = true;         // the finger is still on `control`
  bool hasOfferedDrag = false;  // the finger has moved far enough for a drag, and the targets were asked
};

struct LastTap {
  Ref<SceneObject> control;
  Vec2 position{0};
  /// Seconds since the tap. A long frame counts as 0.1 s at most.
  float secondsSince = doubleTapTime;
};

struct PointerEvents {
  bool enabled = true;
  LastTap lastTap;
  /// Since a finger was last lifted, whatever it has hit. Counted as in LastTap.
  float secondsSinceTouch = hurriedTapTime;
  bool hasScreenChanged = false;  // one has opened or closed since the player last paused
  Ref<SceneObject> modal;
  std::vector<Press> presses;
  std::vector<UIHit> hits;  // of the last TopmostAt
  Press hover{.pointer = {.finger = hoveringMouse}, .topmost = {}, .control = {}, .dragTarget = {}};

  SceneObject* TopmostAt(Vec2 position) {
    UIEvents::HitsAt(position, hits);
    SceneObject* topmost = hits.empty() ? nullptr : hits[0].object.Get();
    // While a modal is active, nothing else can be pressed.
    return topmost && (!UIEvents::Modal() || UIEvents::AllowsEventsFor(*topmost)) ? topmost : nullptr;
  }
  void HandleTouch(const Touch& touch);
  void BeginPress(const Touch& touch);
  bool IsAccidentalDoubleTap(const Press& press) const;
  bool IsHurriedPurchase(const Press& press) const;
  void ContinuePress(Press& press, const Touch& touch);
  bool BeginDrag(Press& press);
  void EndPress(Press& press, bool mayClick);
  void CancelPresses();
  void UpdateHover();
};
PointerEvents& CurrentEvents() { return State::Get<PointerEvents>(); }

/// Calls `call` for each active PointerTarget of the object.
template <class F>
void ForEachTarget(const SceneObject* object, F&& call) {
  if (!object) return;
  for (std::size_t i = 0; i < object->Behaviours().size(); ++i) {
    Behaviour* behaviour = object->Behaviours()[i].get();
    if (!behaviour->Alive() || !behaviour->ActiveAndEnabled()) continue;
    if (auto* target = dynamic_cast<PointerTarget*>(behaviour)) CatchAndLog(target, [&] { call(*target); });
    if (!object->Alive()) return;
  }
}

/// Returns the object that handles presses on `object`: the object itself or a parent. Null if there is none.
SceneObject* FindControl(SceneObject* object) {
  for (; object; object = object->Parent()) {
    bool handlesPresses = false;
    ForEachTarget(object, [&](PointerTarget& t) { handlesPresses |= t.HandlesPressesBelow(); });
    if (handlesPresses) return object;
  }
  return nullptr;
}

void SendToControl(const Press& press, void (PointerTarget::*event)(const Pointer&)) {
  ForEachTarget(press.control.Get(), [&](PointerTarget& t) { (t.*event)(press.pointer); });
}

bool IsSamePlace(Vec2 a, Vec2 b) { return glm::distance(a, b) < doubleTapDistance * PixelsPerCanvasUnit(); }

/// Whether this is the second half of a double tap whose first half has opened or closed a screen. The player
/// hasn't yet seen what is now under the finger.
bool PointerEvents::IsAccidentalDoubleTap(const Press& press) const {
  return !hits[0].inWorld && press.control.Get() != lastTap.control.Get() &&
         lastTap.secondsSince < doubleTapTime && IsSamePlace(press.pointer.position, lastTap.position);
}

/// Whether the press would spend something, but the player has been tapping on and on while a screen opened
/// or closed. A player who taps another control, and then moves the finger to this one, has seen it.
bool PointerEvents::IsHurriedPurchase(const Press& press) const {
  const bool hasTappedControl = lastTap.secondsSince <= secondsSinceTouch;
  const bool hasAimed = hasTappedControl && !IsSamePlace(press.pointer.position, lastTap.position);
  return press.control && press.control->Get<SpendingButton>() && hasScreenChanged && !hasAimed;
}

/// A touch stops a scrolling list, so the scroll views that contain the pressed object are told. They don't
/// handle presses on their descendants, so FindControl has skipped them.
void StopScrolling(const Press& press) {
  for (SceneObject* o = press.topmost.Get(); o; o = o->Parent())
    ForEachTarget(o, [&](PointerTarget& t) {
      if (!t.HandlesPressesBelow()) t.PointerDown(press.pointer);
    });
}

void PointerEvents::BeginPress(const Touch& touch) {
  Press press;
  press.pointer = {.finger = touch.finger, .position = touch.position, .pressedAt = touch.position};
  press.topmost = TopmostAt(touch.position);
  if (!press.topmost) return;
  // TopmostAt has filled `hits`. What is hit in the world is on no canvas.
  if (hits[0].inWorld)
    press.pointer.camera = Camera::Main();
  else if (Canvas* canvas = Rect::Of(*press.topmost)->GetCanvas())
    press.pointer.camera = canvas->GetCamera();
  press.control = FindControl(press.topmost.Get());
  if (IsAccidentalDoubleTap(press) || IsHurriedPurchase(press))
    press.control = nullptr;  // but the press can still become a drag
  StopScrolling(press);
  presses.push_back(press);
  SendToControl(press, &PointerTarget::PointerEnter);
  SendToControl(press, &PointerTarget::PointerDown);
}

/// Ends all presses and drags without a click.
void PointerEvents::CancelPresses() {
  if (presses.empty()) return;
  const std::vector<Press> cancelled = std::exchange(presses, {});  // listeners may begin new ones
  for (const Press& press : cancelled) {
    if (PointerTarget* dragTarget = press.dragTarget.Get())
      CatchAndLog(dragTarget, [&] { dragTarget->DragEnded(press.pointer); });
    ForEachTarget(press.control.Get(), [](PointerTarget& t) { t.PointerLost(); });
  }
}

void PointerEvents::ContinuePress(Press& press, const Touch& touch) {
  press.pointer.position = touch.position;
  press.pointer.movement = touch.movement;
  if (PointerTarget* dragTarget = press.dragTarget.Get()) {
    if (touch.movement != Vec2(0)) CatchAndLog(dragTarget, [&] { dragTarget->Dragged(press.pointer); });
    return;
  }
  if (BeginDrag(press) || !press.control) return;
  const bool isInside = FindControl(TopmostAt(touch.position)) == press.control.Get();
  if (isInside != press.isInside) {
    press.isInside = isInside;
    SendToControl(press, isInside ? &PointerTarget::PointerEnter : &PointerTarget::PointerExit);
  }
}

/// When the finger has moved far enough, offers the drag to the pressed object and its parents. Returns
/// whether one of them has taken it.
bool PointerEvents::BeginDrag(Press& press) {
  const Vec2 movement = press.pointer.position - press.pointer.pressedAt;
  if (press.hasOfferedDrag || glm::length(movement) <= minimumDrag * PixelsPerCanvasUnit()) return false;
  press.hasOfferedDrag = true;
  for (SceneObject* o = press.topmost.Get(); o && !press.dragTarget; o = o->Parent())
    ForEachTarget(o, [&](PointerTarget& t) {
      if (!press.dragTarget && t.WantsDrag(movement)) press.dragTarget = &t;
    });
  PointerTarget* dragTarget = press.dragTarget.Get();
  if (!dragTarget) return false;
  if (&dragTarget->Object() != press.control.Get()) {  // releases the pressed control, without a click
    if (press.isInside) SendToControl(press, &PointerTarget::PointerExit);
    SendToControl(press, &PointerTarget::PointerUp);
    press.control = nullptr;
  }
  CatchAndLog(dragTarget, [&] {
    dragTarget->DragBegan(press.pointer);
    dragTarget->Dragged(press.pointer);  // the movement of this frame already counts
  });
  return true;
}

void PointerEvents::EndPress(Press& press, bool mayClick) {
  if (PointerTarget* dragTarget = press.dragTarget.Get())
    CatchAndLog(dragTarget, [&] { dragTarget->DragEnded(press.pointer); });
  SendToControl(press, &PointerTarget::PointerUp);
  if (mayClick && press.isInside && !press.dragTarget && press.control) {
    // IsAccidentalDoubleTap compares the next press with this tap.
    lastTap = {.control = press.control, .position = press.pointer.position, .secondsSince = 0};
    SendToControl(press, &PointerTarget::PointerClick);
  }
  if (press.isInside) SendToControl(press, &PointerTarget::PointerExit);
}

void PointerEvents::HandleTouch(const Touch& touch) {
  if (touch.phase == Touch::Phase::Began) return BeginPress(touch);
  auto hasSameFinger = [&touch](const Press& press) { return press.pointer.finger == touch.finger; };
  const auto found = std::find_if(presses.begin(), presses.end(), hasSameFinger);
  if (found == presses.end()) return;
  Press press = *found;  // a copy, as a listener may clear `presses`
  ContinuePress(press, touch);
  const bool isOver = touch.phase >= Touch::Phase::Ended;
  if (isOver) EndPress(press, /*mayClick=*/touch.phase == Touch::Phase::Ended);
  // Searched again, as a listener may have changed `presses`.
  const auto original = std::find_if(presses.begin(), presses.end(), hasSameFinger);
  if (original == presses.end()) return;
  if (isOver)
    presses.erase(original);
  else
    *original = press;
}

/// Tells controls when the mouse enters or leaves them while no button is pressed.
void PointerEvents::UpdateHover() {
  const Vec2 position = Input::MousePosition();
  if (position == hover.pointer.position || !Input::Touches().empty()) return;
  hover.pointer.position = position;
  SceneObject* control = FindControl(TopmostAt(position));
  if (control == hover.control.Get()) return;
  SendToControl(hover, &PointerTarget::PointerExit);
  hover.control = control;
  SendToControl(hover, &PointerTarget::PointerEnter);
}

class UIEventsRunner : public Behaviour {
 public:
  static void Describe(Description<UIEventsRunner>& d) { d.Base<Behaviour>().Order(-150); }
  void Update() override { UIEvents::Update(); }
};

}  // namespace

void HitTest::Enabled() { CurrentEvents().hasScreenChanged = true; }
void HitTest::Disabled() { CurrentEvents().hasScreenChanged = true; }

void UIEvents::Start() {
  struct Runner {
    Ref<SceneObject> object;
  };
  auto& runner = State::Get<Runner>().object;
  if (runner) return;  // already started
  runner = &World::Current().Make("UIEvents");
  World::Current().KeepForever(*runner);
  runner->Add<UIEventsRunner>();
}

bool UIEvents::Enabled() { return CurrentEvents().enabled; }

void UIEvents::SetModal(SceneObject* object) { CurrentEvents().modal = object; }

SceneObject* UIEvents::Modal() {
  SceneObject* modal = CurrentEvents().modal.Get();
  return modal && modal->Active() ? modal : nullptr;
}

bool UIEvents::AllowsEventsFor(const SceneObject& object) {
  const SceneObject* modal = Modal();
  return modal ? &object == modal || object.IsDescendantOf(*modal) : Enabled();
}

void UIEvents::SetEnabled(bool on) {
  PointerEvents& events = CurrentEvents();
  events.enabled = on;
  if (!on && !Modal()) events.CancelPresses();
}

void UIEvents::Update() {
  PointerEvents& events = CurrentEvents();
  events.lastTap.secondsSince += Frame::UnscaledDelta();
  events.secondsSinceTouch += Frame::UnscaledDelta();
  for (const Touch& touch : Input::Touches()) {
    const bool isHurried = events.secondsSinceTouch < hurriedTapTime;
    if (touch.phase == Touch::Phase::Began && !isHurried) events.hasScreenChanged = false;
    if (touch.phase >= Touch::Phase::Ended) events.secondsSinceTouch = 0;
  }
  // Even while events are disabled, a modal gets them. Once it has closed, its presses are dropped.
  if (!events.enabled && !Modal()) return events.CancelPresses();
  for (const Touch& touch : Input::Touches()) events.HandleTouch(touch);
  events.UpdateHover();
}

}  // namespace Engine
