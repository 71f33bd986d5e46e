// How the island reaches the threats of a daily challenge, which belong to a higher floor.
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
  /// The pet that a playable challenge threatens, or None. It is never chosen for feeding.
  virtual Backend::Data::PetData::PetId ThreatenedPet() const = 0;

  /// Null while no island that can have threats is shown.
  static IIslandThreats* Find() { return Engine::World::Current().Find<IIslandThreats>(); }
};

}  // namespace QIV::Metagame
