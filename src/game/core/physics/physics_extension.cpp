/*
 * Finds the objects that touch upright square columns, and works out collision layers. BoxOverlap
 * places columns on a grid, gets the side planes of each from CalculatePlanes, and keeps an object
 * if its bounds reach the inner side of all of them. GetCollisionLayerMaskAccordingToSettings is
 * independent of this search.
 */
#include "game/core/physics/physics_extension.h"

#include "engine/render/debug_lines.h"
#include "engine/ui/volume.h"

namespace PhysicsExtension {

using Engine::Vec3;

std::array<Plane, 8> CalculatePlanes(Vec3 startPosition, float additionalHeight, float cubeSize,
                                     bool useDebugDraw) {
  // The two triangles of each side. The bits of a corner's number: 1 right, 2 up, 4 far.
  constexpr int triangles[8][3] = {{0, 3, 1}, {3, 0, 2}, {1, 7, 5}, {7, 1, 3},
                                   {5, 6, 4}, {6, 5, 7}, {4, 2, 0}, {2, 4, 6}};
  const float half = cubeSize / 2;
  // startPosition is the middle of the column's foot. With cubeSize 1 and additionalHeight 2,
  // corner 3 (right and up) lies at (0.5, 2, -0.5) from it.
  const auto corner = [&](int number) {
    return startPosition +
           Vec3(number & 1 ? half : -half, number & 2 ? additionalHeight : 0, number & 4 ? half : -half);
  };
  std::array<Plane, 8> planes;
  for (std::size_t i = 0; i < planes.size(); ++i) {
    const Vec3 a = corner(triangles[i][0]), b = corner(triangles[i][1]), c = corner(triangles[i][2]);
    const Vec3 crossProduct = glm::cross(b - a, c - a);
    const Vec3 normal = crossProduct == Vec3(0)
                            ? crossProduct
                            : glm::normalize(crossProduct);  // a triangle without area has no normal
    // With a positive size and height the normals point outwards, so dot(normal, point) + distance
    // is negative inside the column.
    planes[i] = {normal, -glm::dot(normal, a)};
    if (useDebugDraw) Engine::DebugLine(a, b), Engine::DebugLine(b, c), Engine::DebugLine(c, a);
  }
  return planes;
}

std::vector<Engine::SceneObject*> BoxOverlap(Vec3 startPosition, Vec3 endPosition, float additionalHeight,
                                             int cubeSize, bool useDebugDraw) {
  // Searches a column at each point of a grid between the two positions, at distances of 1.
  const glm::ivec3 steps(glm::ceil(glm::abs(startPosition - endPosition)));
  // From (0, 0, 0) to (2.5, 0, -1), steps is (3, 0, 1) and the direction is +1 in x and -1 in z,
  // which makes 4 * 2 = 8 columns.
  const Vec3 stepDirection = glm::mix(Vec3(1), Vec3(-1), glm::greaterThanEqual(startPosition, endPosition));
  std::vector<Engine::SceneObject*> found;
  const auto addObjectsInColumn = [&](Vec3 foot) {
    const auto planes = CalculatePlanes(foot, additionalHeight, static_cast<float>(cubeSize), useDebugDraw);
    for (const Engine::Volume* volume : Engine::Volume::All()) {
      Engine::SceneObject& object = volume->Object();
      const Engine::Volume& firstVolume = *object.Get<Engine::Volume>();
      const Vec3 middle = firstVolume.Middle(), halfSize = firstVolume.HalfBounds();
      const auto reachesInside = [&](const Plane& plane) {
        // Tests the corner of the bounds that lies furthest inwards. With normal (0, 0, -1) and
        // distance -0.5, a middle at z = -1 and a half size of 0.75 give 1 - 0.75 - 0.5 = -0.25,
        // which passes; a half size of 0.25 gives 0.25 and fails.
        return glm::dot(plane.normal, middle) - glm::dot(glm::abs(plane.normal), halfSize) + plane.distance <=
               0;
      };
      // Neighbouring columns, or several volumes of one object, would otherwise add it repeatedly.
      if (std::ranges::all_of(planes, reachesInside) && std::ranges::count(found, &object) == 0)
        found.push_back(&object);
    }
  };
  for (int z = 0; z <= steps.z; ++z)
    for (int y = 0; y <= steps.y; ++y)
      for (int x = 0; x <= steps.x; ++x) addObjectsInColumn(startPosition + stepDirection * Vec3(x, y, z));
  return found;
}

int GetCollisionLayerMaskAccordingToSettings(const Engine::SceneObject& object) {
  std::uint32_t namedLayers = 0;
  for (int layer = 0; layer < Engine::Layers::count; ++layer)
    if (!Engine::Layers::Name(layer).empty()) namedLayers |= 1u << layer;
  // If only layers 0 and 3 have names, namedLayers is 9; a collision mask of 10 then leaves 8.
  return static_cast<int>(namedLayers & Engine::Layers::CollisionMask(object.Layer()));
}

}  // namespace PhysicsExtension
