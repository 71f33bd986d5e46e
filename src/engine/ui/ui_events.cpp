#include "engine/ui/ui_events.h"

#include "engine/base/state.h"
#include "engine/input/input.h"
#include "engine/render/screen.h"
#include "engine/scene/frame.h"
#include "engine/scene/world.h"
#include "engine/ui/canvas.h"

namespace Engine {

ENGINE_REGISTER(PointerTarget, HitTest);

void PointerTarget::Describe(Description<PointerTarget>& d) { d.Base<Behaviour>(); }
void PointerTarget::Attached() {
  Rect* rect = Rect::Of(Object());
  if (rect && !rect->target) rect->target = this;
}

void HitTest::Describe(Description<HitTest>& d) { d.Base<Behaviour>().Needs<Canvas>(); }
void HitTest::Attached() { Rect::Of(Object())->ownCanvas->hitTest = this; }

namespace {

constexpr float dragFrom = 12;         // units of a canvas; a shorter drag is a tap that slipped
constexpr float doubleTapTime = 0.3f;  // seconds from the end of the first tap to the second press
constexpr float doubleTapReach = 60;   // units of a canvas between the two taps
constexpr int mouse = -1;              // the mouse's Pointer::finger while no button is pressed

float PixelsPerUnit() {
  return std::min(float(Screen::Width()) / Canvas::area.x, float(Screen::Height()) / Canvas::area.y);
}

/// One finger, from going down to going up.
struct Press {
  Pointer pointer;
  Ref<SceneObject> hit;     // the topmost object under the finger
  Ref<SceneObject> object;  // whose controls get the events
  Ref<PointerTarget> dragger;
  bool inside = true, decided = false;
};

struct LastTap {
  Ref<SceneObject> object;
  Vec2 position{0};
  /// Seconds since the tap. A long frame counts as 0.1 s at most.
  float passed = doubleTapTime;
};

struct Events {
  bool enabled = true;
  LastTap lastTap;
  Ref<SceneObject> modal;
  std::vector<Press> presses;
  std::vector<UIHit> hits;
  Press hover{{.finger = mouse}, {}, {}, {}, false, false};

  SceneObject* TopAt(Vec2 position) {
    UIEvents::HitsAt(position, hits);
    SceneObject* top = hits.empty() ? nullptr : hits[0].object.Get();
    return top && (!UIEvents::Modal() || UIEvents::MayReach(*top)) ? top : nullptr;
  }
  void Begin(const Touch& touch);
  bool IsBlindTap(const Press& press) const;
  void LosePresses();
  void Continue(Press& press, const Touch& touch);
  void End(Press& press, bool click);
  void Hover();
};
Events& EventsState() { return State::Part<Events>(); }

template <class F>
void ForEachTarget(const SceneObject* object, F&& call) {
  if (!object) return;
  for (std::size_t i = 0; i < object->Behaviours().size(); ++i) {
    Behaviour* b = object->Behaviours()[i].get();
    if (!b->Alive() || !b->ActiveAndEnabled()) continue;
    if (auto* target = dynamic_cast<PointerTarget*>(b)) Guarded(target, [&] { call(*target); });
    if (!object->Alive()) return;
  }
}

/// Returns the object that handles presses on `object`: the object itself or a parent. Null if there is none.
SceneObject* ControlAbove(SceneObject* object) {
  for (; object; object = object->Parent()) {
    bool found = false;
    ForEachTarget(object, [&found](PointerTarget& t) { found |= t.HandlesPressesBelow(); });
    if (found) return object;
  }
  return nullptr;
}

void Send(const Press& press, void (PointerTarget::*event)(const Pointer&)) {
  ForEachTarget(press.object.Get(), [&](PointerTarget& t) { (t.*event)(press.pointer); });
}

/// Whether this is the second half of a double tap whose first half has opened or closed a screen. The player
/// hasn't yet seen what is now under the finger.
bool Events::IsBlindTap(const Press& press) const {
  return !hits[0].inWorld && press.object.Get() != lastTap.object.Get() && lastTap.passed < doubleTapTime &&
         glm::distance(press.pointer.position, lastTap.position) < doubleTapReach * PixelsPerUnit();
}

void Events::Begin(const Touch& touch) {
  Press press;
  press.pointer = {touch.finger, touch.position, {0, 0}, touch.position, nullptr};
  press.hit = TopAt(touch.position);
  if (!press.hit) return;
  if (hits[0].inWorld)
    press.pointer.camera = Camera::Main();
  else if (Canvas* canvas = Rect::Of(*press.hit)->GetCanvas())
    press.pointer.camera = canvas->GetCamera();
  press.object = ControlAbove(press.hit.Get());
  if (IsBlindTap(press)) press.object = nullptr;  // but the press can still become a drag
  // Also calls PointerDown of the scroll views that contain the object, as a touch stops a scrolling list.
  for (SceneObject* o = press.hit.Get(); o; o = o->Parent())
    ForEachTarget(o, [&](PointerTarget& t) {
      if (!t.HandlesPressesBelow()) t.PointerDown(press.pointer);
    });
  presses.push_back(press);
  Send(press, &PointerTarget::PointerEnter);
  Send(press, &PointerTarget::PointerDown);
}

void Events::LosePresses() {
  if (presses.empty()) return;
  for (const Press& press : std::exchange(presses, {})) {
    if (PointerTarget* dragger = press.dragger.Get())
      Guarded(dragger, [&] { dragger->DragEnded(press.pointer); });
    ForEachTarget(press.object.Get(), [](PointerTarget& t) { t.PointerLost(); });
  }
}

void Events::Continue(Press& press, const Touch& touch) {
  press.pointer.position = touch.position;
  press.pointer.movement = touch.movement;
  if (PointerTarget* dragger = press.dragger.Get()) {
    if (touch.movement != Vec2(0)) Guarded(dragger, [&] { dragger->Dragged(press.pointer); });
    return;
  }
  const Vec2 way = touch.position - press.pointer.pressedAt;
  if (!press.decided && glm::length(way) > dragFrom * PixelsPerUnit()) {
    press.decided = true;
    for (SceneObject* o = press.hit.Get(); o && !press.dragger; o = o->Parent())
      ForEachTarget(o, [&](PointerTarget& t) {
        if (!press.dragger && t.WantsDrag(way)) press.dragger = &t;
      });
    if (PointerTarget* dragger = press.dragger.Get()) {
      if (&dragger->Object() != press.object.Get()) {
        if (press.inside) Send(press, &PointerTarget::PointerExit);
        Send(press, &PointerTarget::PointerUp);
        press.object = nullptr;
      }
      Guarded(dragger, [&] {
        dragger->DragBegan(press.pointer);
        dragger->Dragged(press.pointer);
      });
      return;
    }
  }
  if (!press.object) return;
  const bool inside = ControlAbove(TopAt(touch.position)) == press.object.Get();
  if (inside != press.inside) {
    press.inside = inside;
    Send(press, inside ? &PointerTarget::PointerEnter : &PointerTarget::PointerExit);
  }
}

void Events::End(Press& press, bool click) {
  if (PointerTarget* dragger = press.dragger.Get())
    Guarded(dragger, [&] { dragger->DragEnded(press.pointer); });
  Send(press, &PointerTarget::PointerUp);
  if (click && press.inside && !press.dragger && press.object) {
    lastTap = {press.object, press.pointer.position, 0};
    Send(press, &PointerTarget::PointerClick);
  }
  if (press.inside) Send(press, &PointerTarget::PointerExit);
}

/// Highlights the control under the mouse.
void Events::Hover() {
  const Vec2 position = Input::MousePosition();
  if (position == hover.pointer.position || !Input::Touches().empty()) return;
  hover.pointer.position = position;
  SceneObject* object = ControlAbove(TopAt(position));
  if (object == hover.object.Get()) return;
  Send(hover, &PointerTarget::PointerExit);
  hover.object = object;
  Send(hover, &PointerTarget::PointerEnter);
}

class UIEventsRunner : public Behaviour {
 public:
  static void Describe(Description<UIEventsRunner>& d) { d.Base<Behaviour>().Order(-150); }
  void Update() override { UIEvents::Update(); }
};

}  // namespace

void UIEvents::Start() {
  struct Runner {
    Ref<SceneObject> object;
  };
  auto& runner = State::Part<Runner>().object;
  if (runner) return;
  runner = &World::Current().Make("UIEvents");
  World::Current().KeepForever(*runner);
  runner->Add<UIEventsRunner>();
}

bool UIEvents::Enabled() { return EventsState().enabled; }

void UIEvents::SetModal(SceneObject* object) { EventsState().modal = object; }

SceneObject* UIEvents::Modal() {
  SceneObject* modal = EventsState().modal.Get();
  return modal && modal->Active() ? modal : nullptr;
}

bool UIEvents::MayReach(const SceneObject& object) {
  const SceneObject* modal = Modal();
  return modal ? &object == modal || object.IsBelow(*modal) : Enabled();
}

void UIEvents::SetEnabled(bool on) {
  Events& now = EventsState();
  now.enabled = on;
  if (!on && !Modal()) now.LosePresses();
}

void UIEvents::Update() {
  Events& now = EventsState();
  now.lastTap.passed += Frame::UnscaledDelta();
  // Drops presses that are left over from a closed modal.
  if (!now.enabled && !Modal()) return now.LosePresses();
  for (const Touch& touch : Input::Touches()) {
    if (touch.phase == Touch::Phase::Began) {
      now.Begin(touch);
      continue;
    }
    // Works on a copy of the press, as a listener may clear `presses`.
    auto mine = [&touch](const Press& p) { return p.pointer.finger == touch.finger; };
    const auto found = std::find_if(now.presses.begin(), now.presses.end(), mine);
    if (found == now.presses.end()) continue;
    Press press = *found;
    now.Continue(press, touch);
    const bool over = touch.phase >= Touch::Phase::Ended;
    if (over) now.End(press, touch.phase == Touch::Phase::Ended);
    const auto again = std::find_if(now.presses.begin(), now.presses.end(), mine);
    if (again == now.presses.end()) continue;
    if (over)
      now.presses.erase(again);
    else
      *again = press;
  }
  now.Hover();
}

}  // namespace Engine
