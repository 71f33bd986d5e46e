/*
 * Translates SDL events into InputEvents for Input::Take, and typed text for Input::TakeTyped.
 * Positions become screen pixels counted from the lower left. SDL can report one action both as a
 * touch and as a mouse event, so the copy is dropped and the action counts once.
 */
#include "engine/input/window_input.h"

#include <SDL2/SDL.h>

#include "engine/input/input.h"
#include "engine/render/screen.h"

namespace Engine {

namespace {

using Kind = InputEvent::Kind;

Key KeyOf(SDL_Keycode code) {
  // SDL numbers F1 to F12 consecutively, so the distance from F1 carries over: SDLK_F3 is 2 above
  // SDLK_F1 and becomes Key::F1 + 2. This needs Key to list its function keys in the same order,
  // without gaps.
  if (code >= SDLK_F1 && code <= SDLK_F12)
    return static_cast<Key>(static_cast<int>(Key::F1) + static_cast<int>(code - SDLK_F1));
  switch (code) {
    case SDLK_ESCAPE:
    // Android's back button, which thus acts like Escape.
    case SDLK_AC_BACK: return Key::Escape;
    case SDLK_SPACE: return Key::Space;
    case SDLK_RETURN:
    case SDLK_KP_ENTER: return Key::Enter;
    case SDLK_LCTRL:
    case SDLK_RCTRL: return Key::Ctrl;
    case SDLK_LEFT: return Key::Left;
    case SDLK_RIGHT: return Key::Right;
    case SDLK_UP: return Key::Up;
    case SDLK_DOWN: return Key::Down;
    default: return Key::Other;
  }
}

/// Converts a position in a window to pixels from the lower left. SDL counts from the upper left, and not
/// always in pixels.
Vec2 ToPixels(std::uint32_t window, float x, float y) {
  int width = 0, height = 0;
  if (SDL_Window* w = SDL_GetWindowFromID(window)) SDL_GetWindowSize(w, &width, &height);
  // An unknown window ID leaves both sizes at 0, and the division below needs them positive.
  if (width <= 0 || height <= 0) return {0, 0};
  // In a window 400 high on a screen 800 high, y = 100 becomes (1 - 0.25) * 800 = 600.
  return {x / float(width) * float(Screen::Width()), (1 - y / float(height)) * float(Screen::Height())};
}

int ButtonOf(std::uint8_t button) {
  return button == SDL_BUTTON_LEFT ? 0 : button == SDL_BUTTON_RIGHT ? 1 : button == SDL_BUTTON_MIDDLE ? 2 : 3;
}

}  // namespace

void TakeInput(const SDL_Event& e) {
  switch (e.type) {
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: {
      if (e.tfinger.touchId == SDL_MOUSE_TOUCHID) return;  // a copy of a mouse event
      // SDL's y counts from the top, and ours from the bottom.
      const Vec2 at(e.tfinger.x * float(Screen::Width()), (1 - e.tfinger.y) * float(Screen::Height()));
      const Kind kind = e.type == SDL_FINGERDOWN ? Kind::TouchDown
                        : e.type == SDL_FINGERUP ? Kind::TouchUp
                                                 : Kind::TouchMove;
      return Input::Take({kind, static_cast<int>(e.tfinger.fingerId), at});
    }
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
      if (e.button.which == SDL_TOUCH_MOUSEID) return;  // a copy of a touch
      return Input::Take({e.type == SDL_MOUSEBUTTONDOWN ? Kind::MouseDown : Kind::MouseUp,
                          ButtonOf(e.button.button),
                          ToPixels(e.button.windowID, float(e.button.x), float(e.button.y))});
    case SDL_MOUSEMOTION:
      if (e.motion.which == SDL_TOUCH_MOUSEID) return;
      return Input::Take(
          {Kind::MouseMove, 0, ToPixels(e.motion.windowID, float(e.motion.x), float(e.motion.y))});
    // The position holds the scrolled amounts here, not a place on the screen.
    case SDL_MOUSEWHEEL: return Input::Take({Kind::Wheel, 0, {e.wheel.preciseX, e.wheel.preciseY}});
    case SDL_TEXTINPUT: return Input::TakeTyped(e.text.text);
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      // SDL sends no text event for backspace, so it joins the typed text here. This precedes the
      // repeat check, so a held key sends it repeatedly.
      if (e.type == SDL_KEYDOWN && e.key.keysym.sym == SDLK_BACKSPACE) Input::TakeTyped("\b");
      if (e.key.repeat) return;
      return Input::Take({e.type == SDL_KEYDOWN ? Kind::KeyDown : Kind::KeyUp,
                          static_cast<int>(KeyOf(e.key.keysym.sym)),
                          {}});
    default: return;
  }
}

}  // namespace Engine
