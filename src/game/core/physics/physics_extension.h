// Queries about the volumes in the world.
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

/// Returns the four sides of a square column with its base at startPosition, as planes that face outward.
/// Each side is returned twice. The column has no top or bottom.
std::array<Plane, 8> CalculatePlanes(Engine::Vec3 startPosition, float additionalHeight, float cubeSize,
                                     bool useDebugDraw = false);

/// Returns the objects with an Engine::Volume between start and end, at any height. If an object has several
/// volumes, only the first one counts.
std::vector<Engine::SceneObject*> BoxOverlap(Engine::Vec3 startPosition, Engine::Vec3 endPosition,
                                             float additionalHeight, int cubeSize, bool useDebugDraw = false);

/// Returns a bit mask of the layers that collide with the object's layer. Layers without a name are left out.
int GetCollisionLayerMaskAccordingToSettings(const Engine::SceneObject& object);

}  // namespace PhysicsExtension
