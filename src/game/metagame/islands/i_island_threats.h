// How the island reaches the threats of a daily challenge, which stand above it.
#pragma once
#include "engine/scene/world.h"
#include "game/core/ids/pet_id.h"

namespace QIV::Metagame {

/// A behaviour in the island's scene.
class IIslandThreats {
 public:
  virtual ~IIslandThreats() = default;
  virtual void SetThreatVisibility(bool visible) = 0;
  /// Plays the arrival or the leaving of the threats.
  virtual void TriggerContent() = 0;
  /// The pet of the challenge that can be played, which is never chosen for feeding; or None.
  virtual Backend::Data::PetData::PetId ThreatenedPet() const = 0;

  /// None while no island that has some is shown.
  static IIslandThreats* Find() { return Engine::World::Current().Find<IIslandThreats>(); }
};

}  // namespace QIV::Metagame
