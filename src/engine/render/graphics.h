// The graphics card, through OpenGL ES 3.0.
#pragma once
#include <cstdint>
#include <memory>

#include "engine/base/math.h"

namespace Engine {

struct Bitmap;

/// While one lives, frames are drawn. Without one (--headless, most tests) nothing touches the graphics card.
class Graphics {
 public:
  enum class Shown { InWindow, Offscreen };

  /// Tells SDL what the engine needs; before the window is made.
  static void AskForContext();

  /// The context of the window is current, and stays so until this goes.
  explicit Graphics(Shown shown = Shown::InWindow);
  ~Graphics();
  Graphics(const Graphics&) = delete;
  Graphics& operator=(const Graphics&) = delete;

  static bool Drawing() { return context != 0; }
  /// What was put on the card of an earlier context is gone.
  static std::uint32_t Context() { return context; }

  /// The processor draws for want of a graphics card, and the player waits for each picture.
  static bool Slow() { return slow; }

  /// Until all is drawn: the card works on while the program goes on.
  static void Wait();
  /// What stands in the window's picture, before it is shown.
  static Bitmap ReadScreen();

  /// Since it was last set to 0: how often the card was told to draw, and how many triangles.
  struct Work {
    int calls = 0, triangles = 0;
    int outlineTriangles = 0;  // among those
  };
  static Work& Done();

 private:
  static inline std::uint32_t context = 0;
  static inline bool slow = false;
};

/// The name of an OpenGL object, valid for one context only.
class OnCard {
 public:
  std::uint32_t Name() const { return context == Graphics::Context() ? name : 0; }
  explicit operator bool() const { return Name() != 0; }
  void Set(std::uint32_t name) { this->name = name, context = Graphics::Context(); }

 private:
  std::uint32_t name = 0, context = 0;
};

/// Real pictures without a window, for tests and shots.
class OffscreenGraphics {
 public:
  /// As if InWindow, it saves what a window would when the processor draws.
  OffscreenGraphics(int width = 1080, int height = 1920, Graphics::Shown shown = Graphics::Shown::Offscreen);
  ~OffscreenGraphics();

 private:
  struct Window;
  std::unique_ptr<Window> window;
  std::unique_ptr<Graphics> graphics;
};

}  // namespace Engine
