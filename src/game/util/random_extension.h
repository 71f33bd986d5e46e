// Random seeds, and random points on a circle.
#pragma once
#include "engine/base/math.h"
#include "engine/base/random.h"

namespace Vexo::Seed {
/// Returns a seed that depends on the time.
std::int32_t GetRandomSeed();
}  // namespace Vexo::Seed

/// These return a random point on the unit circle between two angles (inclusive). Each uses one random
/// number.
namespace RandomExtension {
Engine::Vec2 OnUnitCircle(Engine::Random& random, float minDegrees, float maxDegrees);
Engine::Vec3 OnUnitCircleXY(Engine::Random& random, float minDegrees, float maxDegrees);
Engine::Vec3 OnUnitCircleXZ(Engine::Random& random, float minDegrees, float maxDegrees);
Engine::Vec3 OnUnitCircleYZ(Engine::Random& random, float minDegrees, float maxDegrees);
}  // namespace RandomExtension
