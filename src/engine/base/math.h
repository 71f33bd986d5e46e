// Vectors, boxes and colours. +x right, +y up, +z forward (left-handed).
#pragma once
#include <algorithm>
#include <cstdint>
#include <glm/gtc/quaternion.hpp>
#include <glm/mat4x4.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>

namespace Engine {

using Vec2 = glm::vec2;
using Vec3 = glm::vec3;
using Vec4 = glm::vec4;
using Quat = glm::quat;
using Mat4 = glm::mat4;

struct Box {
  float left = 0, bottom = 0, width = 0, height = 0;
  float Right() const { return left + width; }
  float Top() const { return bottom + height; }
  Vec2 Centre() const { return {left + width / 2, bottom + height / 2}; }
  bool Contains(Vec2 p) const { return p.x >= left && p.y >= bottom && p.x <= Right() && p.y <= Top(); }
  friend bool operator==(const Box&, const Box&) = default;
};

/// Red, green, blue and opacity from 0 to 1; not multiplied by the opacity.
struct Colour {
  float r = 1, g = 1, b = 1, a = 1;
  /// 0xRRGGBB
  static constexpr Colour Hex(std::uint32_t rgb, float alpha = 1) {
    return {float(rgb >> 16 & 255) / 255, float(rgb >> 8 & 255) / 255, float(rgb & 255) / 255, alpha};
  }
  Colour WithAlpha(float alpha) const { return {r, g, b, alpha}; }
  friend Colour operator*(Colour x, Colour y) { return {x.r * y.r, x.g * y.g, x.b * y.b, x.a * y.a}; }
  friend bool operator==(const Colour&, const Colour&) = default;
};

inline float Lerp(float from, float to, float fraction) { return from + (to - from) * fraction; }
inline Vec2 Lerp(Vec2 from, Vec2 to, float fraction) { return from + (to - from) * fraction; }
inline Vec3 Lerp(Vec3 from, Vec3 to, float fraction) { return from + (to - from) * fraction; }
inline Colour Lerp(Colour x, Colour y, float fraction) {
  return {Lerp(x.r, y.r, fraction), Lerp(x.g, y.g, fraction), Lerp(x.b, y.b, fraction),
          Lerp(x.a, y.a, fraction)};
}

/// Euler angles in degrees, turned about z, then x, then y.
Quat FromEuler(Vec3 degrees);
Vec3 ToEuler(Quat rotation);

}  // namespace Engine
