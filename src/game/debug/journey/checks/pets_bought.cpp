// Each pet of the shop that the robot owns has cost its price, once.
#include <set>

#include "engine/system/simulation.h"
#include "game/debug/journey/checks/earnings.h"
#include "game/debug/journey/rule.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/user_service.h"

namespace QIV::Debug {

namespace {
// Remembers the pets already handled, including the mythic ones, for which no price is counted.
struct PetsPaid {
  std::set<std::string> itemIds;
};

const Check petsBoughtCheck("pets bought", [](Robot& robot) {
  namespace service = com::kvib::qiv::service;
  // A killed game may not have saved a new pet, so its price isn't counted in that frame.
  if (!Sight::GameIsLoaded() || Engine::Simulation::Killed()) return;
  const auto& catalog = service::CatalogService::Instance();
  for (const auto& item : service::InventoryService::Instance().Items()) {
    // The insertion succeeds only the first time an id is seen, so a pet that stays in the
    // inventory isn't charged again in the next frame.
    if (!item.IsPet() || !robot.Memory<PetsPaid>().itemIds.insert(item.ItemId).second) continue;
    if (catalog.GetPetItemData(item.ItemId).rarity == Backend::Data::PetData::PetRarity::Mythic) continue;
    const int price = static_cast<int>(Backend::UserService::Instance().GetItemPriceAndCurrency(item).price);
    robot.Note("has bought " + item.ItemId + " for " + std::to_string(price) + " coins");
    robot.NoteProgress();
    // Spending counts as negative earnings: a pet for 500 coins adds -500.
    robot.Memory<Earnings>().other += {.coins = -price};
  }
});
}  // namespace

}  // namespace QIV::Debug
