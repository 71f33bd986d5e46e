#include <nlohmann/json.hpp>

#include "game/backend/actions/player_data_actions.h"
#include "game/player/islands/built_upgrades.h"
#include "game/player/player_device.h"
#include "game/player/records/backend_settings.h"

namespace QIV::Backend {
namespace {

class RecordImport : public PlayerTest {
 protected:
  static Info WithOnlineData(const Engine::Json& onlineData) {
    Info info = NewAccount();
    info.UserData = {{"UserData", {onlineData.dump()}}};
    return info;
  }
};

// The account's data on the backend meets the file on this device, which has level 10. The newer data wins,
// but the player never falls back to a lower level. If both are equally old, they are the same save. The
// backend's copy then wins only if nothing can have changed on the device since: before this run's first
// save. What the player has bought and rated on either device stays so in any case.
TEST(RecordConflict, TheNewerCopyWinsAndTheLevelNeverFalls) {
  enum class Saved { BeforeTheStart, InThisRun };
  // A pull is a refresh during the game. Unless another device has saved, it leaves out the record.
  enum class Import { Login, Forced, Pull };
  struct Case {
    const char* name;
    Saved saved;  // when this device has last saved
    Import import;
    int onlineIsNewerBy;  // seconds
    int onlineLevel;
    bool onlineWins;
    int expectedLevel;
  } cases[] = {
      {"newer, at a lower level", Saved::BeforeTheStart, Import::Login, 1, 8, true, 10},
      {"older, at a higher level", Saved::BeforeTheStart, Import::Login, -1, 14, false, 14},
      {"as old as the file", Saved::BeforeTheStart, Import::Login, 0, 10, true, 10},
      {"older, but forced", Saved::BeforeTheStart, Import::Forced, -500, 8, true, 10},
      {"a pull", Saved::BeforeTheStart, Import::Pull, 500, 14, false, 10},
      {"newer than the file, older than this run's save", Saved::InThisRun, Import::Login, -1, 10, false, 10},
      {"as old as this run's save", Saved::InThisRun, Import::Login, 0, 10, false, 10},
      {"another device's, after this run's save", Saved::InThisRun, Import::Login, 1, 11, true, 11},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    PlayerDevice device;
    device.LogIn();
    device.User().CurrentLevel = 10;
    device.User().LostLevels = 1;
    device.User().PlayMusic = false;
    device.User().hasRated = true;
    device.User().SaveUserData();
    std::int64_t savedAt = device.Timestamp();
    device.Restart(600);
    UserService& user = device.User();
    if (c.saved == Saved::InThisRun) {
      user.SaveUserData();
      savedAt = device.Timestamp();
    }

    auto info = device.NewAccount();
    const Engine::Json online{{"savedAt", savedAt + c.onlineIsNewerBy},
                              {"currentLevel", c.onlineLevel},
                              {"lostLevels", 2},
                              {"purchasedPromotions", {{{"ItemId", "offer"}}}}};
    info.UserData = {{"UserData", {online.dump()}}};
    user.ImportPlayFabUserData(info, /*forcePlayfabDataCopy=*/c.import == Import::Forced,
                               /*processUserData=*/c.import != Import::Pull);

    EXPECT_EQ(user.CurrentLevel, c.expectedLevel);
    EXPECT_EQ(user.LostLevels, c.onlineWins ? 2 : 1);
    EXPECT_TRUE(user.hasRated);
    EXPECT_EQ(user.PurchasedPromotions.empty(), c.import == Import::Pull);
    EXPECT_FALSE(user.PlayMusic) << "the backend's copy must not change the device's settings";
  }
}

// More major upgrades win. With as many majors, more minor upgrades win.
TEST_F(RecordImport, IslandUpgradesFromTheBackendReplaceOnlyLesserOnes) {
  const std::string local = ProgressJson({.majors = {"a"}, .minors = {"x"}});
  const std::pair<std::string, bool> cases[] = {{ProgressJson({.majors = {}, .minors = {"x", "y"}}), false},
                                                {ProgressJson({.majors = {"b"}, .minors = {"y"}}), false},
                                                {ProgressJson({.majors = {"b"}, .minors = {"x", "y"}}), true},
                                                {ProgressJson({.majors = {"a", "b"}, .minors = {}}), true},
                                                {"{broken", false}};
  for (const auto& [online, replacesLocal] : cases) {
    SCOPED_TRACE(online);
    Islands().Model().SetUserIslandUpgradeDataJson(local);
    Islands().Model().SaveUserIslandUpgradeDataToDisk();
    Info info = WithOnlineData({{"savedAt", 1}});
    info.UserData.push_back({"IslandUpgrades", {online}});
    LogIn(info);
    Restart();
    EXPECT_EQ(Islands().Model().UserIslandUpgradeDataJson(), replacesLocal ? online : local);
  }
}

// A "doobering" is a feeding of the pets, and `nextGrant` is the time of the next one.
TEST_F(RecordImport, DayCountersAndFeedingTimesFromTheBackendAreResetWhenTheyAreOutOfDate) {
  BackendSettings::Instance().dooberingSettings.feedingMoment = {.hour = 18, .minute = 30};
  const std::int64_t local = Vexo::DateUtilities::GetCurrentLocalTimestamp();
  // Saved today, and the next feeding is within a day: both stay.
  LogIn(WithOnlineData({{"savedAt", Timestamp()}, {"todaysCoins", 90}, {"nextDoobering", local + day}}));
  EXPECT_EQ(User().TodaysCoins, 90);
  EXPECT_EQ(User().dooberingData.nextGrant, local + day);

  // Saved yesterday, and the next feeding is more than a day ahead: both are reset.
  LogIn(WithOnlineData(
      {{"savedAt", Timestamp() - day}, {"todaysCoins", 90}, {"nextDoobering", local + day + 1}}));
  EXPECT_EQ(User().TodaysCoins, 0);
  EXPECT_EQ(User().dooberingData.nextGrant % day, 18 * 3600 + 30 * 60);
  EXPECT_LE(User().dooberingData.nextGrant, local + day);
}

// The answer to the second login has errors in the hard levels, the links and the messages. The level, the
// coins and the price table are valid.
TEST_F(RecordImport, AMalformedValueIsReportedAndTheOthersAreImported) {
  Info info = WithOnlineData({{"savedAt", 1}, {"currentLevel", 4}});
  info.TitleData = {{"hardLevelIds", R"({"LevelIds":[7]})"}, {"links", R"({"TermsOfService":"first"})"}};
  LogIn(info);
  TakeReports();  // only those of the second login are tested

  info = WithOnlineData({{"savedAt", 1}, {"currentLevel", 5}});
  info.TitleData = {{"hardLevelIds", R"({"LevelIds":[8,"nine"]})"},
                    {"links", "no JSON"},
                    {"convertCoinsGemsTable", R"({"Table":[{"Coins":100,"Gems":3}]})"}};
  info.UserData.push_back({"Messages", {R"({"messages":[{"messageType":"sendlives"}]})"}});
  info.UserVirtualCurrency = {{"CO", 77}};
  LogIn(info);
  EXPECT_EQ(TakeReports(), (Texts{"hardLevelIds JSON exception", "Links title data JSON exception",
                                  "Was not able to load the messages"}));
  EXPECT_TRUE(User().IsHardLevel(7)) << "the last valid list must stay";
  EXPECT_FALSE(User().IsHardLevel(8));
  EXPECT_EQ(User().Links->TermsOfService, "first");
  EXPECT_EQ(User().CurrentLevel, 5);
  EXPECT_EQ(User().Coins.Value(), 77);
  EXPECT_EQ(User().ConvertCoinsGemsTable->Table.front().Coins, 100);
}

// The table says how many gems a number of coins costs.
TEST_F(RecordImport, ThePriceTableForCoinsIsSortedByTheNumberOfCoins) {
  Info info = NewAccount();
  info.TitleData = {
      {"convertCoinsGemsTable", R"({"Table":[{"Coins":500,"Gems":10},{"Coins":100,"Gems":3}]})"}};
  LogIn(info);
  EXPECT_EQ(User().ConvertCoinsGemsTable->Table.front().Coins, 100);
}

// A record without a readable level counts as unreadable, or the player would seem to begin anew. The
// device must not save its own record over it. If only other values are wrong, the rest is imported, and the
// record is saved.
TEST_F(RecordImport, DataThatCanNotBeReadIsNeverOverwrittenOnTheBackend) {
  const std::string unreadable = "{\"Upgrades\":[{\"IslandIndex\":\"two\"}]}";
  const struct {
    const char* name;
    std::string record;
    int expectedLevel;
    bool isReadable;
  } cases[] = {
      {"a number as text", R"({"savedAt":1,"currentLevel":40,"lostLevels":"7","hasRatedUs":true})", 40, true},
      {"a member of another kind",
       R"({"savedAt":1,"currentLevel":40,"petExhaustionData":[3],"lostLevels":7,"hasRatedUs":true})", 40,
       true},
      {"the level as text", R"({"savedAt":1,"currentLevel":"40","lostLevels":7,"hasRatedUs":true})", 40,
       true},
      {"the level is a list", R"({"savedAt":1,"currentLevel":[]})", 0, false},
      {"the level is a text of endless brackets",
       R"({"savedAt":1,"currentLevel":")" + std::string(300'000, '[') + std::string(300'000, ']') + "\"}", 0,
       false},
      {"no JSON", "currentLevel 40", 0, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayerDevice device;
    Info info = device.NewAccount();
    info.UserData = {{"UserData", {c.record}}, {"IslandUpgrades", {unreadable}}};
    device.LogIn(info);
    EXPECT_EQ(device.User().CurrentLevel, c.expectedLevel);
    EXPECT_EQ(device.User().LostLevels, c.isReadable ? 7 : 0);
    EXPECT_EQ(device.User().hasRated, c.isReadable);
    device.User().SaveUserData();
    ASSERT_EQ(device.CountQueued("SaveUserData"), c.isReadable);
    if (!c.isReadable) continue;
    // The island upgrades can't be read in any case, so the save must leave them out.
    using Save = PlayFabSaveUserDataAndIslandProgressAction;
    EXPECT_FALSE(Vexo::FindValue(device.Actions().Waiting<Save>().front()->Record().data, "IslandUpgrades"));
  }
}

TEST_F(RecordImport, AfterAResetTheBackendsRecordWinsThoughItIsOlder) {
  LogIn();
  User().CurrentLevel = 30;
  User().SaveUserData({.onlySaveOffline = true});
  const std::string oldDeviceId = User().DeviceId();
  User().Clear();  // as before a change of account
  User().SaveUserData();
  EXPECT_EQ(CountQueued("SaveUserData"), 0) << "an empty record must not replace the backend's";

  LogIn(WithOnlineData({{"savedAt", 1}, {"currentLevel", 4}, {"lostLevels", 2}}));
  EXPECT_EQ(User().CurrentLevel, 4);
  EXPECT_EQ(User().LostLevels, 2);
  EXPECT_EQ(User().DeviceId().size(), 32u);
  EXPECT_NE(User().DeviceId(), oldDeviceId);
  EXPECT_EQ(CountQueued("LinkAndroid"), 1) << "the new device id must be linked to the account";
}

/// Remembers the last progress that it was given.
struct TutorialsForTests : Engine::Tracked, ITutorialProgress {
  Vexo::FTUE::FTUEStepSaveData CreateFTUESaveData() const override { return loaded; }
  void LoadFTUESaveData(const Vexo::FTUE::FTUEStepSaveData& data, int levelIndex, bool) override {
    loaded = data, level = levelIndex;
  }
  void ResetProgress() override {}
  bool IsPetFeedingTapInProgress() const override { return false; }
  void OnProgressDataLoaded() override {}
  Vexo::FTUE::FTUEStepSaveData loaded;
  int level = 0;
};

TEST_F(RecordImport, TutorialsThatStartLateGetTheStepsOfAllImports) {
  const auto importRecord = [](int level, std::vector<int> steps, std::vector<int> statesOfSteps) {
    LogIn(WithOnlineData({{"savedAt", Timestamp()},
                          {"currentLevel", level},
                          {"ftueStepSaveData", {{"steps", steps}, {"stepFinishedStates", statesOfSteps}}}}));
  };
  importRecord(/*level=*/6, /*steps=*/{1, 2}, /*statesOfSteps=*/{3, 1});
  importRecord(/*level=*/5, /*steps=*/{2, 1, 4}, /*statesOfSteps=*/{2, 0, 1});
  TutorialsForTests tutorials;
  User().SetTutorialProgress(&tutorials);
  EXPECT_EQ(tutorials.loaded.steps, (std::vector{1, 2, 4}));
  EXPECT_EQ(tutorials.loaded.stepFinishedStates, (std::vector{3, 2, 1}))
      << "each step must have the most advanced of its states";

  importRecord(/*level=*/2, /*steps=*/{}, /*statesOfSteps=*/{});
  EXPECT_EQ(tutorials.level, 6) << "the player has reached level 6, although the last record has a lower one";
}

/// Remembers all data that it was given.
struct EventsForTests : Engine::Tracked, ILiveEvents {
  void ImportTitleData(std::string_view, const std::string& json) override { imported.push_back(json); }
  void ImportPlayerData(const std::string& json) override { imported.push_back(json); }
  void Clear() override {}
  bool IsCollectionEventOpen() const override { return false; }
  bool CanUnlockCollectionEventReward() const override { return false; }
  std::vector<std::string> imported;
};

TEST_F(RecordImport, EventsGetTheirSettingsAndThePlayersProgress) {
  EventsForTests events;
  User().SetLiveEvents(&events);
  Info info = NewAccount();
  // The keys are always these: the game doesn't evaluate the numbers in them.
  info.TitleData = {{"collectionEvent_clientVersion1007006", "settings of the collection event"},
                    {"dailyChallenges_clientVersion1007000", "settings of the challenges"}};
  info.UserData = {{"DailyChallenge", {"player's challenges"}}};
  LogIn(info);
  // All settings must come first, and then the player's progress.
  EXPECT_EQ(events.imported,
            (Texts{"settings of the challenges", "settings of the collection event", "player's challenges"}));
}

}  // namespace
}  // namespace QIV::Backend
