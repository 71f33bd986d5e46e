// A box that detects particles. Particle systems report how many of their particles enter it.
#pragma once
#include "engine/scene/behaviour.h"

namespace Engine {

/// A box with its centre at the object's position.
class ParticleArea : public Behaviour {
 public:
  static void Describe(Description<ParticleArea>& d) { d.Base<Behaviour>().Fields<&ParticleArea::size>(); }
  bool Contains(Vec3 point) const;

 private:
  Vec3 size{1};
};

}  // namespace Engine
