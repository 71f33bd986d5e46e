// The kinds of items and currencies, and their ids at the backend.
#pragma once
#include <cstdint>
#include <string>

#include "engine/describe/names.h"
#include "game/core/ids/pet_id.h"

namespace QIV {

/// Grouped by hundreds: currencies and counters, power-ups, boosts before a level, pets, offers.
enum class ItemType : std::int32_t {
  DooberPet = -2,
  FeedPet = -1,
  Undefined = 0,
  Coins = 1,
  Lives = 2,
  Diamonds = 3,
  XP = 4,
  CI = 5,
  PowerUpFireball = 100,
  PowerUpClusterBomb = 101,
  PowerUpRainbowBlast = 102,
  AdditionalHopperBubbles = 200,
  AimLineExtension = 201,
  AdditionalLauncherSlot = 202,
  AdditionalHopperBubbles1 = 203,
  AdditionalHopperBubbles2 = 204,
  Pet = 300,
  PetShopReroll = 301,
  ValentinesBundle = 302,
  RefillLivesBundle = 500,
};
Engine::Enum<ItemType::DooberPet, ItemType::RefillLivesBundle> Names(ItemType);

/// Gems are the hard currency, coins the soft one.
enum class Currency : std::int32_t { None, HardCurrency, SoftCurrency };
Engine::Enum<Currency::None, Currency::SoftCurrency> Names(Currency);

namespace ItemTypeStringExtension {

/// The backend's id. Throws std::out_of_range for what the backend does not know.
std::string_view ToPlayfabString(ItemType type);
std::string ToPlayfabBundleString(ItemType type);
/// Returns Undefined for an unknown id, and for the id of PetShopReroll.
ItemType ToItemType(std::string_view playfabId);
ItemType ToItemType(Currency currency);
Currency ToCurrency(ItemType type);

/// `rangeEnd` is not part of the range.
constexpr bool IsItemTypeInIntRange(ItemType type, int rangeStart, int rangeEnd) {
  return static_cast<int>(type) >= rangeStart && static_cast<int>(type) < rangeEnd;
}
constexpr bool IsCurrency(ItemType type) { return IsItemTypeInIntRange(type, 1, 5); }
constexpr bool IsPowerUp(ItemType type) { return IsItemTypeInIntRange(type, 100, 200); }
constexpr bool IsPreGameBoost(ItemType type) { return IsItemTypeInIntRange(type, 200, 300); }

/// The item's name in the player's language.
const std::string& ToTranslation(ItemType type);
/// Reads names such as "Pet12". Returns None for anything else.
Backend::Data::PetData::PetId ToPetId(std::string_view name);

}  // namespace ItemTypeStringExtension
}  // namespace QIV
