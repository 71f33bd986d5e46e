// A pet's rarity and its species.
#pragma once
#include <cstdint>
#include <string>

#include "engine/describe/names.h"

namespace QIV::Backend::Data::PetData {

enum class PetRarity : std::int32_t { Common, Uncommon, Rare, Mythic };
Engine::Enum<PetRarity::Common, PetRarity::Mythic> Names(PetRarity);

namespace PetRarityExtension {
/// The rarity's name in the player's language; empty for an invalid value.
const std::string& ToTranslation(PetRarity rarity);
}  // namespace PetRarityExtension

}  // namespace QIV::Backend::Data::PetData

namespace QIV {

enum class PetAnimalType : std::int32_t { None = -1, Cat, Dog, Bear, Goat, Sheep };
Engine::Enum<PetAnimalType::None, PetAnimalType::Sheep> Names(PetAnimalType);

}  // namespace QIV
