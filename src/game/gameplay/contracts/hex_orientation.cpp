#include "game/gameplay/contracts/hex_orientation.h"

#include <cmath>
#include <glm/geometric.hpp>

namespace QIV::Gameplay::HexOrientation {

float LowerAngleBoundary(Direction d) {
  if (d == Direction::Undefined) return -360;
  return static_cast<float>((static_cast<int>(d) * 60 + 240) % 360);
}

float UpperAngleBoundary(Direction d) {
  return d == Direction::Undefined ? -360 : LowerAngleBoundary(Turned(d, 1));
}

Engine::Vec2 ToVector2(Direction d) {
  using Engine::Vec2;
  const Vec2 slope = glm::normalize(Vec2(1, 0.5f)), diagonal = glm::normalize(Vec2(0, 1) + slope);
  switch (d) {
    case Direction::Left: return {-1, 0};
    case Direction::UpLeft: return {-diagonal.x, diagonal.y};
    case Direction::UpRight: return diagonal;
    case Direction::Right: return {1, 0};
    case Direction::DownRight: return {diagonal.x, -diagonal.y};
    case Direction::DownLeft: return -diagonal;
    case Direction::Undefined: break;
  }
  return {0, 0};
}

Direction ToDirection(Engine::Vec2 v, Engine::Vec2 up, Direction preferred, Direction toAvoid) {
  constexpr float toDegrees = 57.29578f, near = AngleThresholdWherePreferedIsFavored;
  float angle = (std::atan2(v.x, v.y) - std::atan2(up.x, up.y)) * toDegrees;
  while (angle < 0) angle += 360;
  if (preferred != Direction::Undefined && preferred != toAvoid) {
    // Shifted by the threshold, so that angles near the boundary at 0 don't wrap around.
    const float moved = std::fmod(angle + near, 360.f);
    const float lower = std::fmod(LowerAngleBoundary(preferred) + near, 360.f);
    const float upper = std::fmod(UpperAngleBoundary(preferred) + near, 360.f);
    if (std::fabs(moved - lower) < near || std::fabs(moved - upper) < near) return preferred;
  }
  const Direction d = WrapDirection(static_cast<int>(angle / 60) + 2);
  return d == toAvoid ? Turned(d, -1) : d;
}

}  // namespace QIV::Gameplay::HexOrientation
