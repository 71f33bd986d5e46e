#include "engine/base/math.h"

#include <cmath>
#include <glm/gtc/constants.hpp>
#include <glm/trigonometric.hpp>

namespace Engine {

Quat FromEuler(Vec3 degrees) {
  const Vec3 radians = glm::radians(degrees);
  return glm::angleAxis(radians.y, Vec3(0, 1, 0)) * glm::angleAxis(radians.x, Vec3(1, 0, 0)) *
         glm::angleAxis(radians.z, Vec3(0, 0, 1));
}

Vec3 ToEuler(Quat q) {
  // The rotation matrix of y * x * z holds -sin x at row 1, column 2.
  const float sinX = std::clamp(2 * (q.w * q.x - q.y * q.z), -1.f, 1.f);
  Vec3 radians;
  radians.x = std::asin(sinX);
  if (std::fabs(sinX) > 0.99999f) {  // straight up or down: y and z turn about the same axis, so z stays 0
    radians.y = 2 * std::atan2(q.y, q.w);
    radians.z = 0;
  } else {  // four other elements of the matrix are the sines and cosines of y and z, times cos x
    radians.y = std::atan2(2 * (q.x * q.z + q.w * q.y), 1 - 2 * (q.x * q.x + q.y * q.y));
    radians.z = std::atan2(2 * (q.x * q.y + q.w * q.z), 1 - 2 * (q.x * q.x + q.z * q.z));
  }
  Vec3 degrees = glm::degrees(radians);
  for (int i = 0; i < 3; ++i)
    if (degrees[i] < 0) degrees[i] += 360;
  return degrees;
}

}  // namespace Engine
