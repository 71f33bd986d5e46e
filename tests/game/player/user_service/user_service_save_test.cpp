#include <filesystem>
#include <nlohmann/json.hpp>

#include "engine/app/app.h"
#include "engine/system/settings.h"
#include "game/backend/actions/player_data_actions.h"
#include "game/player/player_device.h"
#include "game/util/crypto_helper.h"

namespace QIV::Backend {
namespace {

namespace SaveCrypto = CryptoHelper;
using Engine::Settings;

/// A save file in which no value is a default. So a field that is not read, or not written, shows as a
/// difference.
constexpr const char* fullSave =
    R"({"facebookToken":null,"targetUnlimitedLivesDateTime":"2027-03-02T08:00:00Z",
    "currentLevel":12,"currentIsland":2,"currentlyProcessingReroll":true,"lostLevels":4,"lastSeedUpdate":5,
    "deviceId":"device","lastTuningUpdate":6,"tuningVersion":"20270101000000","sessionStart":"2027-03-01T10:00:00Z",
    "energySaverModeEnabled":true,"todaysXP":7,"todaysCoins":8,"todaysPowerUps":9,"lastDoobering":4012000000,
    "nextDoobering":4012000001,"tunedHoppers":[{"l":3,"h":20}],
    "updateData":{"androidData":{"version":1,"force":true,"link":"a"},"iosData":{"version":2,"force":true,"link":"i"}},
    "facebookName":"Ada","playFabFacebookId":"77","lastLogin":"yesterday","finishedEventTriggers":["first"],
    "ftueStepSaveData":{"currentlyActiveFTUEFlowStep":20,"steps":[0,10],"stepFinishedStates":[3,1]},
    "firedDataCortexFTUEEvents":[22],"playSFX":false,"playMusic":false,"savedAt":0,"notificationStatusTracked":true,
    "promotionData":{"currentRunningPromotions":[{"priority":1,"itemIdInCatalogue":"a","itemIdToOverride":"b",
      "startTimeUTC":"2027-01-01","endTimeUTC":"2027-02-01","promotionKind":3,"availableFromLevel":4,
      "flexiblePromotionTime":5,"fallbackItemIdInCatalogue":"c","fallbackItemIdToOverride":"d","fallbackPromotionKind":4}]},
    "purchasedPromotions":[{"ItemId":"a","serializedDateUtc":"2027-01-05T00:00:00Z"}],"softNotificationOptIn":2,
    "hardLevelIds":{"LevelIds":[9]},"links":{"TermsOfService":"t","PrivacyPolicy":"p"},
    "startedFlexiblePromotions":[{"promotionKind":2,"startTime":"2027-01-06T00:00:00Z"}],
    "adUserData":{"nextDataReset":"2027-03-02T00:00:00Z","dataEntries":[{"id":1,"views":2}]},"PlayfabId":"ABC",
    "petExhaustionData":{"nextRefresh":10,"pets":[20],"noticeShown":true},"petBonusItems":{"byRarity":["Fireball"]},
    "latestUnlockedPet":"Pet51","convertCoinsGemsTable":{"Table":[{"Coins":100,"Gems":10}]},
    "levelSeedsList":{"Levels":[{"level":5,"seeds":[1034]}]},"whatsNewVersionDisplayed":11,"collectionEventLevelIndex":13})";

class SavedRecord : public PlayerTest {
 protected:
  static std::string Decoded(const std::string& file) {
    return SaveCrypto::Base64DecodeAndUnsaltText(file, UserData::USER_DATA_CACHE_PASSWORD).value();
  }
  static std::string Encoded(const std::string& json) {
    return SaveCrypto::Base64EncodeAndSaltText(json, UserData::USER_DATA_CACHE_PASSWORD);
  }
  Engine::Json SavedJson() {
    return Engine::Json::parse(Decoded(Engine::Files::Read(Path("user_data.dat")).value()));
  }
  /// Starts the game with `fullSave`, saved now. Returns its values.
  Engine::Json StartWithFullSave() {
    Engine::Json save = Engine::Json::parse(fullSave);
    save["savedAt"] = Timestamp();
    Restart(0, [&] { Engine::Files::Write(Path("user_data.dat"), Encoded(save.dump())); });
    EXPECT_TRUE(User().UserDataCacheValid);
    return save;
  }
};

TEST_F(SavedRecord, EveryStoredValueComesBack) {
  const Engine::Json before = StartWithFullSave();
  User().SaveUserData();
  Engine::Json after = SavedJson();
  for (const char* added : {"digest", "petStoreItems", "lastPetStoreUpdate"})  // by the second save
    EXPECT_EQ(after.erase(added), 1u) << added;
  EXPECT_EQ(Engine::Json::diff(before, after).dump(), "[]");
}

TEST_F(SavedRecord, LoadedValuesTakeEffectOnTheDevice) {
  const Engine::Json save = StartWithFullSave();
  EXPECT_EQ(Settings::Text("DeviceId"), save["deviceId"].get<std::string>());
  EXPECT_EQ(Settings::Text("PlayfabId"), save["PlayfabId"].get<std::string>());
  EXPECT_EQ(Engine::App::FrameRate(), 30) << "energySaverModeEnabled must halve the frame rate";
  EXPECT_EQ(CountQueued("FetchTuning"), 0) << "with tunedHoppers in the save, there is nothing to download";
}

TEST_F(SavedRecord, TheBackendsCopyLacksOnlyWhatBelongsToTheDeviceTheSessionOrTheTitle) {
  const Engine::Json save = StartWithFullSave();
  User().SaveUserData();
  const auto* upload = Actions().Waiting<PlayFabSaveUserDataAndIslandProgressAction>().at(0);
  const auto uploaded = Engine::Json::parse(*Vexo::FindValue(upload->Record().data, "UserData"));

  Texts onlyOnDevice;
  for (const auto& [name, value] : save.items())
    if (uploaded.contains(name))
      EXPECT_EQ(uploaded[name], value) << name;
    else
      onlyOnDevice.push_back(name);
  EXPECT_EQ(onlyOnDevice, (Texts{"facebookToken",
                                 "currentIsland",
                                 "currentlyProcessingReroll",
                                 "lastSeedUpdate",
                                 "deviceId",
                                 "lastTuningUpdate",
                                 "tuningVersion",
                                 "sessionStart",
                                 "energySaverModeEnabled",
                                 "tunedHoppers",
                                 "updateData",
                                 "facebookName",
                                 "playFabFacebookId",
                                 "lastLogin",
                                 "playSFX",
                                 "playMusic",
                                 "notificationStatusTracked",
                                 "promotionData",
                                 "softNotificationOptIn",
                                 "hardLevelIds",
                                 "links",
                                 "PlayfabId",
                                 "petBonusItems",
                                 "convertCoinsGemsTable",
                                 "levelSeedsList"}));
}

TEST_F(SavedRecord, AnotherAccountKeepsOnlyWhatBelongsToTheDeviceTheSessionOrTheTitle) {
  const Engine::Json before = StartWithFullSave();
  User().ForgetOldAccount();
  User().SaveUserData();
  const Engine::Json after = SavedJson();

  Texts unchanged;
  for (const auto& [name, value] : before.items())
    if (after.value(name, Engine::Json()) == value) unchanged.push_back(name);
  EXPECT_EQ(unchanged,
            (Texts{"facebookToken", "sessionStart", "energySaverModeEnabled", "updateData", "playSFX",
                   "playMusic", "notificationStatusTracked", "softNotificationOptIn", "links",
                   "convertCoinsGemsTable", "levelSeedsList", "whatsNewVersionDisplayed"}));
}

// The player has reached level 9, which the backend knows, too. Then the save file is damaged. The game
// reports such a file, and deletes it. A file that it can't even decode counts as missing instead.
TEST_F(SavedRecord, AfterDamageToTheFileThePlayerGetsTheBackendsCopyBack) {
  const struct {
    const char* name;
    std::function<std::string(std::string)> damage;  // empty: the file is deleted
    bool reportedAndDeleted;
  } cases[] = {
      {"deleted", {}, false},
      {"emptied", [](std::string) { return ""; }, false},
      {"not decodable: another salt", [](std::string file) { return file.replace(0, 4, "salt"); }, false},
      {"not decodable: cut off inside the Base64", [](std::string file) { return file.substr(0, 401); },
       false},
      {"cut off inside the JSON", [](std::string file) { return Encoded(Decoded(file).substr(0, 300)); },
       true},
      {"a value of another type", [](std::string) { return Encoded(R"({"currentLevel":"ten"})"); }, true},
      {"a letter of the device id changed",
       [](std::string file) {
         std::string json = Decoded(file);
         const std::string_view beforeId = "\"deviceId\":\"";
         json[json.find(beforeId) + beforeId.size()] = '_';
         return Encoded(json);
       },
       true},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    LogIn();
    User().CurrentLevel = 9;
    User().SaveUserData({.onlySaveOffline = true});
    const std::string deviceId = User().DeviceId(), path = Path("user_data.dat");
    const Engine::Json backendsCopy{{"savedAt", Timestamp()}, {"currentLevel", 9}, {"lostLevels", 3}};
    Restart(60, [&] {
      std::filesystem::remove(Engine::Files::OlderCopy(path));  // the game would read this instead
      c.damage ? Engine::Files::Write(path, c.damage(*Engine::Files::Read(path)))
               : Engine::Files::Delete(path);
    });
    EXPECT_EQ(User().DeviceId(), deviceId) << "without it, the game couldn't log in to the same account";
    EXPECT_FALSE(User().UserDataCacheValid) << "the game must know that it has read no save";
    EXPECT_EQ(User().CurrentLevel, 0) << "without a file, the game must begin as new until the login";
    EXPECT_EQ(std::ranges::count(TakeReports(), "Was not able to load the user data cache "),
              c.reportedAndDeleted);
    EXPECT_FALSE(c.reportedAndDeleted && Engine::Files::Exists(path));

    // The player leaves while the game loads, and comes back later.
    User().SaveUserData();
    EXPECT_EQ(CountQueued("SaveUserData"), 0) << "an empty record must not replace the backend's";
    Restart(60);
    Info info = NewAccount();
    info.UserData = {{"UserData", {backendsCopy.dump()}}};
    LogIn(info);
    EXPECT_EQ(User().CurrentLevel, 9);
    EXPECT_EQ(User().LostLevels, 3);
  }
}

// The save file is damaged, and its older copy has the level before. But each save for the backend also waits
// in the queue file.
TEST_F(SavedRecord, AfterDamageToTheSaveFileThePlayerKeepsTheLevelEvenOffline) {
  LogIn();
  for (const int level : {8, 9}) {
    User().ToNextLevel(level);
    User().SaveUserData();
  }
  // After the restart, the player doesn't log in.
  Restart(/*secondsLater=*/60, [&] { Engine::Files::Write(Path("user_data.dat"), Encoded("{damaged")); });
  EXPECT_TRUE(User().UserDataCacheValid) << "the older copy must have been read";
  EXPECT_EQ(User().CurrentLevel, 9) << "the level must come from the queue file, not from the older copy (8)";
}

TEST_F(SavedRecord, DeferredSavesAreWrittenOnceAtTheEndOfTheFrame) {
  LogIn();
  User().SaveUserData({.onlySaveOffline = true, .deferred = true});
  User().SaveUserData({.onlySaveOffline = true, .deferred = true});
  EXPECT_FALSE(Engine::Files::Exists(Path("user_data.dat")));
  User().CurrentLevel = 3;
  Step();
  EXPECT_EQ(SavedJson()["currentLevel"], 3);
  EXPECT_EQ(CountQueued("SaveUserData"), 0);

  // One of three deferred saves also goes to the backend, and the last one must not cancel that.
  for (const bool onlySaveOffline : {true, false, true})
    User().SaveUserData({.onlySaveOffline = onlySaveOffline, .deferred = true});
  Step();
  EXPECT_EQ(CountQueued("SaveUserData"), 1);
}

TEST_F(SavedRecord, DayCountersEndAtMidnightWhetherTheGameRunsOrNot) {
  LogIn();
  User().TodaysCoins = 40;
  User().SaveUserData();
  Restart(3600);
  EXPECT_EQ(User().TodaysCoins, 40);

  SkipTime(day);
  User().RefreshDayCounters();
  EXPECT_EQ(User().TodaysCoins, 0);
  User().TodaysCoins = 7;
  User().SaveUserData();
  Restart(60);
  EXPECT_EQ(User().TodaysCoins, 7) << "today's coins must be kept, though the session began yesterday";
  Restart(day);
  EXPECT_EQ(User().TodaysCoins, 0);

  // The counters are refreshed while the clock is 1000 days ahead. They must still work once it is right.
  Engine::Clock::SetDeviceError(0, 1000ll * day * 1000);
  User().RefreshDayCounters();
  Engine::Clock::SetDeviceError(0, 0);  // as if the time server had answered
  User().TodaysCoins = 40;
  User().RefreshDayCounters();
  EXPECT_EQ(User().TodaysCoins, 40);
  SkipTime(day);
  User().RefreshDayCounters();
  EXPECT_EQ(User().TodaysCoins, 0);
}

TEST_F(SavedRecord, TheFacebookTokenIsSavedOnlyInEncryptedForm) {
  LogIn();
  User().FacebookToken = {.permissions = {"email"}, .tokenString = "very-secret", .userId = "77"};
  User().SaveUserData();
  EXPECT_TRUE(SavedJson()["facebookToken"].is_null());
  for (const auto& entry : std::filesystem::directory_iterator(Engine::Files::DataFolder()))
    EXPECT_EQ(Engine::Files::Read(entry.path()).value_or("").find("very-secret"), std::string::npos) << entry;
  Restart();
  EXPECT_EQ(User().FacebookToken.tokenString, "very-secret");

  User().FacebookToken.Clear();
  User().SaveUserData();
  Restart(0, [&] { Engine::Files::Write(Path("facebook_token.dat"), "damaged"); });
  EXPECT_EQ(User().FacebookToken.tokenString, "") << "the token must not come back from an older copy";
}

// The token is encrypted with a password that is saved in another file. The disk is full when the two are
// first saved. This happens during a change of account, when the game collects its new files in memory first.
TEST_F(SavedRecord, AFacebookTokenIsSavedOnceTheDiskHasRoomForItsPassword) {
  LogIn();
  User().ForgetOldAccount();  // begins the change of account
  Engine::Log::Quiet(true);
  Engine::Simulation::FillDisk(true);
  LogIn();  // to the new account
  User().FacebookToken = {.tokenString = "secret", .userId = "77"};
  User().SaveUserData();  // fails

  Engine::Simulation::FillDisk(false);
  User().SaveUserData();
  Restart();
  EXPECT_EQ(User().FacebookToken.tokenString, "secret");
}

// The first attempt to write the token's file fails, as there is a folder of the same name. The game can't
// notice that at once, as files are written in the background.
TEST_F(SavedRecord, AFacebookTokenThatCouldNotBeWrittenIsWrittenAtTheNextSave) {
  LogIn();
  Engine::Log::Quiet(true);
  std::filesystem::create_directory(Path("facebook_token.dat"));
  User().FacebookToken = {.tokenString = "secret", .userId = "77"};
  User().SaveUserData();

  std::filesystem::remove(Path("facebook_token.dat"));
  User().SaveUserData();
  Restart();
  EXPECT_EQ(User().FacebookToken.tokenString, "secret");
}

// Kills the game before the first, second … write of a payment. If the payment is in the queue after the
// restart, the coins must be gone from the device.
TEST_F(SavedRecord, AKillNeverLeavesCoinsOnTheDeviceThatTheQueueStillHasToPay) {
  LogIn();
  for (int writes = 0; writes <= 3; ++writes) {
    User().SaveUserData();
    const int coins = User().Coins, paymentsBefore = CountQueued("ConsumeCurrency");
    Engine::Simulation::Kill(writes);
    User().ConsumeCoins(100);
    Restart();
    EXPECT_LE(User().Coins, coins - 100 * (CountQueued("ConsumeCurrency") - paymentsBefore))
        << "killed after " << writes << " writes";
  }
  EXPECT_GT(CountQueued("ConsumeCurrency"), 0) << "at least one kill must come after the payment was queued";
}

}  // namespace
}  // namespace QIV::Backend
