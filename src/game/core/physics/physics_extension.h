// Finds objects in a part of the world, and the layers that an object collides with.
#pragma once
#include <array>
#include <vector>

#include "engine/scene/scene_object.h"

namespace PhysicsExtension {

/// A point p is on the plane's positive side if dot(normal, p) + distance > 0.
struct Plane {
  Engine::Vec3 normal;
  float distance;
};

/// Returns the planes of the four sides of a square column that stands on startPosition. They face outward.
/// Each side has two triangles, so its plane is returned twice.
std::array<Plane, 8> CalculatePlanes(Engine::Vec3 startPosition, float additionalHeight, float cubeSize,
                                     bool useDebugDraw = false);

/// Returns the objects with an Engine::Volume between start and end, at any height. If an object has several
/// volumes, only the first one counts.
std::vector<Engine::SceneObject*> BoxOverlap(Engine::Vec3 startPosition, Engine::Vec3 endPosition,
                                             float additionalHeight, int cubeSize, bool useDebugDraw = false);

/// Returns a bit mask of the layers that collide with the object's layer. Layers without a name are left out.
int GetCollisionLayerMaskAccordingToSettings(const Engine::SceneObject& object);

}  // namespace PhysicsExtension
