// The screen: its size, density and safe area.
#pragma once
#include "engine/base/listener.h"
#include "engine/base/math.h"

namespace Engine {

/// Sizes are in pixels. Without graphics the screen counts as 1080 x 1920, so that projections still work.
class Screen {
 public:
  static int Width();
  static int Height();
  static float Aspect() { return static_cast<float>(Width()) / static_cast<float>(Height()); }
  /// Called by the window.
  static void SetSize(int width, int height);
  /// Called when the size or the safe area changes.
  static Signal<>& OnResized();

  /// Dots per inch.
  static float Density();
  /// The area that no notch or rounded corner hides; the whole screen until SetSafeArea is called.
  static Box SafeArea();
  static void SetSafeArea(const Box& pixels);

  enum class Orientation { Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight };
  /// Sets the orientation on a phone. On a desktop it does nothing.
  static void SetOrientation(Orientation orientation);
};

}  // namespace Engine
