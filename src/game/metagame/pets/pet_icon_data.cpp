/*
 * Searches the icon list in order, so the first entry for a kind wins.
 */
#include "game/metagame/pets/pet_icon_data.h"

ENGINE_REGISTER(PetIconData);

Engine::Asset<Engine::Sprite> PetIconData::GetIcon(QIV::PetAnimalType type) const {
  for (const PetIcon& icon : PetIcons)
    if (icon.PetType == type) return icon.Icon;
  return nullptr;
}
