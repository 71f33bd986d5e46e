// A box that detects particles. A particle system reports how many of its particles have entered such a box.
#pragma once
#include "engine/scene/behaviour.h"

namespace Engine {

/// The centre of the box is at the object's position.
class ParticleArea : public Behaviour {
 public:
  static void Describe(Description<ParticleArea>& d) { d.Base<Behaviour>().Fields<&ParticleArea::size>(); }
  bool Holds(Vec3 point) const;

 private:
  Vec3 size{1};
};

}  // namespace Engine
