/*
 * Finds the first collider in the way of a moving circle, and hands each physics step on to Mover.
 * A sweep brings the cache in Space up to date, discards colliders by cheap distance tests, and
 * asks FirstImpact for the exact touch of the rest.
 */
#include "engine/physics/physics.h"

#include "engine/physics/mover.h"

namespace Engine {

SweepHit Physics::Sweep(Vec2 from, Vec2 direction, float radius, float distance, std::uint32_t layers,
                        IfOverlapping ifOverlapping) {
  SweepHit hit;
  const float length = glm::length(direction);
  if (length == 0) return hit;
  direction /= length;
  hit.distance = distance;
  Space& space = Space::Current();
  space.Refresh();
  const Space::CachedCollider* nearest = nullptr;
  for (const auto& cached : space.Colliders()) {
    if (!(layers >> cached.layer & 1)) continue;
    // Quickly skips most colliders that are beside the path or beyond the nearest hit.
    const Vec2 toCentre = cached.shape.centre - from;
    const float reach = cached.boundingRadius + radius, ahead = glm::dot(toCentre, direction);
    const float sideways = toCentre.x * direction.y - toCentre.y * direction.x;
    if (sideways * sideways > reach * reach || ahead < -reach || ahead - reach > hit.distance) continue;
    const Impact impact = FirstImpact(from, direction, radius, cached.shape, ifOverlapping);
    // The second test is needed if the sweep is endless: a miss is then not farther than
    // `hit.distance`, but equal to it.
    if (impact.distance > hit.distance || impact.distance == endless) continue;
    // Makes a tie independent of the order in the cache, which Space::Remove changes.
    if (nearest && impact.distance == hit.distance && !cached.ComesBefore(*nearest)) continue;
    nearest = &cached;
    hit.distance = impact.distance;
    hit.normal = impact.normal;
  }
  if (!nearest) return hit;
  hit.collider = nearest->collider;
  hit.point = from + direction * hit.distance - hit.normal * radius;
  return hit;
}

void Physics::Step(float seconds) { Mover::Current().Step(seconds); }

}  // namespace Engine
