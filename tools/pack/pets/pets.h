// The pets' models. looks.pets says which parts each pet is made of, the .parts files beside it what the
// parts are, and Configurations/PetConfiguration.tree its kind, rarity and island. content/README.md has the
// words.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// One job for each pet, which makes the meshes pets/models/Pet1 and pets/models/Pet1-coarse and the template
/// pets/models/Pet1; and one for the mesh pets/models/Bowl.
std::vector<Job> PlanPets(const Source& looks, const Content& content);

}  // namespace Pack
