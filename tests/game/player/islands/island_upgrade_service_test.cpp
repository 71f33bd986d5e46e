#include "game/player/islands/island_upgrade_service.h"

#include <gtest/gtest.h>

#include "engine/assets/bundle.h"
#include "engine/system/files.h"
#include "engine/system/simulation.h"
#include "game/account_game.h"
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
  int Coins() { return game.User().Coins.Value(); }
  void SetCoins(int coins) {
    coins > Coins()   ? game.User().AddCoins(coins - Coins())
    : coins < Coins() ? game.User().ConsumeCoins(Coins() - coins)
                      : void();
    ASSERT_TRUE(game.EmptyQueue());
  }
  void BuildFirstIsland() {
    SetCoins(100 + 350 + 50);
    Service().UnlockUpgrade("major1", /*isMajor=*/true);
    Service().UnlockUpgrade("major3", /*isMajor=*/true);
    Service().UnlockUpgrade("minor1", /*isMajor=*/false);
  }
  void Built(const IslandUpgradeService::IslandUpgradeEntryVO& upgrade) { announced += upgrade.Id + ' '; }

  AccountGame game;
  std::string announced;
};

// This small island has the upgrades major1 for 100 coins, then major3 for 350, then minor1 for 50. It has
// room for one pet, and for two once major3 is built. The default colours are 2 for major1 and 1 for major3.
TEST_F(IslandUpgrades, AnUpgradeIsPaidOnceInItsTurnAndStaysAfterAKill) {
  Service().OnMajorUpgradeUnlocked.RegisterListener(
      Engine::Listen<&std::remove_pointer_t<decltype(this)>::Built>(this));
  SetCoins(449);
  Service().UnlockUpgrade("major3", /*isMajor=*/true);   // before what it depends on
  Service().UnlockUpgrade("major1", /*isMajor=*/false);  // isn't a minor
  EXPECT_EQ(Coins(), 449);
  for (int i = 0; i < 2; ++i) Service().UnlockUpgrade("major1", /*isMajor=*/true);
  EXPECT_EQ(Coins(), 349);
  EXPECT_TRUE(Service().IsUpgradeAvailable("major3", /*isMajor=*/true));
  EXPECT_FALSE(Service().IsUpgradeAvailable()) << "349 coins must not suffice for major3";
  Service().UnlockUpgrade("major3", /*isMajor=*/true);
  EXPECT_EQ(Island(0).CurrentlyAvailableSpawnPoints(), 1);
  SetCoins(360);
  EXPECT_TRUE(Service().IsUpgradeAvailable());
  Service().UnlockUpgrade("major3", /*isMajor=*/true);
  EXPECT_EQ(announced, "major1 major3 ");

  game.Kill();
  Start();
  const std::string progress =
      R"({"Upgrades":[{"IslandIndex":0,"Major":["major1","major3"],"Minor":[],)"
      R"("Colors":[{"UpgradeId":"major1","ColorIndex":2},{"UpgradeId":"major3","ColorIndex":1}]}]})";
  EXPECT_EQ(Service().Model().UserIslandUpgradeDataJson(), progress);
  EXPECT_EQ(Island(0).CurrentlyAvailableSpawnPoints(), 2);
  EXPECT_EQ(game.CoinsOnBackend(), 10);
  EXPECT_EQ(Coins(), 10);

  // Without the local file, the progress must come from the backend.
  game.Quit();
  ASSERT_TRUE(Engine::Files::Delete(game.Folder() + "/island_upgrades.dat"));
  Start();
  EXPECT_EQ(Service().Model().UserIslandUpgradeDataJson(), progress);
  EXPECT_EQ(game.Errors(), std::vector<std::string>{});
}

// Kills the game before the first, second … write of the purchase, until it is done. The upgrade costs 100
// coins.
TEST_F(IslandUpgrades, AKillLeavesTheUpgradeAndItsPriceOrNeither) {
  bool killed = true;
  for (int writes = 0; killed; ++writes) {
    SCOPED_TRACE(writes);
    Service().ResetUserIslandUpgrades(0);
    SetCoins(150);
    Engine::Simulation::Kill(writes);
    Service().UnlockUpgrade("major1", /*isMajor=*/true);
    killed = Engine::Simulation::Killed();
    game.Kill();
    Start();
    const int coins = Service().IsUpgradeUnlocked("major1", /*isMajor=*/true) ? 50 : 150;
    EXPECT_EQ(game.CoinsOnBackend(), coins);
    EXPECT_EQ(Coins(), coins);
  }
}

// On the first island, the upgrades cost 100, 350 and 50 coins. The second island costs 300, and its upgrades
// 500 and 50.
TEST_F(IslandUpgrades, TheNextIslandNeedsAllUpgradesOfTheLastOneAndItsPrice) {
  SetCoins(1000);
  Service().UnlockUpgrade("major1", /*isMajor=*/true);
  Service().UnlockUpgrade("major3", /*isMajor=*/true);
  Service().UnlockNextIsland();  // minor1 is missing
  EXPECT_FALSE(Service().IsNextIslandUnlocked());
  Service().UnlockUpgrade("minor1", /*isMajor=*/false);
  SetCoins(299);
  EXPECT_FALSE(Service().IsUpgradeAvailable());
  // UnlockNextIsland returns the next island even if the coins don't suffice.
  EXPECT_EQ(Service().UnlockNextIsland(), &Island(1).IslandUpgrade());
  EXPECT_FALSE(Service().IsNextIslandUnlocked());
  SetCoins(850);
  EXPECT_TRUE(Service().IsUpgradeAvailable());
  Service().UnlockNextIsland();
  EXPECT_EQ(Service().GetActiveIslandUpgradeUserData()->IslandIndex, 1);
  EXPECT_FALSE(Service().IsUpgradeAvailable());

  game.User().CurrentIsland = 1, game.User().CurrentIslandId = 2;
  EXPECT_TRUE(Service().HasUpgradableOrUnlockableIslandsLeft());
  Service().UnlockUpgrade("major1", /*isMajor=*/true);
  EXPECT_FALSE(Service().HasUpgradableOrUnlockableIslandsLeft());
  Service().UnlockUpgrade("minor1", /*isMajor=*/false);
  EXPECT_EQ(Service().UnlockNextIsland(), nullptr) << "there is no third island";
  EXPECT_EQ(game.CoinsOnBackend(), 0);
}

TEST_F(IslandUpgrades, TheTreasureChestNeedsAllPetsOfTheIslandAndOpensOnce) {
  BuildFirstIsland();
  ASSERT_TRUE(game.EmptyQueue());
  // The island has places for two pets.
  Island(0).AssociatedPetIDs().resize(1);
  EXPECT_TRUE(Island(0).isChestUnlocked());
  EXPECT_FALSE(Service().IsTreasureChestAvailable());
  Island(0).AssociatedPetIDs().resize(2);
  Service().GrantTreasureChest();
  Service().GrantTreasureChest();  // the first call has no answer yet
  ASSERT_TRUE(game.EmptyQueue());
  EXPECT_TRUE(Service().WasTreasureChestGranted());
  EXPECT_FALSE(Service().WasTreasureChestGranted(&Island(1)));
  EXPECT_GT(Coins(), 0);
  EXPECT_EQ(game.CoinsOnBackend(), Coins());
}

TEST_F(IslandUpgrades, AnUpgradeWithoutAValidPriceCosts100CoinsAndIsReported) {
  CrashReportsForTests reports;
  Engine::Log::Quiet(true);
  game.User().RarityPrices.IslandCosts[0].Cost = 0;
  EXPECT_EQ(Service().GetIslandUpgradeCost(2, "major9"), 100);  // island 2 has no such upgrade
  Engine::Log::Quiet(false);
  EXPECT_EQ(reports.Take(),
            (std::vector<std::string>{"Could not get rarity for Island: 2, Upgrade: major9 | ",
                                      "Could not get IslandUpgradeCost for rarity 'Common' | "}));
}

TEST_F(IslandUpgrades, BuiltUpgradesWithoutAColourGetTheirDefaultColour) {
  auto& model = Service().Model();
  model.SetUserIslandUpgradeDataJson(
      R"({"Upgrades":[{"IslandIndex":0,"Major":["major1","major3","gone"],)"
      R"("Minor":["minor1"],"Colors":[{"UpgradeId":"major1","ColorIndex":0}]}]})");
  Service().HandleMigrationOfUserIslandUpgradeDataForCustomColors();
  model.SetCustomColorForUpgrade(0, "minor1", 2);
  model.LoadUserIslandUpgradeDataFromDisk();
  // major1 keeps colour 0, major3 gets its default, which is colour 1, and minor1 was just set to 2. The
  // island has no upgrade "gone", so this has no colour (-1).
  for (const auto& [id, color] : {std::pair("major1", 0), {"major3", 1}, {"minor1", 2}, {"gone", -1}})
    EXPECT_EQ(model.GetCustomColorOfUpgrade(0, id), color) << id;
  EXPECT_EQ(model.FindEntry(0)->Colors.size(), 3u);
  EXPECT_FALSE(Service().IsIslandFullyUpgraded());  // more majors than the island has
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
  static std::string Progress(const char* majors, const char* minors) {
    return std::string(R"({"Upgrades":[{"IslandIndex":0,"Major":[)") + majors + R"(],"Minor":[)" + minors +
           R"(],"Colors":[]}]})";
  }

  const std::string password = std::string(32, 'p');
  Engine::TestWorld world;
  CrashReportsForTests reports;
  model::IslandUpgradeModel& model = IslandUpgradeService::Instance().Model();
};

TEST_F(IslandFiles, TheFileOfOlderVersionsIsReadOnlyOnceAndNeverDeleted) {
  FileHelper::WriteEncryptedJsonFile(Progress(R"("a")", ""), password, Path(model.SAVE_FILE_OLD));
  model.LoadUserIslandUpgradeDataFromDisk();
  EXPECT_TRUE(Engine::Files::Exists(Path(model.SAVE_FILE_OLD)));
  FileHelper::WriteEncryptedJsonFile(Progress(R"("b")", ""), password, Path(model.SAVE_FILE_OLD));
  model.ClearUserData();
  model.LoadUserIslandUpgradeDataFromDisk();
  EXPECT_EQ(model.UserIslandUpgradeDataJson(), Progress(R"("a")", ""))
      << "the second start must read the new file";
}

TEST_F(IslandFiles, AnUnreadableFileLeavesNoProgressUntilItIsCleared) {
  FileHelper::WriteSaltedBase64JsonFile(R"({"Upgrades":7})", password, Path(model.SAVE_FILE));
  model.LoadUserIslandUpgradeDataFromDisk();
  EXPECT_TRUE(reports.Take().at(0).starts_with("LoadUserIslandUpgradeDataFromDisk"));
  EXPECT_EQ(IslandUpgradeService::Instance().GetActiveIslandUpgradeUserData(), nullptr);
  // Starts anew, with the first island and no upgrades.
  IslandUpgradeService::Instance().Clear();
  EXPECT_EQ(model.UserIslandUpgradeDataJson(), Progress("", ""));
}

TEST_F(IslandFiles, ADamagedFileIsReplacedByTheCopyBeforeIt) {
  const std::string before = Progress(R"("a")", ""), last = Progress(R"("a","b")", R"("x")");
  for (const std::string& progress : {before, last}) {
    model.SetUserIslandUpgradeDataJson(progress);
    model.SaveUserIslandUpgradeDataToDisk();
  }
  const std::string path = Path(model.SAVE_FILE), older = Engine::Files::OlderCopy(path);
  const std::string file = Engine::Files::Read(path).value(), olderFile = Engine::Files::Read(older).value();
  Engine::Log::Quiet(true);
  // Changes each letter of the file in turn.
  for (std::size_t at = 0; at < file.size(); ++at) {
    std::string damaged = file;
    damaged[at] = damaged[at] == 'A' ? 'B' : 'A';
    Engine::Files::Write(path, damaged);
    Engine::Files::Write(older, olderFile);
    model.ClearUserData();
    model.LoadUserIslandUpgradeDataFromDisk();
    const std::string read = model.UserIslandUpgradeDataJson();
    ASSERT_TRUE(read == before || read == last) << at << ": " << read;
  }
  Engine::Log::Quiet(false);
  reports.Take();
}

// Progress(majors, minors) makes the saved text. This player has one major and one minor upgrade.
TEST_F(IslandFiles, ProgressIsBehindWithFewerMajorsOrWithAsManyMajorsAndFewerMinors) {
  model.SetUserIslandUpgradeDataJson(Progress(R"("a")", R"("x")"));
  EXPECT_TRUE(model.IsBehind(Progress(R"("a","b")", "")));
  EXPECT_TRUE(model.IsBehind(Progress(R"("a")", R"("x","y")")));
  EXPECT_FALSE(model.IsBehind(Progress(R"("a")", R"("y")")));
  EXPECT_FALSE(model.IsBehind(Progress("", R"("x","y","z")")));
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
  Engine::Random random;
  random.Seed(1);
  Engine::Log::Quiet(true);
  for (int i = 0; i < MutationCount(); ++i) {
    FileHelper::WriteSaltedBase64JsonFile(Mutated(Progress(R"("major1")", R"("minor1")"), random), password,
                                          Path(model.SAVE_FILE));
    model.LoadUserIslandUpgradeDataFromDisk();
    if (const auto* active = service.GetActiveIslandUpgradeUserData()) {
      // An island without its major upgrade must never count as complete.
      ASSERT_FALSE(service.IsIslandFullyUpgraded(active->IslandIndex, /*onlyMajors=*/false) &&
                   active->Major.empty());
    }
    reports.Take();
    FileHelper::WriteEncryptedJsonFile(Mutated(headsJson, random), password, Path(heads.SAVE_FILE));
    heads.DeserializeFromDisk();
    ASSERT_FALSE(heads.Entries.empty());
  }
  Engine::Log::Quiet(false);
}

}  // namespace
}  // namespace com::kvib::qiv::service
