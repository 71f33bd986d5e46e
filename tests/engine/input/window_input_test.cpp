// How the events of a real window reach the game.
#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include "engine/app/app.h"
#include "engine/app/window.h"
#include "engine/input/input.h"
#include "engine/render/graphics.h"
#include "engine/system/clock.h"

namespace Engine {
namespace {

struct Pauses {
  void Take(bool paused) { pauses.push_back(paused); }
  std::vector<bool> pauses;
};

// Touches are in pixels from the lower left corner of this window of 270 x 480, but SDL counts from the upper
// left.
TEST(WindowInput, TurnsEventsOfTheWindowIntoTouchesAndPauses) {
  { const OffscreenGraphics driver(8, 8); }  // keeps the driver loaded: unloading it leaks
  Window window("test", 270, 480);
  Uint32 id = 0;
  while (!SDL_GetWindowFromID(id)) ++id;
  auto send = [id](Uint32 type, auto&& fill) {
    SDL_Event event{};
    event.type = type;
    event.common.timestamp = SDL_GetTicks();
    event.window.windowID = id;
    fill(event);
    SDL_PushEvent(&event);
  };
  auto frame = [&window] {
    window.TakeEvents();
    Input::Step();
  };
  auto button = [](SDL_Event& e) { e.button.button = SDL_BUTTON_LEFT, e.button.x = 135, e.button.y = 48; };
  // Newer versions of SDL focus a new window. A click just after that would only count as waking the window.
  frame();
  SDL_Delay(100);
  send(SDL_MOUSEBUTTONDOWN, button);
  send(SDL_KEYDOWN, [](SDL_Event& e) { e.key.keysym.sym = SDLK_ESCAPE; });
  frame();
  ASSERT_EQ(Input::Touches().size(), 1u);
  EXPECT_EQ(Input::Touches()[0].position, Vec2(135, 480 - 48));
  EXPECT_TRUE(Input::WentDown(Key::Escape));
  send(SDL_MOUSEMOTION, [](SDL_Event& e) { e.motion.x = 0, e.motion.y = 480; });
  frame();
  EXPECT_EQ(Input::Touches()[0].movement, Vec2(-135, -432));
  send(SDL_MOUSEBUTTONUP, button);
  frame();
  EXPECT_EQ(Input::Touches()[0].phase, Touch::Phase::Ended);

  // Touches come in fractions of the window. The mouse click that SDL adds is no second finger.
  send(SDL_FINGERDOWN, [](SDL_Event& e) { e.tfinger.x = 0.5f, e.tfinger.y = 0.25f, e.tfinger.fingerId = 7; });
  send(SDL_MOUSEBUTTONDOWN, [&](SDL_Event& e) { button(e), e.button.which = SDL_TOUCH_MOUSEID; });
  frame();
  ASSERT_EQ(Input::Touches().size(), 1u);
  EXPECT_EQ(Input::Touches()[0].position, Vec2(135, 360));

  // Resizing cancels touches, or the aim would jump when a key tiles the window.
  send(SDL_WINDOWEVENT, [](SDL_Event& e) { e.window.event = SDL_WINDOWEVENT_SIZE_CHANGED; });
  frame();
  EXPECT_EQ(Input::Touches()[0].phase, Touch::Phase::Canceled);

  // The click that brings the window back does nothing else.
  send(SDL_WINDOWEVENT, [](SDL_Event& e) { e.window.event = SDL_WINDOWEVENT_FOCUS_LOST; });
  frame();
  for (const std::size_t touches : {0u, 1u}) {
    send(SDL_MOUSEBUTTONDOWN, button);
    frame();
    EXPECT_EQ(Input::Touches().size(), touches) << "only the second click counts";
    send(SDL_MOUSEBUTTONUP, button);
    frame();
  }

  // A tap that brings the window back does nothing else either, though SDL also reports it as a click.
  send(SDL_WINDOWEVENT, [](SDL_Event& e) { e.window.event = SDL_WINDOWEVENT_FOCUS_LOST; });
  frame();
  for (const std::size_t touches : {0u, 1u}) {
    send(SDL_MOUSEBUTTONDOWN, [&](SDL_Event& e) { button(e), e.button.which = SDL_TOUCH_MOUSEID; });
    send(SDL_FINGERDOWN, [](SDL_Event& e) { e.tfinger.fingerId = 7; });
    frame();
    EXPECT_EQ(Input::Touches().size(), touches) << "only the second tap counts";
    send(SDL_FINGERUP, [](SDL_Event& e) { e.tfinger.fingerId = 7; });
    frame();
  }

  // No event reports that the device has slept, but it counts as a pause, and cancels touches.
  Pauses seen;
  App::OnPause().Add(Listen<&Pauses::Take>(&seen));
  send(SDL_MOUSEBUTTONDOWN, button);
  frame();
  EXPECT_TRUE(seen.pauses.empty());
  Clock::SetDeviceError(0, /*bootMilliseconds=*/3'600'000);  // as after an hour of sleep
  frame();
  EXPECT_EQ(seen.pauses, std::vector({true, false}));
  EXPECT_EQ(Input::Touches()[0].phase, Touch::Phase::Canceled);
}

}  // namespace
}  // namespace Engine
