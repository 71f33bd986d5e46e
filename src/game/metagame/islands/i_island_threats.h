// The interface through which the island uses the threats of a daily challenge.
#pragma once
#include "engine/scene/world.h"
#include "game/core/ids/pet_id.h"

namespace QIV::Metagame {

/// Find() returns the implementation, which is a behaviour in the island's scene.
class IIslandThreats {
 public:
  virtual ~IIslandThreats() = default;
  virtual void SetThreatVisibility(bool visible) = 0;
  /// Plays the arrival or the departure of the threats.
  virtual void TriggerContent() = 0;
  /// The pet that a playable challenge threatens, or None. It is never chosen for feeding.
  virtual Backend::Data::PetData::PetId ThreatenedPet() const = 0;

  /// Returns null while no island is shown.
  static IIslandThreats* Find() { return Engine::World::Current().Find<IIslandThreats>(); }
};

}  // namespace QIV::Metagame
