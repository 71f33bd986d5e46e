#include "engine/render/view.h"

#include <glm/gtc/matrix_transform.hpp>

namespace Engine {

float View::PixelSizeAt(Vec3 point) const {
  const Vec4 here = matrix * Vec4(point, 1), above = matrix * Vec4(point + up, 1);
  const float pixelsPerUnit = (above.y / above.w - here.y / here.w) / 2 * float(height);
  return pixelsPerUnit > 0 ? 1 / pixelsPerUnit : 0;
}

View View::InPixels(int width, int height) {
  constexpr float depth = 10000;  // enough for objects that are rotated around the x or y axis
  View view;
  view.matrix = glm::orthoLH_NO(0.f, float(width), 0.f, float(height), -depth, depth);
  view.eye = {0, 0, -depth};
  view.width = width;
  view.height = height;
  return view;
}

}  // namespace Engine
