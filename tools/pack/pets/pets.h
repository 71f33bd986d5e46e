// The pets' models. looks.pets lists the parts of each pet, and the .parts files beside it define them. A
// pet's kind, rarity and island come from Configurations/PetConfiguration.tree. content/README.md explains
// the format.
#pragma once
#include "pack/content.h"
#include "pack/store.h"

namespace Pack {

/// One job for each pet, which makes the meshes pets/models/Pet1 and pets/models/Pet1-coarse and the template
/// pets/models/Pet1; and one for the mesh pets/models/Bowl.
std::vector<Job> PlanPets(const Source& looks, const Content& content);

}  // namespace Pack
