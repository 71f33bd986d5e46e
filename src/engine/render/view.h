// From where, and how, a picture is looked at.
#pragma once
#include "engine/base/math.h"

namespace Engine {

struct View {
  Mat4 matrix{1};  // from the world to -1 … 1
  Vec3 eye{0}, right{1, 0, 0}, up{0, 1, 0}, forward{0, 0, 1};
  int width = 0, height = 0;  // of the picture, in pixels
  float time = 0;             // for shaders that move, in seconds

  /// How far in front of the eye, along the line of sight.
  float Distance(Vec3 point) const { return glm::dot(point - eye, forward); }

  /// How much of the world a pixel shows at this point.
  float PixelAt(Vec3 point) const;

  /// The world is the screen, a unit a pixel, 0,0 the lower left.
  static View Pixels(int width, int height);
};

}  // namespace Engine
