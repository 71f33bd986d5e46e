#include "engine/render/particle_area.h"

namespace Engine {

ENGINE_REGISTER(ParticleArea);

bool ParticleArea::Holds(Vec3 point) const {
  const Vec3 from = glm::abs(GetTransform().PointToLocal(point));
  return from.x <= size.x / 2 && from.y <= size.y / 2 && from.z <= size.z / 2;
}

}  // namespace Engine
