// The window on the desktop, or the whole screen of a phone.
#pragma once
#include <cstdint>
#include <optional>
#include <string>

#include "engine/app/object_viewer.h"
#include "engine/render/graphics.h"

struct SDL_Window;

namespace Engine {

class Window {
 public:
  /// Before one is made: it will be seen in pictures alone, and needs no display.
  static void Hide();
  /// As high as the desktop has room for when the size is 0. Throws when there is no display.
  Window(const std::string& title, int width, int height);
  ~Window();
  Window(const Window&) = delete;
  Window& operator=(const Window&) = delete;

  /// Hands the window's events to App, Input and Screen. In the background it blocks until one comes.
  void TakeEvents();
  /// Shows what was drawn, below the viewer when that is open.
  void Present();
  /// The next Window takes this one's place on the desktop, and nothing flickers.
  void LeaveOpen();

  /// None unless this is a program for developers.
  ObjectViewer* Viewer() { return viewer ? &*viewer : nullptr; }

 private:
  void FollowSize();
  void TellNextPress();
  bool HasSlept();

  SDL_Window* window = nullptr;
  void* context = nullptr;
  double secondsAsleep;          // when TakeEvents last looked
  bool missedRelease = false;    // of the mouse button
  std::uint32_t wakesUntil = 0;  // ms; a press until then only brings the window to the front
  std::optional<Graphics> graphics;
  std::optional<ObjectViewer> viewer;
};

}  // namespace Engine
