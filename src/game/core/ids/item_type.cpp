/*
 * Translates item types to and from backend ids, currencies, display names and pet ids. Both
 * directions of the backend mapping search one table, so a new item needs a single row there.
 * Unknown input is answered in different ways: a type without a row throws, while an unknown id,
 * currency or pet name yields Undefined or None.
 */
#include "game/core/ids/item_type.h"

#include <stdexcept>

#include "engine/base/log.h"
#include "game/util/enum_service.h"

namespace QIV::ItemTypeStringExtension {

namespace {
struct BackendId {
  ItemType type;
  std::string_view playfabId;
};
// DooberPet, FeedPet and Undefined have no row, so asking for their ids throws.
constexpr BackendId backendIds[] = {
    {ItemType::Coins, "CO"},
    {ItemType::Lives, "EN"},
    {ItemType::Diamonds, "GE"},
    {ItemType::XP, "XP"},
    {ItemType::CI, "CI"},
    {ItemType::PowerUpFireball, "Fireball"},
    {ItemType::PowerUpClusterBomb, "ClusterBomb"},
    {ItemType::PowerUpRainbowBlast, "RainbowBlast"},
    {ItemType::AdditionalHopperBubbles, "AdditionalHopperBubbles"},
    {ItemType::AimLineExtension, "AimLineExtension"},
    {ItemType::AdditionalLauncherSlot, "AdditionalLauncherSlot"},
    {ItemType::AdditionalHopperBubbles1, "AdditionalHopperBubbles1"},
    {ItemType::AdditionalHopperBubbles2, "AdditionalHopperBubbles2"},
    {ItemType::Pet, "PurchasablePet"},
    {ItemType::PetShopReroll, "PetShopReroll"},
    {ItemType::ValentinesBundle, "ValentinesBundle"},
    {ItemType::RefillLivesBundle, "RefillLivesBundle"},
};
}  // namespace

std::string_view ToPlayfabString(ItemType type) {
  for (const BackendId& id : backendIds)
    if (id.type == type) return id.playfabId;
  throw std::out_of_range("no backend id for the item type " +
                          std::string(Engine::NamesOf<ItemType>::Name(type)));
}
// PowerUpFireball gives "FireballBundle". A type without a row throws here too, from the inner
// call.
std::string ToPlayfabBundleString(ItemType type) { return std::string(ToPlayfabString(type)) + "Bundle"; }

ItemType ToItemType(std::string_view playfabId) {
  // The match is exact, so "CO" gives Coins but "co" gives Undefined. The row of PetShopReroll is
  // skipped, which makes its mapping one-way.
  for (const BackendId& id : backendIds)
    if (id.playfabId == playfabId && id.type != ItemType::PetShopReroll) return id.type;
  return ItemType::Undefined;
}

ItemType ToItemType(Currency currency) {
  switch (currency) {
    case Currency::HardCurrency: return ItemType::Diamonds;
    case Currency::SoftCurrency: return ItemType::Coins;
    default: return ItemType::Undefined;
  }
}
Currency ToCurrency(ItemType type) {
  switch (type) {
    case ItemType::Diamonds: return Currency::HardCurrency;
    case ItemType::Coins: return Currency::SoftCurrency;
    default: return Currency::None;
  }
}

const std::string& ToTranslation(ItemType type) {
  const std::string& text = Vexo::EnumService::ToTranslation(type);
  // A missing translation is only logged; the caller still receives the empty text.
  if (text.empty())
    Engine::Log::Error("No translation found for item " + std::string(Vexo::EnumService::ToName(type)));
  return text;
}

// "Pet12" gives the id 12; "None" and unknown names both give None.
Backend::Data::PetData::PetId ToPetId(std::string_view name) {
  return Backend::Data::PetData::PetIdNames::Value(name).value_or(Backend::Data::PetData::PetId::None);
}

}  // namespace QIV::ItemTypeStringExtension
