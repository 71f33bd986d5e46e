// The place of the threatened pet.
#pragma once
#include "game/core/scene_behaviour.h"
#include "game/metagame/islands/island_service.h"
#include "game/metagame/islands/pet.h"

namespace QIV::DailyChallenge {

/// Holds the record's AffectedPetId here, or the island's first pet while that one is missing, and sends it
/// back to its own place when it is destroyed.
class DailyChallengeThreatedPetController : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DailyChallengeThreatedPetController>& d) {
    d.Base<Vexo::SceneBehaviour>();
  }

  void Setup();
  /// A pet that was threatened before goes back first.
  void ThreatenPet(Metagame::Pet& pet);
  void ResetPet();
  void RemoveListeners();
  /// None while it isn't on the island.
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
