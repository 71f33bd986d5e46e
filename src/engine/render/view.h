// The position, direction and projection of a camera.
#pragma once
#include "engine/base/math.h"

namespace Engine {

struct View {
  Mat4 matrix{1};  // from world to clip space
  Vec3 eye{0}, right{1, 0, 0}, up{0, 1, 0}, forward{0, 0, 1};
  int width = 0, height = 0;  // of the picture, in pixels
  float time = 0;             // for animated shaders, in seconds

  /// How far in front of the eye, along the line of sight.
  float Distance(Vec3 point) const { return glm::dot(point - eye, forward); }

  /// The size of a pixel at this point, in world units.
  float PixelSizeAt(Vec3 point) const;

  /// A view in which a unit is a pixel and 0,0 is the lower left of the screen.
  static View InPixels(int width, int height);
};

}  // namespace Engine
