// Moves the pet that is threatened in a daily challenge.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/metagame/islands/island_service.h"
#include "game/metagame/islands/pet.h"

namespace QIV::DailyChallenge {

/// Moves the threatened pet to the place of this object. When this object is destroyed, moves the pet back.
/// If the threatened pet isn't on the island, does this with the island's first pet.
class DailyChallengeThreatedPetController : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DailyChallengeThreatedPetController>& d) {
    d.Base<Vexo::SceneBehaviour>();
  }

  void Setup();
  /// If another pet was threatened before, first moves that pet back to its usual place.
  void ThreatenPet(Metagame::Pet& pet);
  void ResetPet();
  void RemoveListeners();
  /// Null while the pet isn't on the island.
  Metagame::Pet* ThreatenedPet() const { return FindPet(petId); }

  void Started() override { Setup(); }
  void Destroyed() override;

 private:
  Metagame::Pet* FindPet(Metagame::Pet::Id id) const;
  void OnPetSpawned(Metagame::Pet& pet);

  Engine::Ref<Metagame::IslandService> islandService;
  Metagame::Pet::Id petId = Metagame::Pet::Id::None;
};

}  // namespace QIV::DailyChallenge
