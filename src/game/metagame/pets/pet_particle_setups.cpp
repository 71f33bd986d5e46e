#include "game/metagame/pets/pet_particle_setups.h"

namespace QIV {

void PetParticleSetups::PetParticleSetup::Describe(Engine::Description<PetParticleSetup>& d) {
  d.Fields<&PetParticleSetup::pfx>().Value<&PetParticleSetup::pfx>();
}

void PetParticleSetups::PetParticleSetup::Initialize() {
  defaultSortingLayerId = pfx->SortingLayer();
  defaultSortingOrder = pfx->Order();
}

void PetParticleSetups::PetParticleSetup::SetSorting(bool shown) {
  SetSorting(shown, defaultSortingLayerId, 0);
}

void PetParticleSetups::PetParticleSetup::SetSorting(bool shown, int sortingLayerId, int sortingOrder) {
  pfx->SetSortingLayer(sortingLayerId);
  pfx->SetOrder(defaultSortingOrder + sortingOrder);
  pfx->Object().SetActive(shown);
}

void PetParticleSetups::Describe(Engine::Description<PetParticleSetups>& d) {
  using S = PetParticleSetups;
  d.Fields<&S::onIsland, &S::onUI, &S::inPetList, &S::inGame>();
}

void PetParticleSetups::Initialize() {
  if (std::exchange(initialized, true)) return;
  for (auto* list : {&onIsland, &onUI, &inPetList, &inGame})
    for (auto& setup : *list) setup.Initialize();
}

void PetParticleSetups::SetSorting(PetDisplayEnvironment environment, int sortingLayerId, int sortingOrder) {
  using enum PetDisplayEnvironment;
  // SetSorting also shows or hides an effect. Hides all first, as an effect may be in several lists.
  for (auto* list : {&onIsland, &onUI, &inPetList, &inGame})
    for (auto& setup : *list) setup.SetSorting(/*shown=*/false);
  if (environment == Island || environment == InGame)
    for (auto& setup : environment == Island ? onIsland : inGame) setup.SetSorting(/*shown=*/true);
  if (environment == GenericUI || environment == PetList)
    for (auto& setup : environment == GenericUI ? onUI : inPetList)
      setup.SetSorting(/*shown=*/true, sortingLayerId, sortingOrder);
}

}  // namespace QIV
