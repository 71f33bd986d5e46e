/*
 * Looks up a rarity's display name through EnumService, which also serves items and pets.
 */
#include "game/core/ids/pet_rarity.h"

#include "game/util/enum_service.h"

namespace QIV::Backend::Data::PetData {

const std::string& PetRarityExtension::ToTranslation(PetRarity rarity) {
  return Vexo::EnumService::ToTranslation(rarity);
}

}  // namespace QIV::Backend::Data::PetData
