// UserService: the island that each pet lives on, and the pet that joins the player in a level.
#include <algorithm>
#include <charconv>

#include "engine/base/random.h"
#include "game/backend/actions/item_actions.h"
#include "game/backend/queue/action_factory.h"
#include "game/backend/queue/action_service.h"
#include "game/core/time/date_utilities.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/islands/island_data.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"

namespace QIV::Backend {

using Metagame::IslandData;

namespace {

constexpr int noIsland = -1;
constexpr std::string_view islandIndexKey = PetData::CustomDataIslandIndexKey;
constexpr std::string_view islandIdKey = PetData::CustomDataIslandIDKey;
/// The island ids that older clients used, in the order of the islands' indices.
constexpr std::array oldIslandIds{8, 2, 1, 7, 9};

const std::vector<Engine::Asset<IslandData>>& AllIslands() {
  return IslandUpgradeService::Instance().Model().Islands();
}

IslandData* IslandAt(int index) {
  if (index < 0 || index >= std::ssize(AllIslands())) return nullptr;
  return AllIslands()[static_cast<std::size_t>(index)].Get();
}

/// Reads an island's index or id from the pet's custom data. Returns nullopt if the key is missing, and
/// noIsland if the value isn't a number.
std::optional<int> ReadIslandNumber(const UserService::ItemVO& pet, std::string_view key) {
  const std::string* text = Vexo::FindValue(pet.InstanceCustomData, key);
  if (!text) return {};
  int number = noIsland;
  std::from_chars(text->data(), text->data() + text->size(), number);
  return number;
}

/// The island where the pet lives, or noIsland.
int IslandIndexOf(const UserService::ItemVO& pet) {
  return ReadIslandNumber(pet, islandIndexKey).value_or(noIsland);
}

/// Old versions of the game stored an island's id instead of its index. Returns the index of that island, or
/// noIsland if the pet has no such id.
int IslandIndexFromOldId(const UserService::ItemVO& pet) {
  const std::optional<int> oldId = ReadIslandNumber(pet, islandIdKey);
  if (!oldId) return noIsland;
  const auto found = std::ranges::find(oldIslandIds, *oldId);
  return found == oldIslandIds.end() ? noIsland : static_cast<int>(found - oldIslandIds.begin());
}

bool HasRoomForPet(int islandIndex) {
  const IslandData* island = IslandAt(islandIndex);
  return island && island->CurrentlyFreeSpawnPoints() > 0;
}

/// The island where an old version of the game has put the pet. Returns noIsland if there is none, or if the
/// pet can't stay there.
int OldIslandWithRoom(const UserService::ItemVO& pet) {
  if (ReadIslandNumber(pet, islandIndexKey)) return noIsland;  // old versions didn't store an index
  const int island = IslandIndexFromOldId(pet);
  const bool canStay = IslandUpgradeService::Instance().IsIslandUnlocked(island) && HasRoomForPet(island);
  return canStay ? island : noIsland;
}

/// Stores the island's index in the pet's custom data. With `upload`, also sends this data to the backend.
void StoreIslandIndex(UserService::ItemVO& pet, int islandIndex, bool upload) {
  const bool hasChanged = ReadIslandNumber(pet, islandIndexKey) != islandIndex;
  Vexo::SetValue(pet.InstanceCustomData, islandIndexKey, std::to_string(islandIndex));
  // Don't upload an unchanged index: for a pet without an island, this function runs at every update of the
  // inventory.
  if (upload && hasChanged)
    ActionService::Instance().ExecuteImmediate(ActionFactory::CreateActionForVO(
        PlayFabSetCustomItemDataVO{pet.ItemInstanceId, pet.InstanceCustomData}));
}

/// The highest unlocked island, or noIsland.
int ActiveIslandIndex() {
  const auto* active = IslandUpgradeService::Instance().GetActiveIslandUpgradeUserData();
  return active && IslandAt(active->IslandIndex) ? active->IslandIndex : noIsland;
}

}  // namespace

bool UserService::InventoryContainsPet(PetId pet) const {
  return InventoryService::Instance().ContainsItem(Data::PetData::PetIdNames::Name(pet));
}

int UserService::GetIslandIndexForPet(PetId pet) const {
  const ItemVO* item = InventoryService::Instance().GetItem(Data::PetData::PetIdNames::Name(pet));
  return item ? IslandIndexOf(*item) : noIsland;
}

/// Returns an island with room for a new pet: the one in view or, if that is full, the highest one with room.
int UserService::GetIslandIndexForPet() const {
  if (HasIslandFreeSpawnPoints(CurrentIsland)) return CurrentIsland;
  for (int index = ActiveIslandIndex(); index >= 0; --index)
    if (HasIslandFreeSpawnPoints(index)) return index;
  return noIsland;
}

bool UserService::HasIslandFreeSpawnPoints(int islandIndex) const { return HasRoomForPet(islandIndex); }

int UserService::FreeSpawnPointsWhenAllIsBuilt() const {
  int places = 0;
  for (const auto& island : AllIslands()) places += island->TotalSpawnPoints();
  return places - InventoryService::Instance().GetItemCount(Data::PetData::petItemClass);
}

IslandData* UserService::GetActiveIsland() const { return IslandAt(ActiveIslandIndex()); }
IslandData* UserService::GetIslandBeforeCurrent() const { return IslandAt(ActiveIslandIndex() - 1); }
IslandData* UserService::GetPreviousIslandData() const { return IslandAt(CurrentIsland - 1); }

/// Removes all pets from their islands.
void UserService::ResetPetAndIslandAssociationData() {
  for (const auto& island : AllIslands()) island->ResetPetToIslandAssociation();
}

void UserService::OnInventoryUpdated(InventoryService::Update) { AssignPetsToIslands(/*upload=*/true); }

/// Assigns all pets in the inventory to islands again. With `upload`, also tells the backend where new pets
/// live.
void UserService::AssignPetsToIslands(bool upload) {
  ResetPetAndIslandAssociationData();
  CheckItemsBeforeAddingToInventory(InventoryService::Instance().Items(), upload);
}

/// Puts each pet on its island, and finds an island for new pets. With `upload`, also tells the backend where
/// these live.
void UserService::CheckItemsBeforeAddingToInventory(std::vector<ItemVO>& items, bool upload) {
  // Begin with the pets that already have an island. Otherwise a new pet could take their spot.
  for (const ItemVO& item : items)
    if (item.IsPet()) AssignPetToIslandLocal(item);
  for (ItemVO& item : items) CheckItemBeforeAddingToInventory(item, upload);
}

/// Puts a pet on its island, or finds an island for it. Ignores other items.
void UserService::CheckItemBeforeAddingToInventory(ItemVO& item, bool upload) {
  if (!item.IsPet()) return;
  if (IslandIndexOf(item) >= 0)
    AssignPetToIslandLocal(item);
  else if (!AllIslands().empty())
    AssignPetToIslandOnline(item, GetIslandIndexForPet(), upload);
}

/// Gives the pet a home on the island. With `upload`, also tells the backend. But if an old version of the
/// game has put the pet on an island that still has room, the pet stays there.
void UserService::AssignPetToIslandOnline(ItemVO& item, int islandIndex, bool upload) {
  if (!item.IsPet() || item.ItemInstanceId.empty()) return;
  const int oldIsland = OldIslandWithRoom(item);
  const bool staysOnOldIsland = oldIsland != noIsland;
  if (staysOnOldIsland) {
    islandIndex = oldIsland;
    upload = true;  // the old version has only told the backend the island's id, not its index
  }
  StoreIslandIndex(item, islandIndex, upload);
  AssignPetToIslandLocal(item);  // lists the pet on this island
}

/// Adds the pet to the list of the island that its custom data names.
void UserService::AssignPetToIslandLocal(const ItemVO& item) {
  IslandData* island = IslandAt(IslandIndexOf(item));
  const PetId pet = ItemTypeStringExtension::ToPetId(item.ItemId);
  if (island && pet != PetId::None && std::ranges::count(island->AssociatedPetIDs(), pet) == 0)
    island->AssociatedPetIDs().push_back(pet);
}

/// A pet that has given its reward in a level is exhausted. When the pets have rested long enough, lets all
/// of them give rewards again.
void UserService::CheckPetRefresh() {
  const std::int64_t secondsLeft = exhaustedPets.nextRefresh - Vexo::DateUtilities::GetCurrentTimestamp();
  const std::int64_t longestRest = std::int64_t{BackendSettings::Instance().petRefreshTimer} * 3600;
  const bool wasClockWrong = secondsLeft > longestRest;
  if (secondsLeft < 0 || wasClockWrong) exhaustedPets = {};
}

/// Returns the player's pets of the highest rarity, but ignores exhausted pets.
std::vector<UserData::PetId> UserService::RarestRestedPets() const {
  auto& inventory = InventoryService::Instance();
  std::vector<PetId> rarestPets;
  Data::PetData::PetRarity highestRarity{};
  // Begin with the last item. The order matters, as ChoosePetForLevel picks a pet by a random index.
  for (auto item = inventory.Items().rbegin(); item != inventory.Items().rend(); ++item) {
    const PetId pet = item->IsPet() ? ItemTypeStringExtension::ToPetId(item->ItemId) : PetId::None;
    if (pet == PetId::None || std::ranges::count(exhaustedPets.pets, pet) > 0) continue;
    const auto rarity = CatalogHelper::GetPetRarity(item->ItemId);
    if (rarity > highestRarity) {
      highestRarity = rarity;
      rarestPets.clear();
    }
    if (rarity == highestRarity) rarestPets.push_back(pet);
  }
  return rarestPets;
}

/// Returns the pet that joins the player in the next level.
UserData::PetId UserService::GetNextRestedPet() {
  CheckPetRefresh();  // after a long enough rest, no pet is exhausted any more
  const PetId pet = ChoosePetForLevel();
  currentPetIfExhausted = pet;  // despite the field's name, also if the pet isn't exhausted
  return pet;
}

/// Returns one of RarestRestedPets or, if all pets are exhausted, the one bought last.
UserData::PetId UserService::ChoosePetForLevel() const {
  const std::vector<PetId> pets = RarestRestedPets();
  if (pets.empty()) return InventoryService::Instance().GetLatestPurchasedPet(fallbackPet);
  // Don't use Random::Gameplay(): the level has begun, and its seed alone must decide the next bubbles.
  // Int excludes its upper limit.
  const int randomIndex = Engine::Random::Visuals().Int(0, static_cast<int>(pets.size()));
  return pets[static_cast<std::size_t>(randomIndex)];
}

}  // namespace QIV::Backend
