// The state of touches, mouse and keys. It changes only at the start of a frame.
#pragma once
#include <span>
#include <string_view>

#include "engine/base/math.h"
#include "engine/describe/names.h"

namespace Engine {

/// On the desktop, the left mouse button acts as a finger. While Ctrl is held, a second finger mirrors it
/// across the middle of the screen.
struct Touch {
  enum class Phase { Began, Moved, Stationary, Ended, Canceled };
  int finger = 0;  // a number that stays the same until the finger is lifted
  Phase phase = Phase::Began;
  Vec2 position{0};  // in pixels from the lower left
  Vec2 movement{0};  // since the last frame
};

enum class Key {
  Other,
  Escape,
  Space,
  Enter,
  Ctrl,
  Left,
  Right,
  Up,
  Down,
  F1,
  F2,
  F3,
  F4,
  F5,
  F6,
  F7,
  F8,
  F9,
  F10,
  F11,
  F12
};
Enum<Key::Other, Key::F12> Names(Key);

struct InputEvent {
  enum class Kind {
    TouchDown,
    TouchMove,
    TouchUp,
    TouchCancel,
    KeyDown,
    KeyUp,
    MouseDown,
    MouseMove,
    MouseUp,
    Wheel
  };
  Kind kind;
  int which = 0;  // finger, key or mouse button (0 left, 1 right, 2 middle)
  Vec2 at{0};     // in pixels from the lower left. For Wheel: how far the wheel turned, up is positive
};

class Input {
 public:
  /// In the order in which they began. A lifted finger stays in the list for one frame.
  static std::span<const Touch> Touches();
  /// When this is off, only the first finger counts.
  static void SetMultiTouch(bool on);

  /// The back key of a phone counts as Escape.
  static bool Held(Key key);
  static bool WentDown(Key key);

  /// What was typed since the last frame, in UTF-8, with '\b' for each press of the backspace key.
  static std::string_view Typed();

  static bool MouseWentDown(int button);
  static Vec2 MousePosition();
  static Vec2 Wheel();

  /// Takes effect at the next Step. If a press and its release arrive together, the release waits for the
  /// Step after that, so that neither is missed.
  static void Take(const InputEvent& event);
  static void TakeTyped(std::string_view text);
  /// Called at the start of each frame.
  static void Step();
  /// Cancels all touches, and releases all keys and buttons.
  static void ReleaseAll();
};

}  // namespace Engine
