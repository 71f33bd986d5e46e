// What a pet is besides its id: how rare, and which animal.
#pragma once
#include <cstdint>
#include <string>

#include "engine/describe/names.h"

namespace QIV::Backend::Data::PetData {

enum class PetRarity : std::int32_t { Common, Uncommon, Rare, Mythic };
Engine::Enum<PetRarity::Common, PetRarity::Mythic> Names(PetRarity);

namespace PetRarityExtension {
/// In the player's language; empty for a number that is no rarity.
const std::string& ToTranslation(PetRarity rarity);
}  // namespace PetRarityExtension

}  // namespace QIV::Backend::Data::PetData

namespace QIV {

enum class PetAnimalType : std::int32_t { None = -1, Cat, Dog, Bear, Goat, Sheep };
Engine::Enum<PetAnimalType::None, PetAnimalType::Sheep> Names(PetAnimalType);

}  // namespace QIV
