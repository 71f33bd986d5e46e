/*
 * Collects what coins could buy by asking the island, inventory and pet services afresh on each
 * call, so a result goes stale once the player buys something. Both pet functions share one
 * filter: the count takes its result whole, while the shop list also drops locked pets.
 */
#include "game/debug/journey/wares.h"

#include "game/metagame/screens/pet_offer.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/islands/island_upgrade_service.h"

namespace QIV::Debug::Wares {

namespace {
/// Returns the pets that the player lacks. Leaves out mythic pets, as they don't cost coins.
std::vector<UI::PetOffer> MissingPets() {
  std::vector<UI::PetOffer> missing;
  // Without drop tables the list stays empty, so CountMissingPets() returns 0.
  if (const auto* tables = InventoryService::Instance().PetDropTables())
    for (const auto& table : *tables)
      for (const auto pet : table.Pets)
        if (auto offer = UI::PetOffer::For(pet); !offer.owned && !offer.IsMythic())
          missing.push_back(std::move(offer));
  return missing;
}
}  // namespace

std::vector<Item> OrderBoardItems() {
  auto& upgrades = IslandUpgradeService::Instance();
  const auto& island = *upgrades.GetIslandUpgradeData();
  std::vector<Item> items;
  // Large upgrades come first, to match the board from the top.
  for (const bool isMajor : {true, false})  // large and small upgrades
    for (const auto& upgrade : island.Entries(isMajor))
      if (upgrades.IsUpgradeAvailable(upgrade.Id, isMajor))
        items.push_back({.name = upgrade.Id, .price = upgrades.GetIslandUpgradeCost(upgrade.Id)});
  // The way to the next island joins the list only after the last upgrade, and goes away once that
  // island is unlocked.
  if (upgrades.IsIslandFullyUpgraded() && !upgrades.IsLastIsland() && !upgrades.IsNextIslandUnlocked())
    items.push_back({.name = std::string(nextIsland), .price = island.NextIslandUnlock.Coins});
  return items;
}

std::vector<Item> PetsForSale() {
  std::vector<Item> pets;
  // This limit empties the shop list, but CountMissingPets() ignores it.
  if (!UI::MayBuyAnotherPet()) return pets;
  for (const UI::PetOffer& offer : MissingPets())
    if (offer.IsUnlocked())
      pets.push_back({.name = offer.item.ItemId,
                      .price = static_cast<int>(offer.cost.price),
                      .level = offer.data.level});
  return pets;
}

int CountMissingPets() { return static_cast<int>(MissingPets().size()); }

}  // namespace QIV::Debug::Wares
