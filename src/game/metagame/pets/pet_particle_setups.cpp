/*
 * Switches a pet's particle effects between environments by changing the sorting of their
 * renderers and activating or deactivating their objects. Initialize has to run before the first
 * SetSorting: it records each renderer's own layer and order, from which all later sorting is
 * derived. Without it both defaults are 0, and SetSorting overwrites the renderer's values.
 */
#include "game/metagame/pets/pet_particle_setups.h"

namespace QIV {

namespace {
using Effects = std::vector<PetParticleSetups::PetParticleSetup>;

void HideEffects(Effects& effects) {
  for (auto& effect : effects) effect.SetSorting(/*shown=*/false);
}

/// Shows the effects with their own sorting.
void ShowEffects(Effects& effects) {
  for (auto& effect : effects) effect.SetSorting(/*shown=*/true);
}

/// Shows the effects with the sorting of a screen.
void ShowEffects(Effects& effects, int sortingLayerId, int sortingOrder) {
  for (auto& effect : effects) effect.SetSorting(/*shown=*/true, sortingLayerId, sortingOrder);
}
}  // namespace

void PetParticleSetups::PetParticleSetup::Describe(Engine::Description<PetParticleSetup>& d) {
  d.Fields<&PetParticleSetup::pfx>().Value<&PetParticleSetup::pfx>();
}

void PetParticleSetups::PetParticleSetup::Initialize() {
  defaultSortingLayerId = pfx->SortingLayer();
  defaultSortingOrder = pfx->Order();
}

void PetParticleSetups::PetParticleSetup::SetSorting(bool shown) {
  // The order is 0 because the overload adds it to the default order.
  SetSorting(shown, defaultSortingLayerId, /*sortingOrder=*/0);
}

void PetParticleSetups::PetParticleSetup::SetSorting(bool shown, int sortingLayerId, int sortingOrder) {
  pfx->SetSortingLayer(sortingLayerId);
  // Starts from the stored default, not the current order, so repeated calls don't add up: default
  // 2 on a screen at 100 gives 102 each time.
  pfx->SetOrder(defaultSortingOrder + sortingOrder);
  pfx->Object().SetActive(shown);
}

void PetParticleSetups::Describe(Engine::Description<PetParticleSetups>& d) {
  using S = PetParticleSetups;
  d.Fields<&S::onIsland, &S::onUI, &S::inPetList, &S::inGame>();
}

void PetParticleSetups::Initialize() {
  // A second run would record a screen's sorting as the default, such as 102 instead of 2.
  if (initialized) return;
  initialized = true;
  for (auto* effects : {&onIsland, &onUI, &inPetList, &inGame})
    for (auto& effect : *effects) effect.Initialize();
}

void PetParticleSetups::SetSorting(PetDisplayEnvironment environment, int sortingLayerId, int sortingOrder) {
  using enum PetDisplayEnvironment;
  // An effect may be in several lists. So hide all effects before showing some of them.
  for (auto* effects : {&onIsland, &onUI, &inPetList, &inGame}) HideEffects(*effects);
  // Uninitialized matches none of these cases, so all effects stay hidden.
  if (environment == Island) ShowEffects(onIsland);
  if (environment == InGame) ShowEffects(inGame);
  if (environment == GenericUI) ShowEffects(onUI, sortingLayerId, sortingOrder);
  if (environment == PetList) ShowEffects(inPetList, sortingLayerId, sortingOrder);
}

}  // namespace QIV
