// What the pet shop knows about a pet, and what a tap on it leads to.
#pragma once
#include <functional>
#include <string>

#include "game/player/records/item_vo.h"
#include "game/player/records/shop_records.h"
#include "game/ui/ui_container.h"

namespace QIV::UI {

/// A copy, so that it holds when an answer comes after its tile has gone.
struct PetOffer {
  using PetId = Backend::Data::PetData::PetId;
  using PetRarity = Backend::Data::PetData::PetRarity;
  static PetOffer For(PetId pet);

  bool IsMythic() const { return data.rarity == PetRarity::Mythic; }
  /// It is for sale at the player's level.
  bool IsUnlocked() const { return !IsMythic() && missingLevels <= 0; }
  bool IsSleeping() const;
  /// "Lap cat"
  const std::string& KindText() const;

  /// Explains why it is out of reach, shows its stats, or buys it. `section` is the page of the list.
  void Choose(Vexo::UIContainer& petList, int section, std::function<void()> onOffline) const;

  PetId id = PetId::None;
  ItemVO item;  // of the catalog
  PetData data;
  ItemPriceCurrency cost;
  bool owned = false;
  int missingLevels = 0;  // negative when the player is past its level
};

/// All islands are built and full. Mythic pets have taken places that the last pets of the shop would need,
/// so from now on pets are sold without one, as those of events are given.
bool AllPlacesForPetsAreTaken();
/// On the island that is shown.
bool ShopHasRoomForPet();
/// Tells that no place is free, and whether building would help.
void ShowIslandFullDialog();

}  // namespace QIV::UI
