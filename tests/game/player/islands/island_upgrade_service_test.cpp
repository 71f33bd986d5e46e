#include "game/player/islands/island_upgrade_service.h"

#include <gtest/gtest.h>

#include "engine/assets/bundle.h"
#include "engine/system/files.h"
#include "engine/system/simulation.h"
#include "game/account_game.h"
#include "game/player/islands/built_upgrades.h"
#include "game/util/file_helper.h"
#include "platform/crash_reports_for_tests.h"
#include "platform/mutations.h"
#include "platform/service_settings.h"

namespace com::kvib::qiv::service {
namespace {

namespace FileHelper = lib::util::FileHelper;
using QIV::Metagame::IslandRarity;

/// Two small islands in place of the game's own.
void LoadTwoIslands() {
  Engine::Assets::AddText({{"TwoIslands.tree", R"(+AllIslandData
  islands
    +IslandData id=8
      islandUpgrade TreasureChestBundleId=TreasureChest8 InitialSpawnPoints=1
        NextIslandUnlock Coins=300
        Major
          - Id=major1 DefaultColorIndex=2
          - Id=major3 DependsOn=major1 UnlockSpawnPoints=1 DefaultColorIndex=1
        Minor
          - Id=minor1 DependsOn=major3
    +IslandData id=2
      islandUpgrade InitialSpawnPoints=4
        Major
          - Id=major1
        Minor
          - Id=minor1
)"}});
  IslandUpgradeService::Instance().Model().LoadIslandUpgradeData(
      *Engine::Load<QIV::Backend::AllIslandData>("TwoIslands"));
}

class IslandUpgrades : public testing::Test, public Engine::Tracked {
 protected:
  /// On the first island, in coins. The game sells major1 in the tutorial, where it costs less.
  static constexpr int major1Price = 100, major3Price = 350, minor1Price = 50;

  void SetUp() override { Start(); }
  void Start() {
    ASSERT_TRUE(game.Start());
    LoadTwoIslands();
    game.User().IslandUpgradeRarities = {
        {{8, {{"major1", IslandRarity::Mythic}, {"major3", IslandRarity::Rare}, {"minor1"}}},
         {2, {{"major1", IslandRarity::Mythic}, {"minor1"}}}}};
    game.User().RarityPrices.IslandCosts = {
        {IslandRarity::Common, 50}, {IslandRarity::Rare, 350}, {IslandRarity::Mythic, 500}};
    game.User().CurrentIslandId = 8;
  }
  static IslandUpgradeService& Service() { return IslandUpgradeService::Instance(); }
  static QIV::Metagame::IslandData& Island(int index) { return *Service().Model().Islands()[index]; }
  static int RoomForPets() { return Island(0).CurrentlyAvailableSpawnPoints(); }
  int Coins() { return game.User().Coins.Value(); }
  void SetCoins(int coins) {
    coins > Coins()   ? game.User().AddCoins(coins - Coins())
    : coins < Coins() ? game.User().ConsumeCoins(Coins() - coins)
                      : void();
    ASSERT_TRUE(game.EmptyQueue());
  }
  void BuildMajorUpgrades() {
    Service().UnlockUpgrade("major1", /*isMajor=*/true);
    Service().UnlockUpgrade("major3", /*isMajor=*/true);
  }
  /// Fills `announcedUpgrades` from now on.
  void ListenToMajorUpgrades() {
    Service().OnMajorUpgradeUnlocked.RegisterListener(Engine::Listen<&IslandUpgrades::OnAnnounced>(this));
  }
  void OnAnnounced(const IslandUpgradeService::IslandUpgradeEntryVO& upgrade) {
    announcedUpgrades += upgrade.Id + ' ';
  }

  AccountGame game;
  std::string announcedUpgrades;
};

// The island has the upgrades major1, then major3, then minor1. It has room for one pet, and for two once
// major3 is built. IsUpgradeAvailable("major3", …) says whether it is its turn, whatever it costs. Without
// arguments, it says whether the player can afford anything.
TEST_F(IslandUpgrades, AnUpgradeIsBuiltInItsTurnAndPaidOnce) {
  ListenToMajorUpgrades();
  constexpr int coinsLeft = major3Price - 1;
  SetCoins(major1Price + coinsLeft);
  Service().UnlockUpgrade("major3", /*isMajor=*/true);   // needs major1
  Service().UnlockUpgrade("major1", /*isMajor=*/false);  // is no minor upgrade
  EXPECT_EQ(Coins(), major1Price + coinsLeft) << "nothing may be paid, as nothing can be built";

  for (int time = 0; time < 2; ++time) Service().UnlockUpgrade("major1", /*isMajor=*/true);
  EXPECT_EQ(Coins(), coinsLeft) << "the second call must not pay again";

  EXPECT_TRUE(Service().IsUpgradeAvailable("major3", /*isMajor=*/true));
  EXPECT_FALSE(Service().IsUpgradeAvailable()) << "the player lacks a coin for major3";
  Service().UnlockUpgrade("major3", /*isMajor=*/true);
  EXPECT_EQ(RoomForPets(), 1) << "major3 must not be built without the coins";

  SetCoins(major3Price + 10);
  EXPECT_TRUE(Service().IsUpgradeAvailable());
  Service().UnlockUpgrade("major3", /*isMajor=*/true);
  EXPECT_EQ(Coins(), 10);
  EXPECT_EQ(RoomForPets(), 2);
  EXPECT_EQ(announcedUpgrades, "major1 major3 ");
}

TEST_F(IslandUpgrades, BuiltUpgradesStayAfterAKillAndAfterTheLossOfTheirFile) {
  SetCoins(major1Price + major3Price + 10);
  BuildMajorUpgrades();
  // Each has got its default colour.
  const std::string progress =
      R"({"Upgrades":[{"IslandIndex":0,"Major":["major1","major3"],"Minor":[],)"
      R"("Colors":[{"UpgradeId":"major1","ColorIndex":2},{"UpgradeId":"major3","ColorIndex":1}]}]})";

  game.Kill();
  Start();
  EXPECT_EQ(Service().Model().UserIslandUpgradeDataJson(), progress);
  EXPECT_EQ(game.CoinsOnBackend(), 10);
  EXPECT_EQ(Coins(), 10);

  game.Quit();
  ASSERT_TRUE(Engine::Files::Delete(game.Folder() + "/island_upgrades.dat"));
  Start();
  EXPECT_EQ(Service().Model().UserIslandUpgradeDataJson(), progress) << "it must come from the backend";
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

// Kills the game before the first, second … write of the purchase, until it is done.
TEST_F(IslandUpgrades, AKillLeavesTheUpgradeAndItsPriceOrNeither) {
  bool killed = true;
  for (int writes = 0; killed; ++writes) {
    SCOPED_TRACE(writes);
    Service().ResetUserIslandUpgrades(0);
    SetCoins(major1Price + 50);
    Engine::Simulation::Kill(writes);
    Service().UnlockUpgrade("major1", /*isMajor=*/true);
    killed = Engine::Simulation::Killed();
    game.Kill();
    Start();
    const bool isBuilt = Service().IsUpgradeUnlocked("major1", /*isMajor=*/true);
    const int expectedCoins = isBuilt ? 50 : major1Price + 50;
    EXPECT_EQ(game.CoinsOnBackend(), expectedCoins);
    EXPECT_EQ(Coins(), expectedCoins);
  }
}

// The first island has the upgrades major1, major3 and minor1.
TEST_F(IslandUpgrades, TheNextIslandNeedsAllUpgradesOfTheFirstOneAndItsPrice) {
  SetCoins(1000);
  BuildMajorUpgrades();
  Service().UnlockNextIsland();
  EXPECT_FALSE(Service().IsNextIslandUnlocked()) << "minor1 is missing";

  Service().UnlockUpgrade("minor1", /*isMajor=*/false);
  const int islandPrice = Island(0).IslandUpgrade().NextIslandUnlock.Coins;
  SetCoins(islandPrice - 1);
  EXPECT_FALSE(Service().IsUpgradeAvailable()) << "the player lacks a coin for the next island";
  // UnlockNextIsland returns the next island even if the coins don't suffice.
  EXPECT_EQ(Service().UnlockNextIsland(), &Island(1).IslandUpgrade());
  EXPECT_FALSE(Service().IsNextIslandUnlocked());

  SetCoins(islandPrice + 1000);
  EXPECT_TRUE(Service().IsUpgradeAvailable());
  Service().UnlockNextIsland();
  EXPECT_EQ(Service().GetActiveIslandUpgradeUserData()->IslandIndex, 1);
  EXPECT_EQ(game.CoinsOnBackend(), 1000);
  EXPECT_FALSE(Service().IsUpgradeAvailable())
      << "the player is still on the first island, where nothing is left to buy";
}

// On the second island, which is the last one, major1 costs 500 coins and minor1 costs 50.
TEST_F(IslandUpgrades, TheLastIslandIsDoneOnceItsMajorUpgradesAreBuilt) {
  Service().UnlockIsland(1);
  game.User().CurrentIsland = 1, game.User().CurrentIslandId = 2;
  SetCoins(500 + 50);
  EXPECT_TRUE(Service().HasUpgradableOrUnlockableIslandsLeft());

  Service().UnlockUpgrade("major1", /*isMajor=*/true);
  EXPECT_FALSE(Service().HasUpgradableOrUnlockableIslandsLeft());
  Service().UnlockUpgrade("minor1", /*isMajor=*/false);
  EXPECT_EQ(Service().UnlockNextIsland(), nullptr) << "there is no third island";
  EXPECT_EQ(game.CoinsOnBackend(), 0);
}

// The island has the upgrades major1, major3 and minor1, room for two pets, and the chest "TreasureChest8".
TEST_F(IslandUpgrades, TheTreasureChestNeedsAllUpgradesAndPetsOfTheIslandAndPaysOnce) {
  SetCoins(major1Price + major3Price + minor1Price);
  BuildMajorUpgrades();
  Service().UnlockUpgrade("minor1", /*isMajor=*/false);
  ASSERT_TRUE(game.EmptyQueue());
  Island(0).AssociatedPetIDs().resize(1);
  EXPECT_TRUE(Island(0).isChestUnlocked()) << "this must only depend on the upgrades, not on the pets";
  EXPECT_FALSE(Service().IsTreasureChestAvailable()) << "a pet is missing";

  Island(0).AssociatedPetIDs().resize(2);
  Service().GrantTreasureChest();
  Service().GrantTreasureChest();  // before the backend has answered the first call
  ASSERT_TRUE(game.EmptyQueue());
  EXPECT_TRUE(Service().WasTreasureChestGranted());
  EXPECT_FALSE(Service().WasTreasureChestGranted(&Island(1)));
  const auto& rewards = *QIV::CatalogService::Instance().GetItemRewards("TreasureChest8");
  const auto coinsInChest = std::ranges::find(rewards, QIV::ItemType::Coins, &QIV::Reward::itemType);
  ASSERT_NE(coinsInChest, rewards.end());
  EXPECT_EQ(Coins(), coinsInChest->amount) << "the second call must not pay again";
  EXPECT_EQ(game.CoinsOnBackend(), Coins());
}

// The price of an upgrade depends on its rarity. An unknown upgrade such as "major9" counts as common.
TEST_F(IslandUpgrades, AnUpgradeWithoutAValidPriceCosts100CoinsAndIsReported) {
  CrashReportsForTests reports;
  Engine::Log::Quiet(true);
  auto& priceOfCommonUpgrades = game.User().RarityPrices.IslandCosts[0];
  priceOfCommonUpgrades.Cost = 0;
  EXPECT_EQ(Service().GetIslandUpgradeCost(/*islandId=*/2, "major9"), 100);
  Engine::Log::Quiet(false);
  EXPECT_EQ(reports.Take(),
            (std::vector<std::string>{"Could not get rarity for Island: 2, Upgrade: major9 | ",
                                      "Could not get IslandUpgradeCost for rarity 'Common' | "}));
}

// Older versions saved no colours. They also had an upgrade "gone", which the island no longer has.
TEST_F(IslandUpgrades, BuiltUpgradesWithoutAColourGetTheirDefaultColour) {
  auto& model = Service().Model();
  model.SetUserIslandUpgradeDataJson(
      R"({"Upgrades":[{"IslandIndex":0,"Major":["major1","major3","gone"],)"
      R"("Minor":["minor1"],"Colors":[{"UpgradeId":"major1","ColorIndex":0}]}]})");
  Service().HandleMigrationOfUserIslandUpgradeDataForCustomColors();
  model.SetCustomColorForUpgrade(/*islandIndex=*/0, "minor1", 2);
  model.LoadUserIslandUpgradeDataFromDisk();

  const auto colourOf = [&](const char* id) { return model.GetCustomColorOfUpgrade(/*islandIndex=*/0, id); };
  EXPECT_EQ(colourOf("major1"), 0) << "the saved colour must stay";
  EXPECT_EQ(colourOf("major3"), 1) << "this is its default colour";
  EXPECT_EQ(colourOf("minor1"), 2) << "this colour was chosen above";
  EXPECT_EQ(colourOf("gone"), -1) << "it must have no colour";
  EXPECT_EQ(model.FindEntry(0)->Colors.size(), 3u);
}

class IslandFiles : public testing::Test {
 protected:
  IslandFiles() {
    Platform::ServiceSettings::Set("island_upgrades_password", password);
    Platform::ServiceSettings::Set("talking_heads_password", password);
  }
  static std::string Path(std::string_view file) {
    return Engine::Files::DataFolder() + '/' + std::string(file);
  }

  const std::string password = std::string(32, 'p');
  Engine::TestWorld world;
  CrashReportsForTests reports;
  model::IslandUpgradeModel& model = IslandUpgradeService::Instance().Model();
};

TEST_F(IslandFiles, TheFileOfOlderVersionsIsReadOnlyOnceAndNeverDeleted) {
  const std::string progress = ProgressJson({.majors = {"a"}});
  FileHelper::WriteEncryptedJsonFile(progress, password, Path(model.SAVE_FILE_OLD));
  model.LoadUserIslandUpgradeDataFromDisk();  // also writes the progress into the new file
  EXPECT_TRUE(Engine::Files::Exists(Path(model.SAVE_FILE_OLD)));

  FileHelper::WriteEncryptedJsonFile(ProgressJson({.majors = {"b"}}), password, Path(model.SAVE_FILE_OLD));
  model.ClearUserData();
  model.LoadUserIslandUpgradeDataFromDisk();
  EXPECT_EQ(model.UserIslandUpgradeDataJson(), progress) << "the second start must read the new file";
}

TEST_F(IslandFiles, AnUnreadableFileLeavesNoProgressUntilItIsCleared) {
  const char* numberInsteadOfList = R"({"Upgrades":7})";
  FileHelper::WriteSaltedBase64JsonFile(numberInsteadOfList, password, Path(model.SAVE_FILE));
  model.LoadUserIslandUpgradeDataFromDisk();
  EXPECT_TRUE(reports.Take().at(0).starts_with("LoadUserIslandUpgradeDataFromDisk"));
  EXPECT_EQ(IslandUpgradeService::Instance().GetActiveIslandUpgradeUserData(), nullptr);

  IslandUpgradeService::Instance().Clear();
  EXPECT_EQ(model.UserIslandUpgradeDataJson(), ProgressJson({}))
      << "the player must begin anew, on the first island and without upgrades";
}

// The test changes each letter of the file in turn. If only the name of the checksum is damaged, the file can
// still be read whole. Otherwise the copy from the save before must be read.
TEST_F(IslandFiles, ADamagedFileIsReadWholeOrReplacedByTheCopyBeforeIt) {
  const std::string before = ProgressJson({.majors = {"a"}});
  const std::string last = ProgressJson({.majors = {"a", "b"}, .minors = {"x"}});
  for (const std::string& progress : {before, last}) {
    model.SetUserIslandUpgradeDataJson(progress);
    model.SaveUserIslandUpgradeDataToDisk();
  }
  const std::string path = Path(model.SAVE_FILE), copyPath = Engine::Files::OlderCopy(path);
  const std::string file = Engine::Files::Read(path).value(), copy = Engine::Files::Read(copyPath).value();

  Engine::Log::Quiet(true);
  for (std::size_t at = 0; at < file.size(); ++at) {
    std::string damaged = file;
    damaged[at] = damaged[at] == 'A' ? 'B' : 'A';
    Engine::Files::Write(path, damaged);
    Engine::Files::Write(copyPath, copy);
    model.ClearUserData();
    model.LoadUserIslandUpgradeDataFromDisk();
    const std::string loaded = model.UserIslandUpgradeDataJson();
    ASSERT_TRUE(loaded == before || loaded == last) << at << ": " << loaded;
  }
  Engine::Log::Quiet(false);
}

// IsBehind compares the player's progress with another device's.
TEST_F(IslandFiles, ProgressIsBehindWithFewerMajorsOrWithAsManyMajorsAndFewerMinors) {
  model.SetUserIslandUpgradeDataJson(ProgressJson({.majors = {"a"}, .minors = {"x"}}));
  EXPECT_TRUE(model.IsBehind(ProgressJson({.majors = {"a", "b"}, .minors = {}})));
  EXPECT_TRUE(model.IsBehind(ProgressJson({.majors = {"a"}, .minors = {"x", "y"}})));
  EXPECT_FALSE(model.IsBehind(ProgressJson({.majors = {"a"}, .minors = {"y"}})));
  EXPECT_FALSE(model.IsBehind(ProgressJson({.majors = {}, .minors = {"x", "y", "z"}})));
}

// The number of built major upgrades must be exactly that of the island. An older version had a major upgrade
// "gone" that the island no longer has. With it, the numbers differ.
TEST_F(IslandFiles, AnIslandWithMoreMajorUpgradesThanItHasNowIsNotFullyUpgraded) {
  LoadTwoIslands();
  const auto isFullyUpgradedWith = [&](const std::vector<std::string>& majors) {
    model.SetUserIslandUpgradeDataJson(ProgressJson({.majors = majors, .minors = {"minor1"}}));
    return IslandUpgradeService::Instance().IsIslandFullyUpgraded(/*index=*/0, /*onlyMajors=*/false);
  };
  EXPECT_TRUE(isFullyUpgradedWith({"major1", "major3"}));
  EXPECT_FALSE(isFullyUpgradedWith({"major1", "major3", "gone"}));
}

// A talking head is the character who comments on a new upgrade. An upgrade without one gets the hero.
TEST_F(IslandFiles, TheTalkingHeadsOfUpgradesStayUnlessTheFileHasNewOnes) {
  using QIV::FTUE::TalkingHeadCharacter;
  using Heads = QIV::Metagame::IslandToasterTalkingHeads;
  Heads{{{8, "major1", TalkingHeadCharacter::SecondCharacter},
         {8, "major1", TalkingHeadCharacter::ThirdCharacter}}}
      .SerializeToDisk();
  Heads heads;
  heads.DeserializeFromDisk();
  // An empty file must not delete what was read before.
  Heads().SerializeToDisk();
  heads.DeserializeFromDisk();
  // If an upgrade has two entries, the first one counts.
  EXPECT_EQ(heads.GetCharacter(8, "major1"), TalkingHeadCharacter::SecondCharacter);
  EXPECT_EQ(heads.GetCharacter(2, "major1"), TalkingHeadCharacter::HeroCharacter);
}

TEST_F(IslandFiles, MutatedFilesAreReadOrIgnoredButNeverCrash) {
  LoadTwoIslands();
  auto& service = IslandUpgradeService::Instance();
  QIV::Metagame::IslandToasterTalkingHeads heads{{{8, "major1"}}};
  const std::string headsJson = Engine::ToJsonText(heads);
  const std::string progress = ProgressJson({.majors = {"major1"}, .minors = {"minor1"}});
  Engine::Random random;
  random.Seed(1);
  Engine::Log::Quiet(true);
  for (int i = 0; i < MutationCount(); ++i) {
    FileHelper::WriteSaltedBase64JsonFile(Mutated(progress, random), password, Path(model.SAVE_FILE));
    model.LoadUserIslandUpgradeDataFromDisk();
    if (const auto* active = service.GetActiveIslandUpgradeUserData()) {
      // An island without its major upgrade must never count as complete.
      ASSERT_FALSE(service.IsIslandFullyUpgraded(active->IslandIndex, /*onlyMajors=*/false) &&
                   active->Major.empty());
    }
    FileHelper::WriteEncryptedJsonFile(Mutated(headsJson, random), password, Path(heads.SAVE_FILE));
    heads.DeserializeFromDisk();
    ASSERT_FALSE(heads.Entries.empty()) << "a file without usable entries must not delete the old ones";
  }
  Engine::Log::Quiet(false);
}

}  // namespace
}  // namespace com::kvib::qiv::service
