// A pet in the pet shop: its price and state, and what happens when the player chooses it.
#pragma once
#include <functional>
#include <string>

#include "game/player/records/item_vo.h"
#include "game/player/records/shop_records.h"
#include "game/ui/ui_container.h"

namespace QIV::UI {

/// Copies all data, as the answer to a purchase may come after the shop has closed.
struct PetOffer {
  using PetId = Backend::Data::PetData::PetId;
  using PetRarity = Backend::Data::PetData::PetRarity;
  static PetOffer For(PetId pet);

  bool IsMythic() const { return data.rarity == PetRarity::Mythic; }
  /// Whether the pet is for sale at the player's level.
  bool IsUnlocked() const { return !IsMythic() && missingLevels <= 0; }
  bool IsSleeping() const;
  /// The pet's kind as players read it, such as "Lap cat".
  const std::string& KindText() const;

  /// Shows the pet's stats if the player owns it. Otherwise, buys the pet or explains why it can't be bought.
  /// `section` is the level that unlocks the pet's page in the shop.
  void Choose(Vexo::UIContainer& petList, int section, std::function<void()> onOffline) const;

  PetId id = PetId::None;
  ItemVO item;  // the pet in the catalog
  PetData data;
  ItemPriceCurrency cost;
  bool owned = false;
  int missingLevels = 0;  // to win before the pet is for sale; may be negative
};

/// Whether all major upgrades are built, and no island has a free place for a pet. The shop then still sells
/// pets for coins, although they can't be placed.
bool AllPlacesForPetsAreTaken();
/// Whether the current island has a free place for a pet, or the shop sells pets that can't be placed.
bool MayBuyAnotherPet();
/// Tells the player that no place is free, and whether building would help.
void ShowIslandFullDialog();

}  // namespace QIV::UI
