// The colliders of the world in space: what a finger can touch there. Nothing bounces off them.
#pragma once
#include <optional>

#include "engine/render/camera.h"

namespace Engine {

/// Counts from the moment it is enabled. An EventTrigger on its object, or above it, gets the taps. Lengths
/// are those of its object.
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
  float height = 2;      // of a capsule, which stands upright, with its round ends
  Vec3 sides{1};         // of a box
  bool trigger = false;  // an area that others may be inside; rays hit it all the same

  /// The enabled ones.
  static const std::vector<Volume*>& All();

  Vec3 Middle() const { return GetTransform().PointToWorld(centre); }
  /// How far along the ray it begins. None when the ray misses it or starts inside.
  std::optional<float> Hit(const Ray& ray) const;
  /// The point itself when it lies inside.
  Vec3 Nearest(Vec3 point) const;
  bool Overlaps(const Volume& other) const;
  /// Half the sides of the box round it that lies along the axes of the world.
  Vec3 HalfBounds() const;

  void Enabled() override;
  void Disabled() override;

 private:
  /// From the middle to the middle of a round end.
  float Shaft() const { return shape == Shape::Capsule ? std::max(height / 2 - radius, 0.f) : 0; }
};
Enum<Volume::Shape::Sphere, Volume::Shape::Box> Names(Volume::Shape);

}  // namespace Engine
