// Colliders of the 3D world, which fingers can touch. Nothing bounces off them.
#pragma once
#include <optional>

#include "engine/render/camera.h"

namespace Engine {

/// Can be tapped as soon as it is enabled. An EventTrigger on its object or on a parent gets the taps.
/// Lengths are in the object's coordinates.
class Volume : public Behaviour {
 public:
  enum class Shape { Sphere, Capsule, Box };
  static void Describe(Description<Volume>& d) {
    d.Base<Behaviour>()
        .Fields<&Volume::shape, &Volume::centre, &Volume::radius, &Volume::height, &Volume::sides,
                &Volume::trigger>();
  }

  Shape shape = Shape::Sphere;
  Vec3 centre{0};
  float radius = 0.5f;
  float height = 2;      // of an upright capsule, including its round ends
  Vec3 sides{1};         // of a box
  bool trigger = false;  // true for an area that detects other volumes; rays still hit it

  /// All enabled volumes.
  static const std::vector<Volume*>& All();

  Vec3 Middle() const { return GetTransform().PointToWorld(centre); }
  /// Returns the distance along the ray to the volume. Empty if the ray misses it or starts inside.
  std::optional<float> Hit(const Ray& ray) const;
  /// Returns the volume's nearest point, which is `point` itself if that is inside.
  Vec3 NearestPoint(Vec3 point) const;
  bool Overlaps(const Volume& other) const;
  /// Half the size of its axis-aligned bounding box in the world.
  Vec3 HalfBounds() const;

  void Enabled() override;
  void Disabled() override;

 private:
  /// The distance from the middle of a capsule to the centre of each round end.
  float HalfShaft() const { return shape == Shape::Capsule ? std::max(height / 2 - radius, 0.f) : 0; }
};
Enum<Volume::Shape::Sphere, Volume::Shape::Box> Names(Volume::Shape);

}  // namespace Engine
