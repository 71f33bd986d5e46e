#include "engine/app/window.h"

#include <SDL2/SDL.h>

#include <limits>
#include <stdexcept>

#include "engine/app/app.h"
#include "engine/input/input.h"
#include "engine/input/window_input.h"
#include "engine/render/screen.h"
#include "engine/system/clock.h"

namespace Engine {

namespace {

constexpr int designWidth = 1080, designHeight = 1920;
constexpr float fractionOfDesktop = 0.9f;
constexpr int longestEventWait = 200;           // ms between checks for SIGINT and SIGTERM
constexpr double shortestDeviceSleep = 10;      // seconds; a longer sleep of the device counts as a pause
constexpr std::uint32_t ignoreClicksTime = 50;  // ms after gaining focus, during which clicks are ignored
/// The SDL hint or environment variable with the height in pixels that a phone's notch hides. SDL 2 doesn't
/// know this height.
constexpr const char* notchHint = "PUFFLEWICK_NOTCH";

SDL_Window* windowLeftOpen = nullptr;  // for the next Window, see Window::LeaveToNextWindow

[[noreturn]] void Fail(const char* action) {
  throw std::runtime_error(std::string(action) + ": " + SDL_GetError());
}

void SetInBackground(bool inBackground) {
  if (inBackground) Input::ReleaseAll();
  App::SetPaused(inBackground);
}

/// Returns a value that grows only while the device sleeps, as SecondsSinceStart() stops then.
double SecondsAsleep() {
  return static_cast<double>(Clock::BootMilliseconds()) / 1000 - Clock::SecondsSinceStart();
}

/// Turns vertical sync on or off. Turn it off when other windows may cover this one, as some desktops would
/// delay each frame by up to a second.
void SetVerticalSync(bool on) { SDL_GL_SetSwapInterval(on ? 1 : 0); }

/// Asks the desktop whether the left mouse button is held.
bool IsButtonHeld() { return SDL_GetGlobalMouseState(nullptr, nullptr) & SDL_BUTTON_LMASK; }

/// Whether the events that SDL has seen say that the left mouse button is held.
bool SdlBelievesButtonIsHeld() { return SDL_GetMouseState(nullptr, nullptr) & SDL_BUTTON_LMASK; }

/// Whether a mouse button or finger goes down. Ignores the click that SDL also sends for each tap.
bool IsPress(const SDL_Event& event) {
  return event.type == SDL_FINGERDOWN ||
         (event.type == SDL_MOUSEBUTTONDOWN && event.button.which != SDL_TOUCH_MOUSEID);
}

void SetIcon(SDL_Window* window, const Bitmap& icon) {
  std::vector<Rgba> pixels;
  for (int y = icon.height; y-- > 0;)  // SDL's rows go from the top down
    pixels.insert(pixels.end(), icon.Row(y), icon.Row(y) + icon.width);
  SDL_Surface* surface =
      SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), icon.width, icon.height, 8 * sizeof(Rgba),
                                         icon.width * int(sizeof(Rgba)), SDL_PIXELFORMAT_RGBA32);
  SDL_SetWindowIcon(window, surface);
  SDL_FreeSurface(surface);
}

struct WindowPlacement {
  int left = SDL_WINDOWPOS_CENTERED, top = SDL_WINDOWPOS_CENTERED;
  int width = 0, height = 0;
};

/// Returns the place and size of an upright window that fits the desktop.
WindowPlacement FitToDesktop() {
  SDL_Rect freeArea{0, 0, designWidth, designHeight};
  const bool isDesktopKnown = SDL_GetDisplayUsableBounds(0, &freeArea) == 0;
  WindowPlacement placement;
  placement.height = std::min(designHeight, int(float(freeArea.h) * fractionOfDesktop));
  placement.width = placement.height * designWidth / designHeight;
  if (isDesktopKnown) {
    // SDL would centre the window on the whole display, with its lower edge behind a panel. This places it
    // above the middle, as the title bar will push it down.
    placement.left = freeArea.x + (freeArea.w - placement.width) / 2;
    placement.top = freeArea.y + (freeArea.h - placement.height) / 4;
  }
  return placement;
}

}  // namespace

// Overrides SDL's environment variable for the video driver, which some desktops set.
void Window::Hide() { SDL_SetHintWithPriority(SDL_HINT_VIDEODRIVER, "offscreen", SDL_HINT_OVERRIDE); }

Window::Window(const std::string& title, int width, int height, const Bitmap& icon)
    : secondsAsleep(SecondsAsleep()) {
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
  if (!windowLeftOpen && SDL_InitSubSystem(SDL_INIT_VIDEO)) Fail("no display");
  // If there is no display, SDL uses a driver that shows nothing.
  const std::string_view driver = SDL_GetCurrentVideoDriver();
  if ((driver == "offscreen" || driver == "dummy") && !SDL_GetHint(SDL_HINT_VIDEODRIVER)) {
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    throw std::runtime_error(
        "no display for the window. To run without a display, use --offscreen or --headless");
  }
  const WindowPlacement placement =
      width && height ? WindowPlacement{.width = width, .height = height} : FitToDesktop();
  Graphics::SetContextAttributes();
  SDL_FlushEvents(SDL_FIRSTEVENT, SDL_LASTEVENT);  // of an earlier window
  window = windowLeftOpen;
  windowLeftOpen = nullptr;
  if (!window)
    window = SDL_CreateWindow(title.c_str(), placement.left, placement.top, placement.width, placement.height,
                              SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
  if (!window) Fail("can't open a window");
  if (icon.width) SetIcon(window, icon);
  context = SDL_GL_CreateContext(window);
  if (!context) Fail("can't start OpenGL ES 3.0");
  SetVerticalSync(SDL_GetWindowFlags(window) & SDL_WINDOW_INPUT_FOCUS);
  graphics.emplace(driver == "offscreen" ? Graphics::Quality::Full : Graphics::Quality::AsInWindow);
  if (App::DebugBuild()) viewer.emplace(window, context);
  UpdateScreenSize();
}

Window::~Window() {
  viewer.reset();
  graphics.reset();
  SDL_GL_DeleteContext(context);
  if (window == windowLeftOpen) return;  // the next Window uses it
  SDL_DestroyWindow(window);
  SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

void Window::UpdateScreenSize() {
  int width = 0, height = 0;
  SDL_GL_GetDrawableSize(window, &width, &height);
  Screen::SetSize(width, height);
  if (const char* notch = SDL_GetHint(notchHint))
    Screen::SetSafeArea({0, 0, float(width), float(height - std::clamp(std::atoi(notch), 0, height))});
}

/// Whether the device has slept since the last call. Desktops send no event for that.
bool Window::HasSleptSinceLastCall() {
  const double before = secondsAsleep;
  secondsAsleep = SecondsAsleep();
  return secondsAsleep - before > shortestDeviceSleep;
}

void Window::TakeEvents() {
  if (HasSleptSinceLastCall() && !App::Paused()) {
    // The sleep is over, but the listeners of App::OnPause must still learn of it.
    SetInBackground(true);
    SetInBackground(false);
  }
  // With null, SDL only waits, and leaves the event to the loop below.
  if (App::Paused() && !SDL_WaitEventTimeout(nullptr, longestEventWait)) return;
  SDL_Event event;
  while (SDL_PollEvent(&event)) HandleEvent(event);
  if (sdlSkipsNextPress) ReportSkippedPress();
}

void Window::HandleEvent(const SDL_Event& event) {
  if (viewer && viewer->HandleEvent(event)) return;  // for the developers' object viewer
  if (IsPress(event)) {
    const bool onlyActivatesWindow = event.common.timestamp <= ignoreClicksUntil;
    ignoreClicksUntil = 0;            // the next press counts
    if (onlyActivatesWindow) return;  // in the game, it would shoot a bubble
  }
  switch (event.type) {
    case SDL_QUIT: return App::Quit();
    case SDL_APP_DIDENTERBACKGROUND: return SetInBackground(true);
    case SDL_APP_DIDENTERFOREGROUND: return SetInBackground(false);
    case SDL_WINDOWEVENT: return HandleWindowEvent(event);
    default: return TakeInput(event);
  }
}

/// Reacts when the window is hidden, shown or resized, and when it gains or loses the keyboard focus.
void Window::HandleWindowEvent(const SDL_Event& event) {
  switch (event.window.event) {
    case SDL_WINDOWEVENT_MINIMIZED:
    case SDL_WINDOWEVENT_HIDDEN: SetInBackground(true); break;
    case SDL_WINDOWEVENT_RESTORED:
    case SDL_WINDOWEVENT_SHOWN: SetInBackground(false); break;
    case SDL_WINDOWEVENT_FOCUS_GAINED:
      // For a moment, clicks don't count, as they may only activate the window.
      ignoreClicksUntil = event.common.timestamp + ignoreClicksTime;
      SetVerticalSync(true);
      App::OnFocus()(true);
      // SDL may have missed a release of the mouse button while the window was minimised.
      sdlSkipsNextPress = SdlBelievesButtonIsHeld() && !IsButtonHeld();
      break;
    case SDL_WINDOWEVENT_FOCUS_LOST:
      ignoreClicksUntil = std::numeric_limits<std::uint32_t>::max();  // until the window has the focus
      SetVerticalSync(false);  // some desktops would hold up the frames of a covered window
      Input::ReleaseAll();     // the system may not report when the button is released
      App::OnFocus()(false);
      break;
    case SDL_WINDOWEVENT_SIZE_CHANGED:
      Input::ReleaseAll();  // what was under the finger has moved
      UpdateScreenSize();
      break;
    default: break;
  }
}

/// Called in each frame after SDL has missed a release of the mouse button. SDL believes that the button is
/// still held, and skips the next press. So this function reports that press in place of SDL.
void Window::ReportSkippedPress() {
  const bool isPressedInWindow = IsButtonHeld() && SDL_GetMouseFocus() == window;
  if (isPressedInWindow) {
    PushPress();
    sdlSkipsNextPress = false;
  } else {
    // The press has yet to come. If SDL has noticed the release by now, it will report the press itself.
    sdlSkipsNextPress = SdlBelievesButtonIsHeld();
  }
}

/// Adds a press of the left mouse button to SDL's events. TakeEvents will handle it like any other press.
void Window::PushPress() {
  SDL_Event press{};
  press.type = SDL_MOUSEBUTTONDOWN;
  press.button.windowID = SDL_GetWindowID(window);
  press.button.button = SDL_BUTTON_LEFT;
  SDL_GetMouseState(&press.button.x, &press.button.y);
  SDL_PushEvent(&press);
}

void Window::Present() {
  if (viewer) viewer->Draw();
  SDL_GL_SwapWindow(window);
}

void Window::LeaveToNextWindow() { windowLeftOpen = window; }

}  // namespace Engine
