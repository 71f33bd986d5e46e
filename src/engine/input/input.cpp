#include "engine/input/input.h"

#include <algorithm>
#include <bitset>
#include <string>
#include <vector>

#include "engine/base/state.h"
#include "engine/input/input_script.h"
#include "engine/render/screen.h"

namespace Engine {

namespace {

using Kind = InputEvent::Kind;
constexpr std::size_t keys = static_cast<std::size_t>(Key::F12) + 1, buttons = 3;
constexpr int mouseFinger = 1000, mirrorFinger = 1001;

template <std::size_t N>
struct Switches {
  std::bitset<N> held, down;
  void Set(std::size_t which, bool on) {
    if (on) down[which] = true;
    held[which] = on;
  }
  void Begin() { down.reset(); }
};

struct Inputs {
  std::vector<InputEvent> waiting;
  // The Device and number of each key, button and finger that has changed in this frame.
  std::vector<std::pair<int, int>> changed;
  std::vector<Touch> touches;
  Switches<keys> keyboard;
  Switches<buttons> mouse;
  Vec2 mousePosition{0}, wheel{0};
  std::string typed, typedNext;
  bool multiTouch = true;
  // The mouse and Ctrl as last reported by the window, to simulate fingers.
  bool pressed = false, mirrored = false, ctrl = false;
  Vec2 pointer{0};

  Touch* Find(int finger) {
    auto found =
        std::find_if(touches.begin(), touches.end(), [finger](auto& t) { return t.finger == finger; });
    return found == touches.end() ? nullptr : &*found;
  }
  void Begin();
  void Apply(const InputEvent& event);
  void MoveMouseFingers(const InputEvent& event);
};
Inputs& InputState() { return State::Get<Inputs>(); }

enum Device { Fingers, Keyboard, Mouse };
Device DeviceOf(Kind kind) {
  return kind <= Kind::TouchCancel ? Fingers : kind <= Kind::KeyUp ? Keyboard : Mouse;
}
bool ChangesState(Kind kind) {
  return kind != Kind::TouchMove && kind != Kind::MouseMove && kind != Kind::Wheel;
}

void Inputs::Begin() {
  std::erase_if(touches, [](const Touch& t) { return t.phase >= Touch::Phase::Ended; });
  for (Touch& t : touches) {
    t.phase = Touch::Phase::Stationary;
    t.movement = {0, 0};
  }
  keyboard.Begin();
  mouse.Begin();
  wheel = {0, 0};
  changed.clear();
  typed.swap(typedNext);
  typedNext.clear();
}

void Inputs::Apply(const InputEvent& event) {
  const auto which = static_cast<std::size_t>(event.which);
  switch (event.kind) {
    case Kind::TouchDown:
      if (Find(event.which) || (!multiTouch && !touches.empty())) return;
      touches.push_back({event.which, Touch::Phase::Began, event.at, {0, 0}});
      return;
    case Kind::TouchMove:
    case Kind::TouchUp:
    case Kind::TouchCancel:
      if (Touch* t = Find(event.which)) {
        t->movement += event.at - t->position;
        t->position = event.at;
        t->phase = event.kind == Kind::TouchUp       ? Touch::Phase::Ended
                   : event.kind == Kind::TouchCancel ? Touch::Phase::Canceled
                   : t->movement != Vec2(0)          ? Touch::Phase::Moved
                                                     : Touch::Phase::Stationary;
      }
      return;
    case Kind::KeyDown:
    case Kind::KeyUp:
      if (which < keys) keyboard.Set(which, event.kind == Kind::KeyDown);
      return;
    case Kind::MouseDown:
    case Kind::MouseUp:
      if (which < buttons) mouse.Set(which, event.kind == Kind::MouseDown);
      mousePosition = event.at;
      return;
    case Kind::MouseMove: mousePosition = event.at; return;
    case Kind::Wheel: wheel += event.at; return;
  }
}

/// Simulates a finger with the left mouse button, and a second, mirrored one while Ctrl is held.
void Inputs::MoveMouseFingers(const InputEvent& event) {
  const bool isKey = DeviceOf(event.kind) == Keyboard;
  if (isKey && event.which != static_cast<int>(Key::Ctrl)) return;
  if (isKey) ctrl = event.kind == Kind::KeyDown;
  if (!isKey && event.kind != Kind::Wheel) pointer = event.at;
  const bool wasPressed = pressed, wasMirrored = mirrored;
  if (event.which == 0 && event.kind == Kind::MouseDown) pressed = true;
  if (event.which == 0 && event.kind == Kind::MouseUp) pressed = false;
  mirrored = pressed && ctrl;
  auto tell = [this](bool was, bool is, int finger, Vec2 at) {
    if (was || is)
      waiting.push_back({!was ? Kind::TouchDown : is ? Kind::TouchMove : Kind::TouchUp, finger, at});
  };
  tell(wasPressed, pressed, mouseFinger, pointer);
  tell(wasMirrored, mirrored, mirrorFinger, Vec2(Screen::Width(), Screen::Height()) - pointer);
}

}  // namespace

void Input::Take(const InputEvent& event) {
  Inputs& now = InputState();
  InputScript::RecordEvent(event);
  now.waiting.push_back(event);
  if (DeviceOf(event.kind) != Fingers) now.MoveMouseFingers(event);
}

void Input::TakeTyped(std::string_view text) { InputState().typedNext += text; }
std::string_view Input::Typed() { return InputState().typed; }

void Input::Step() {
  Inputs& now = InputState();
  now.Begin();
  InputScript::Play();
  auto& waiting = now.waiting;
  std::size_t kept = 0;
  for (std::size_t i = 0; i < waiting.size(); ++i) {
    const InputEvent event = waiting[i];
    const std::pair<int, int> source{DeviceOf(event.kind), event.which};
    if (std::find(now.changed.begin(), now.changed.end(), source) != now.changed.end()) {
      waiting[kept++] = event;
      continue;
    }
    if (ChangesState(event.kind)) now.changed.push_back(source);
    now.Apply(event);
  }
  waiting.resize(kept);
}

void Input::LetGo() {
  Inputs& now = InputState();
  now.waiting.clear();
  now.pressed = now.mirrored = now.ctrl = false;
  for (const Touch& t : now.touches) now.waiting.push_back({Kind::TouchCancel, t.finger, t.position});
  for (std::size_t i = 0; i < keys; ++i)
    if (now.keyboard.held[i]) now.waiting.push_back({Kind::KeyUp, static_cast<int>(i), {}});
  for (std::size_t i = 0; i < buttons; ++i)
    if (now.mouse.held[i]) now.waiting.push_back({Kind::MouseUp, static_cast<int>(i), now.mousePosition});
}

std::span<const Touch> Input::Touches() { return InputState().touches; }

void Input::SetMultiTouch(bool on) {
  Inputs& now = InputState();
  now.multiTouch = on;
  if (on) return;
  for (std::size_t i = 1; i < now.touches.size(); ++i)
    now.waiting.push_back({Kind::TouchCancel, now.touches[i].finger, now.touches[i].position});
}

bool Input::Held(Key key) { return InputState().keyboard.held[static_cast<std::size_t>(key)]; }
bool Input::WentDown(Key key) { return InputState().keyboard.down[static_cast<std::size_t>(key)]; }

bool Input::MouseWentDown(int button) { return InputState().mouse.down[static_cast<std::size_t>(button)]; }
Vec2 Input::MousePosition() { return InputState().mousePosition; }
Vec2 Input::Wheel() { return InputState().wheel; }

}  // namespace Engine
