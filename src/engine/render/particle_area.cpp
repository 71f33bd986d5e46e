/*
 * Tests points against a box in its object's local space.
 */
#include "engine/render/particle_area.h"

namespace Engine {

ENGINE_REGISTER(ParticleArea);

bool ParticleArea::Contains(Vec3 point) const {
  const Vec3 offset = glm::abs(GetTransform().PointToLocal(point));
  // Includes the faces: size 1 spans -0.5 to 0.5.
  return offset.x <= size.x / 2 && offset.y <= size.y / 2 && offset.z <= size.z / 2;
}

}  // namespace Engine
