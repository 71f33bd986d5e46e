// Small queries about catalog items.
#pragma once
#include <string>

#include "game/core/ids/item_type.h"
#include "game/core/ids/pet_id.h"

namespace QIV::Items::ItemHelper {

/// "3/5", or just "3" when `max` is below 1 or exceeded.
std::string GetDisplayAmount(int amount, int max);
/// Returns the XP (experience points) that come with buying this pet, or 0.
int GetPetBundleXP(Backend::Data::PetData::PetId pet);
/// The text that explains a power-up or a boost to its buyer. Throws for other items.
const std::string& DescriptionOf(ItemType item);

}  // namespace QIV::Items::ItemHelper
