/*
 * Checks the islands' data in two ways. The first test loads the game's content and compares each
 * island with the backend's title data: its chest, the rarity of its upgrades, and the sum of all
 * pet places against the pets with a price. The second gives small made-up trees to the loader and
 * expects it to refuse the bad ones.
 */
#include "game/player/islands/island_data.h"

#include <gtest/gtest.h>

#include <set>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "game/player/islands/all_island_data.h"
#include "platform/backend/title.h"

namespace QIV::Metagame {
namespace {

TEST(IslandData, TheBackendHasEveryIslandsChestAndRaritiesAndAPetForEveryPlace) {
  Engine::TestWorld world;
  Engine::OpenContent();
  const auto title = Platform::Backend::Title::Read(Platform::Backend::TitleFiles::FromContent());
  IslandUpgradeRarityVO rarities;
  // Without this key, the table stays empty and the check of each upgrade below fails.
  for (const auto& [key, json] : title.fixedData)
    if (key == "islandUpgradeRarities") Engine::FromJsonText(rarities, json);
  // The island's id is part of the pair, because two islands can use the same upgrade id.
  std::set<std::pair<int, std::string>> upgradesWithRarity;
  for (const auto& island : rarities.islands)
    for (const auto& upgrade : island.Upgrades) upgradesWithRarity.emplace(island.IslandId, upgrade.Id);

  std::size_t places = 0;
  for (const auto& island : Engine::Load<Backend::AllIslandData>("islands/All")->islands) {
    const auto* chest = title.FindItem(island->IslandUpgrade().TreasureChestBundleId);
    EXPECT_TRUE(chest && chest->kind == Platform::Backend::CatalogItem::Kind::Chest) << island->Id();
    for (const bool isMajor : {true, false})
      for (const auto& upgrade : island->IslandUpgrade().Entries(isMajor))
        EXPECT_TRUE(upgradesWithRarity.contains({island->Id(), upgrade.Id}))
            << island->Id() << ' ' << upgrade.Id;
    places += island->TotalSpawnPoints();
  }
  EXPECT_EQ(places, title.petPrices.size())
      << "with too few pets in the shop, the last chest never opens; with too many, a pet has no home";
}

TEST(IslandData, RefusesUpgradesThatCouldNeverBeBuiltOrToldApart) {
  // The text stops inside the Minor list, so each file adds just one minor upgrade to the major
  // "a". The repeated id in "Twice" thus spans both lists.
  const std::string start = "+IslandData\n  islandUpgrade\n    Major\n      - Id=a\n    Minor\n      - ";
  Engine::TestWorld world({{"Sound.tree", start + "Id=b DependsOn=a"},
                           {"Twice.tree", start + "Id=a"},
                           {"Never.tree", start + "Id=b DependsOn=b"}});
  // The second upgrade of "Twice" has the id of the first. That of "Never" depends on itself.
  EXPECT_TRUE(Engine::Load<IslandData>("Sound"));
  EXPECT_THROW(Engine::Load<IslandData>("Twice"), Engine::ContentError);
  EXPECT_THROW(Engine::Load<IslandData>("Never"), Engine::ContentError);
}

}  // namespace
}  // namespace QIV::Metagame
