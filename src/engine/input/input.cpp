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
constexpr std::size_t keyCount = static_cast<std::size_t>(Key::F12) + 1, buttonCount = 3;
constexpr int mouseFinger = 1000, mirrorFinger = 1001;

template <std::size_t N>
struct ButtonStates {
  std::bitset<N> held, wentDown;
  void Set(std::size_t which, bool on) {
    if (on) wentDown[which] = true;
    held[which] = on;
  }
  void BeginFrame() { wentDown.reset(); }
};

struct Inputs {
  std::vector<InputEvent> pendingEvents;  // for the next Input::Step
  // The InputDevice and number of each key, button and finger that has changed in this frame.
  std::vector<std::pair<int, int>> changedInThisFrame;
  std::vector<Touch> touches;
  ButtonStates<keyCount> keyboard;
  ButtonStates<buttonCount> mouse;
  Vec2 mousePosition{0}, wheel{0};
  std::string typed, typedNext;  // what Typed() returns now, and in the next frame
  bool multiTouch = true;
  // The mouse and Ctrl as last reported by the window, to simulate fingers (see MoveMouseFingers).
  bool isLeftButtonDown = false, hasMirrorFinger = false, isCtrlDown = false;
  Vec2 mousePixel{0};

  Touch* Find(int finger) {
    auto found = std::find_if(touches.begin(), touches.end(),
                              [finger](auto& touch) { return touch.finger == finger; });
    return found == touches.end() ? nullptr : &*found;
  }
  void BeginFrame();
  void Apply(const InputEvent& event);
  void MoveMouseFingers(const InputEvent& event);
  void ForgetMouseFingers() { isLeftButtonDown = isCtrlDown = hasMirrorFinger = false; }
};
Inputs& InputState() { return State::Get<Inputs>(); }

enum InputDevice { Fingers, Keyboard, Mouse };
InputDevice DeviceOf(Kind kind) {
  return kind <= Kind::TouchCancel ? Fingers : kind <= Kind::KeyUp ? Keyboard : Mouse;
}
bool IsPressOrRelease(Kind kind) {
  return kind != Kind::TouchMove && kind != Kind::MouseMove && kind != Kind::Wheel;
}

/// Forgets all that was only true for the last frame, such as lifted fingers, movements and typed text.
void Inputs::BeginFrame() {
  // Drops touches in Phase::Ended and Phase::Canceled.
  std::erase_if(touches, [](const Touch& touch) { return touch.phase >= Touch::Phase::Ended; });
  for (Touch& touch : touches) {
    touch.phase = Touch::Phase::Stationary;
    touch.movement = {0, 0};
  }
  keyboard.BeginFrame();
  mouse.BeginFrame();
  wheel = {0, 0};
  changedInThisFrame.clear();
  typed.swap(typedNext);  // text that has arrived since the last frame belongs to this one
  typedNext.clear();
}

/// Changes the state of the touches, keys and mouse as the event says.
void Inputs::Apply(const InputEvent& event) {
  const auto which = static_cast<std::size_t>(event.which);
  switch (event.kind) {
    case Kind::TouchDown:
      if (Find(event.which) || (!multiTouch && !touches.empty())) return;
      touches.push_back({event.which, Touch::Phase::Began, event.at, /*movement=*/{0, 0}});
      return;
    case Kind::TouchMove:
    case Kind::TouchUp:
    case Kind::TouchCancel:
      if (Touch* touch = Find(event.which)) {
        touch->movement += event.at - touch->position;
        touch->position = event.at;
        touch->phase = event.kind == Kind::TouchUp       ? Touch::Phase::Ended
                       : event.kind == Kind::TouchCancel ? Touch::Phase::Canceled
                       : touch->movement != Vec2(0)      ? Touch::Phase::Moved
                                                         : Touch::Phase::Stationary;
      }
      return;
    case Kind::KeyDown:
    case Kind::KeyUp:
      if (which < keyCount) keyboard.Set(which, event.kind == Kind::KeyDown);
      return;
    case Kind::MouseDown:
    case Kind::MouseUp:
      if (which < buttonCount) mouse.Set(which, event.kind == Kind::MouseDown);
      mousePosition = event.at;
      return;
    case Kind::MouseMove: mousePosition = event.at; return;
    case Kind::Wheel: wheel += event.at; return;
  }
}

/// Called for each event of the mouse or a key. Simulates a finger with the left mouse button, and a second,
/// mirrored one while Ctrl is held.
void Inputs::MoveMouseFingers(const InputEvent& event) {
  constexpr int ctrlKey = static_cast<int>(Key::Ctrl), leftButton = 0;
  const bool wasLeftButtonDown = isLeftButtonDown, hadMirrorFinger = hasMirrorFinger;
  switch (event.kind) {
    case Kind::KeyDown:
    case Kind::KeyUp:
      if (event.which != ctrlKey) return;
      isCtrlDown = event.kind == Kind::KeyDown;
      break;
    case Kind::MouseDown:
    case Kind::MouseUp:
      if (event.which == leftButton) isLeftButtonDown = event.kind == Kind::MouseDown;
      mousePixel = event.at;
      break;
    case Kind::MouseMove: mousePixel = event.at; break;
    default: break;
  }
  hasMirrorFinger = isLeftButtonDown && isCtrlDown;
  // Puts the finger down, moves it or lifts it.
  auto reportFinger = [this](bool wasDown, bool isDown, int finger, Vec2 position) {
    if (!wasDown && !isDown) return;
    const Kind kind = !wasDown ? Kind::TouchDown : isDown ? Kind::TouchMove : Kind::TouchUp;
    pendingEvents.push_back({kind, finger, position});
  };
  reportFinger(wasLeftButtonDown, isLeftButtonDown, mouseFinger, mousePixel);
  reportFinger(hadMirrorFinger, hasMirrorFinger, mirrorFinger,
               Vec2(Screen::Width(), Screen::Height()) - mousePixel);
}

}  // namespace

void Input::Take(const InputEvent& event) {
  Inputs& inputs = InputState();
  InputScript::RecordEvent(event);
  inputs.pendingEvents.push_back(event);
  if (DeviceOf(event.kind) != Fingers) inputs.MoveMouseFingers(event);
}

void Input::TakeTyped(std::string_view text) { InputState().typedNext += text; }
std::string_view Input::Typed() { return InputState().typed; }

void Input::Step() {
  Inputs& inputs = InputState();
  inputs.BeginFrame();
  InputScript::PlayFrame();
  auto& pendingEvents = inputs.pendingEvents;
  auto& changed = inputs.changedInThisFrame;
  std::size_t keptCount = 0;
  for (std::size_t i = 0; i < pendingEvents.size(); ++i) {
    const InputEvent event = pendingEvents[i];
    const std::pair<int, int> source{DeviceOf(event.kind), event.which};
    // After a key, button or finger has gone down or up, its later events wait for the next frame. So the
    // game sees each press, even if the release arrives in the same frame.
    const bool mustWait = std::find(changed.begin(), changed.end(), source) != changed.end();
    if (mustWait) {
      pendingEvents[keptCount++] = event;
      continue;
    }
    if (IsPressOrRelease(event.kind)) changed.push_back(source);
    inputs.Apply(event);
  }
  pendingEvents.resize(keptCount);
}

void Input::ReleaseAll() {
  Inputs& inputs = InputState();
  inputs.pendingEvents.clear();
  inputs.ForgetMouseFingers();  // the fingers that the left mouse button simulates
  for (const Touch& touch : inputs.touches)
    inputs.pendingEvents.push_back({Kind::TouchCancel, touch.finger, touch.position});
  for (std::size_t i = 0; i < keyCount; ++i)
    if (inputs.keyboard.held[i]) inputs.pendingEvents.push_back({Kind::KeyUp, static_cast<int>(i), {}});
  for (std::size_t i = 0; i < buttonCount; ++i)
    if (inputs.mouse.held[i])
      inputs.pendingEvents.push_back({Kind::MouseUp, static_cast<int>(i), inputs.mousePosition});
}

std::span<const Touch> Input::Touches() { return InputState().touches; }

void Input::SetMultiTouch(bool on) {
  Inputs& inputs = InputState();
  inputs.multiTouch = on;
  if (on) return;
  for (std::size_t i = 1; i < inputs.touches.size(); ++i)
    inputs.pendingEvents.push_back({Kind::TouchCancel, inputs.touches[i].finger, inputs.touches[i].position});
}

bool Input::Held(Key key) { return InputState().keyboard.held[static_cast<std::size_t>(key)]; }
bool Input::WentDown(Key key) { return InputState().keyboard.wentDown[static_cast<std::size_t>(key)]; }

bool Input::MouseWentDown(int button) {
  return InputState().mouse.wentDown[static_cast<std::size_t>(button)];
}
Vec2 Input::MousePosition() { return InputState().mousePosition; }
Vec2 Input::Wheel() { return InputState().wheel; }

}  // namespace Engine
