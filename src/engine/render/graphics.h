// The graphics card, through OpenGL ES 3.0.
#pragma once
#include <cstdint>
#include <memory>

#include "engine/base/math.h"

namespace Engine {

struct Bitmap;

/// Frames are drawn only while an instance exists. Without one (--headless, most tests) nothing touches the
/// graphics card.
class Graphics {
 public:
  /// AsInWindow draws with fewer samples per pixel if there is no graphics card, to be fast enough.
  enum class Quality { AsInWindow, Full };

  /// Sets the OpenGL attributes that the engine needs. Call it before creating the window.
  static void SetContextAttributes();

  /// The window's OpenGL context must be current, and stay so until this is destroyed.
  explicit Graphics(Quality quality = Quality::AsInWindow);
  ~Graphics();
  Graphics(const Graphics&) = delete;
  Graphics& operator=(const Graphics&) = delete;

  static bool Drawing() { return context != 0; }
  /// The number of the current OpenGL context, or 0. OpenGL objects of earlier contexts no longer exist.
  static std::uint32_t Context() { return context; }

  /// True if there is a window, and the processor draws it because there is no graphics card.
  static bool DrawsWindowInSoftware() { return drawsWindowInSoftware; }

  /// Waits until the GPU has finished drawing.
  static void Wait();
  /// Reads the picture that the window will show next.
  static Bitmap ReadScreen();

  /// What has been drawn since the start of the latest frame.
  struct Stats {
    int drawCalls = 0, triangles = 0;
    int outlineTriangles = 0;  // included in `triangles`
  };
  static Stats& FrameStats();

 private:
  static inline std::uint32_t context = 0;
  static inline bool drawsWindowInSoftware = false;
};

/// The name of an OpenGL object, valid for one context only.
class GpuObject {
 public:
  std::uint32_t Name() const { return context == Graphics::Context() ? name : 0; }
  explicit operator bool() const { return Name() != 0; }
  void Set(std::uint32_t name) { this->name = name, context = Graphics::Context(); }

 private:
  std::uint32_t name = 0, context = 0;
};

/// Draws without a window, for tests and screenshots.
class OffscreenGraphics {
 public:
  OffscreenGraphics(int width = 1080, int height = 1920, Graphics::Quality quality = Graphics::Quality::Full);
  ~OffscreenGraphics();

 private:
  struct Window;
  std::unique_ptr<Window> window;
  std::unique_ptr<Graphics> graphics;
};

}  // namespace Engine
