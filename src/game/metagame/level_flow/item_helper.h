// Small questions about items of the catalog.
#pragma once
#include <string>

#include "game/core/ids/item_type.h"
#include "game/core/ids/pet_id.h"

namespace QIV::Items::ItemHelper {

/// "3/5" within a limit; "3" without one (`max` below 1) and above it.
std::string GetDisplayAmount(int amount, int max);
/// The XP that come with buying this pet; 0 when its bundle holds none.
int GetPetBundleXP(Backend::Data::PetData::PetId pet);
/// Of a power-up or a boost: "PurchaseFlow/AimLineExtensionDescription" in the player's language.
const std::string& DescriptionOf(ItemType item);

}  // namespace QIV::Items::ItemHelper
