// The screen: its size, density and safe area.
#pragma once
#include "engine/base/listener.h"
#include "engine/base/math.h"

namespace Engine {

/// In pixels. Without drawing it counts as 1080 x 1920, so projections work there too.
class Screen {
 public:
  static int Width();
  static int Height();
  /// Width by height.
  static float Aspect() { return static_cast<float>(Width()) / static_cast<float>(Height()); }
  /// From the window.
  static void SetSize(int width, int height);
  /// The window has another size, or the phone was turned.
  static Signal<>& OnResized();

  /// Dots per inch.
  static float Density();
  /// What no notch and no round corner hides; the whole screen until SetSafeArea.
  static Box SafeArea();
  static void SetSafeArea(const Box& pixels);

  enum class Orientation { Portrait, PortraitUpsideDown, LandscapeLeft, LandscapeRight };
  /// How a phone holds the picture; a window on a desk stays as it is.
  static void Turn(Orientation orientation);
};

}  // namespace Engine
