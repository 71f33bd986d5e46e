// Seeds and random points.
#pragma once
#include "engine/base/math.h"
#include "engine/base/random.h"

namespace Vexo::Seed {
/// From the clock.
std::int32_t GetRandomSeed();
}  // namespace Vexo::Seed

/// These return a random point at distance 1 from the centre, with one draw. Both angles are included.
namespace RandomExtension {
Engine::Vec2 OnUnitCircle(Engine::Random& random, float minDegrees, float maxDegrees);
Engine::Vec3 OnUnitCircleXY(Engine::Random& random, float minDegrees, float maxDegrees);
Engine::Vec3 OnUnitCircleXZ(Engine::Random& random, float minDegrees, float maxDegrees);
Engine::Vec3 OnUnitCircleYZ(Engine::Random& random, float minDegrees, float maxDegrees);
}  // namespace RandomExtension
