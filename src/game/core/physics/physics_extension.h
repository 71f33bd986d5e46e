// Questions about the volumes of the world.
#pragma once
#include <array>
#include <vector>

#include "engine/scene/scene_object.h"

namespace PhysicsExtension {

/// A point p lies on its positive side when dot(normal, p) + distance > 0.
struct Plane {
  Engine::Vec3 normal;
  float distance;
};

/// Two for each side of an upright square column round the start, facing outward; it is open above and below.
std::array<Plane, 8> CalculatePlanes(Engine::Vec3 startPosition, float additionalHeight, float cubeSize,
                                     bool useDebugDraw = false);

/// The objects whose first volume reaches into such a column at any whole step from start to end, each once.
std::vector<Engine::SceneObject*> BoxOverlap(Engine::Vec3 startPosition, Engine::Vec3 endPosition,
                                             float additionalHeight, int cubeSize, bool useDebugDraw = false);

/// A bit for each named layer that meets the object's.
int GetCollisionLayerMaskAccordingToSettings(const Engine::SceneObject& object);

}  // namespace PhysicsExtension
