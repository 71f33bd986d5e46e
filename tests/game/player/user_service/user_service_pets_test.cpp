/*
 * Checks on which island a pet is placed and which pet accompanies the player into the next level.
 * Placement combines the inventory, the place stored with each pet and the free room on the
 * unlocked islands, and new places are queued for upload, which the tests count. The choice for a
 * level depends on rarity, purchase date and the list of exhausted pets. The tests of placement
 * need the islands from the helper in the fixture, while those of the choice do without them.
 */
#include "engine/assets/asset.h"
#include "engine/base/random.h"
#include "game/player/islands/all_island_data.h"
#include "game/player/player_device.h"

namespace QIV::Backend {
namespace {

class PlayersPets : public PlayerTest {
 protected:
  using PetId = UserData::PetId;

  static PlayFab::ItemInstance Pet(int number, Vexo::PairList<std::string> customData = {},
                                   std::string date = {}) {
    // The instance id is derived from the number too: 5 gives "Pet5" and "Pet5-1". Use each number
    // once per inventory, or two pets would share an instance.
    const std::string id = "Pet" + std::to_string(number);
    return {.ItemId = id,
            .ItemClass = "PurchasablePet",
            .ItemInstanceId = id + "-1",
            .PurchaseDate = date,
            .CustomData = customData};
  }
  /// Makes four islands with room for one pet each. Three are unlocked.
  static void MakeIslands() {
    AllIslandData all;
    for (int index = 0; index < 4; ++index) {
      auto& island = all.islands.emplace_back(new Metagame::IslandData);
      island->IslandUpgrade().InitialSpawnPoints = 1;
      if (index < 3) Islands().UnlockIsland(index);
    }
    Islands().Model().LoadIslandUpgradeData(all);
    User().InitializeGame();
  }
};

// The islands 0 to 2 are unlocked, island 3 is locked, and each has room for one pet. The player looks at
// island 0, where pet 4 already lives.
TEST_F(PlayersPets, ANewPetGoesToTheHighestUnlockedIslandWithRoom) {
  MakeIslands();
  Info info = NewAccount();
  // Stored places must be taken before new ones are given out. Pet 4 holds island 0, so pet 1 gets
  // island 2, pet 2 gets island 1, and nothing is left for pet 3.
  info.UserInventory = {Pet(1), Pet(2), Pet(3), Pet(4, {{"islandIndex", "0"}})};
  LogIn(info);
  const auto islandOf = [](int pet) { return User().GetIslandIndexForPet(PetId{pet}); };
  constexpr int none = -1;
  EXPECT_EQ(islandOf(4), 0) << "the pet must keep its place, though it comes last in the inventory";
  EXPECT_EQ(islandOf(1), 2);
  EXPECT_EQ(islandOf(2), 1);
  EXPECT_EQ(islandOf(3), none) << "all unlocked islands are full";
  // The island's own list of pets must agree with the index that is looked up by pet.
  const auto& highestUnlockedIsland = *User().GetActiveIsland();
  EXPECT_EQ(highestUnlockedIsland.AssociatedPetIDs(), std::vector{PetId{1}});
  EXPECT_FALSE(User().HasFreeSpaceForNewPets());
  EXPECT_EQ(CountQueued("SetCustomItemData"), 3) << "the new places of three pets must be saved";

  // An update without items removes no pets. It only makes the service look for places again,
  // which is how pet 3 moves in below once island 3 is unlocked.
  Inventory().UpdateItems({});
  EXPECT_EQ(CountQueued("SetCustomItemData"), 3)
      << "a pet that stays without an island must not be saved again";
  Islands().UnlockIsland(3);
  Inventory().UpdateItems({});
  EXPECT_EQ(islandOf(3), 3);
}

// Older versions stored the id of a pet's island instead of its index. The ids of the first islands are 8
// and 2.
TEST_F(PlayersPets, APetStaysWhereAnOlderVersionHasPlacedItAndItsPlaceIsUploaded) {
  const char* idOfSecondIsland = "2";
  const char* idOfNoIsland = "5";
  // The pets arrive before the islands exist, so the old ids can be matched to an index only when
  // the islands are loaded. Id 2 belongs to the second island, which has index 1.
  Inventory().UpdateItems({Pet(1, {{"islandID", idOfSecondIsland}}), Pet(2, {{"islandID", idOfNoIsland}})});
  MakeIslands();
  EXPECT_EQ(User().GetIslandIndexForPet(PetId{1}), 1);
  EXPECT_EQ(User().GetIslandIndexForPet(PetId{2}), 0)
      << "this pet must go to the player's island, like a new one";
  EXPECT_EQ(CountQueued("SetCustomItemData"), 1) << "the place of the first pet must be uploaded";
}

TEST_F(PlayersPets, TheRarestRestedPetJoinsTheNextLevel) {
  EXPECT_EQ(User().GetNextRestedPet(), PetId{3}) << "a player without pets gets the default pet";
  Catalog().UpdateItems(
      std::vector<PlayFab::CatalogItem>{{.ItemId = "Pet5", .CustomData = R"({"rarity":2})"},
                                        {.ItemId = "Pet6", .CustomData = R"({"rarity":3})"}});
  // The order of the list matches neither rarity nor date, so a choice by position would fail.
  Inventory().UpdateItems({Pet(5, {}, "2027-01-01"), Pet(7, {}, "2027-01-03"), Pet(6, {}, "2027-01-02")});
  // The refresh must lie ahead, or the pets marked in the loop would count as rested again.
  User().exhaustedPets.nextRefresh = Timestamp() + 100;
  // Pet 7 is in no catalog, so it comes last. When all are exhausted, the latest pet comes, which is 7, too.
  for (const int expected : {6, 5, 7, 7}) {
    EXPECT_EQ(User().GetNextRestedPet(), PetId{expected});
    // Each chosen pet is marked as exhausted, so the next round must pass it over: first rarity 3,
    // then rarity 2, then the pet without a catalog entry.
    User().exhaustedPets.pets.push_back(PetId{expected});
  }
  SkipTime(101);
  EXPECT_EQ(User().GetNextRestedPet(), PetId{6}) << "after 100 s, all pets must have rested";

  // Pet 6 is listed as exhausted, but the absurdly distant refresh must make the list void, or pet
  // 5 would be chosen.
  User().exhaustedPets = {.nextRefresh = Timestamp() + 1000 * day, .pets = {PetId{6}}};
  EXPECT_EQ(User().GetNextRestedPet(), PetId{6}) << "a rest of 1000 days comes from a wrong clock";
}

TEST_F(PlayersPets, TheChoiceOfAPetDoesNotChangeTheRandomBubblesOfTheLevel) {
  Inventory().UpdateItems({Pet(5, {}, "2027-01-01"), Pet(6, {}, "2027-01-02")});
  Engine::Random::Gameplay().Seed(7);
  // This is the first number after the seed. With the same seed again, a choice that drew from
  // this generator would leave a later number for the comparison.
  const std::uint32_t next = Engine::Random::Gameplay().Next();
  Engine::Random::Gameplay().Seed(7);
  User().GetNextRestedPet();
  EXPECT_EQ(Engine::Random::Gameplay().Next(), next);
}

}  // namespace
}  // namespace QIV::Backend
