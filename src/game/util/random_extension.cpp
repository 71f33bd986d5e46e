/*
 * Makes a seed from the clock, and turns random angles into points on the unit circle. The 3D
 * functions take their point from OnUnitCircle and differ only in the component that stays 0.
 */
#include "game/util/random_extension.h"

#include <chrono>
#include <cmath>

#include "engine/system/clock.h"

using Engine::Random, Engine::Vec2, Engine::Vec3;

std::int32_t Vexo::Seed::GetRandomSeed() {
  // Counts units of 0.1 µs, and keeps only the low 32 bits.
  using Ticks = std::chrono::duration<std::int64_t, std::ratio<1, 10'000'000>>;
  const auto now = std::chrono::milliseconds(Engine::Clock::UtcMilliseconds());
  // The clock counts whole milliseconds, so this rises in steps of 10,000, and calls within the
  // same millisecond return equal seeds.
  return static_cast<std::int32_t>(std::chrono::duration_cast<Ticks>(now).count());
}

namespace RandomExtension {

Vec2 OnUnitCircle(Random& random, float minDegrees, float maxDegrees) {
  constexpr float radiansPerDegree = 0.017453292f;
  const float angle = random.Float(minDegrees, maxDegrees) * radiansPerDegree;
  return {std::cos(angle), std::sin(angle)};
}
Vec3 OnUnitCircleXY(Random& random, float minDegrees, float maxDegrees) {
  return {OnUnitCircle(random, minDegrees, maxDegrees), 0};
}
Vec3 OnUnitCircleXZ(Random& random, float minDegrees, float maxDegrees) {
  const Vec2 point = OnUnitCircle(random, minDegrees, maxDegrees);
  // The 2D y becomes z: 0 degrees gives (1, 0, 0), and 90 gives (0, 0, 1).
  return {point.x, 0, point.y};
}
Vec3 OnUnitCircleYZ(Random& random, float minDegrees, float maxDegrees) {
  return {0, OnUnitCircle(random, minDegrees, maxDegrees)};
}

}  // namespace RandomExtension
