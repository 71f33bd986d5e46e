// The window on the desktop, or the whole screen of a phone.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "engine/app/object_viewer.h"
#include "engine/render/bitmap.h"
#include "engine/render/graphics.h"

struct SDL_Window;

namespace Engine {

class Window {
 public:
  /// Makes later windows invisible. They need no display, and are only used for screenshots.
  static void Hide();
  /// With a size of 0, the window is made to fit the desktop. The icon should be square, and large enough for
  /// the desktop's taskbar or dock. Throws when there is no display.
  Window(const std::string& title, int width, int height, const Bitmap& icon = {});
  ~Window();
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;

  /// Passes the window's events to App, Input and Screen. While paused, waits up to 0.2 s for an event.
  void TakeEvents();
  /// Shows the finished frame, with the viewer on top when that is open.
  void Present();
  /// Lets the next Window reuse the window on the screen, so that nothing flickers.
  void LeaveToNextWindow();

  /// Null except in debug builds.
  ObjectViewer* Viewer() { return viewer ? &*viewer : nullptr; }

 private:
  void UpdateScreenSize();
  void HandleEvent(const SDL_Event& event);
  void HandleWindowEvent(const SDL_Event& event);
  void ReportSkippedPress();
  void PushPress();
  bool HasSleptSinceLastCall();

  SDL_Window* window = nullptr;
  void* context = nullptr;
  double secondsAsleep;            // the value of SecondsAsleep() at the last call of TakeEvents
  bool sdlSkipsNextPress = false;  // as it has missed a release, see ReportSkippedPress
  /// In ms. A press before this time only brings the window to the front.
  std::uint32_t ignoreClicksUntil = 0;
  std::optional<Graphics> graphics;
  std::optional<ObjectViewer> viewer;
};

}  // namespace Engine
