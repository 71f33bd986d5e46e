#include "platform/backend/embedded_backend.h"

#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

#include "engine/app/test_world.h"
#include "engine/system/clock.h"
#include "engine/system/files.h"
#include "platform/backend/backend_client_for_tests.h"
#include "platform/backend/signatures.h"
#include "platform/backend/small_title.h"
#include "platform/mutations.h"

namespace Platform {
namespace {

using Engine::Clock, Engine::Json;
using Client = BackendClientForTests;

class EmbeddedBackendTest : public testing::Test {
 protected:
  static constexpr double day = 24 * 3600;

  EmbeddedBackend::Options Options(bool allowsCheats = false) {
    return {Engine::Files::SharedFolder() + "/backend.db", SmallTitle(), "receipts", "tokens", allowsCheats};
  }
  void Restart(bool allowsCheats = false) { backend.emplace(Options(allowsCheats)); }
  Client LogIn(const std::string& device) {
    return Client([this](const Engine::HttpCall& call) { return backend->Answer(call); }, device);
  }
  /// All pages are sound, but an index no longer fits its table.
  static void GarbleIndex(const std::string& path) {
    const auto database = EmbeddedBackend::OpenDatabase(path);
    database->Query("PRAGMA writable_schema = ON").Next();
    ASSERT_EQ(database->Run("UPDATE sqlite_schema SET sql = 'CREATE INDEX sessions_by_account ON sessions "
                            "(expires, account)' WHERE name = 'sessions_by_account'"),
              1);
  }
  static Json Token(const std::string& user, int seconds = 60, const char* key = "tokens") {
    return {{"AccessToken", SignSocialToken(user, Clock::TrueUtcMilliseconds() / 1000 + seconds, key)}};
  }
  static Json Receipt(const std::string& product, const std::string& order) {
    return {
        {"ProductId", product}, {"OrderId", order}, {"Signature", SignReceipt(product, order, "receipts")}};
  }
  static Json Prize(const std::string& id, const std::string& item = "Prize") {
    return {
        {"Reward", {{"Id", id}, {"ItemId", item}, {"Source", 1}, {"RequestDate", "2027-03-01T10:00:00Z"}}}};
  }

  Engine::TestWorld world;
  std::optional<EmbeddedBackend> backend{Options()};
  Client ada = LogIn("ada's phone");
};

TEST_F(EmbeddedBackendTest, ADeviceGetsItsAccountAndItsSavedDataAgain) {
  EXPECT_EQ(ada.login["NewlyCreated"], true);
  EXPECT_EQ(ada.login["InfoResultPayload"]["UserVirtualCurrency"].dump(),
            R"({"CO":500,"GE":50,"EN":5,"XP":0,"CI":0})");
  // Text that would do harm if it became part of an SQL command.
  const std::string save = "'); DROP TABLE user_data; -- ä";
  ada.Send("UpdateUserData", {{"Data", {{"UserData", save}, {save, ""}, {"Old", "1"}}}});
  ada.Send("UpdateUserData", {{"Data", Json::object()}, {"KeysToRemove", {"Old"}}});

  Restart();
  Json again = LogIn("ada's phone").login;
  EXPECT_EQ(again["PlayFabId"], ada.id);
  EXPECT_EQ(again["NewlyCreated"], false);
  EXPECT_EQ(again["LastLoginTime"], "2027-03-01T10:00:00Z");
  Json& info = again["InfoResultPayload"];
  EXPECT_EQ(info["AccountInfo"]["AndroidDeviceInfo"]["AndroidDeviceId"], "ada's phone");
  EXPECT_EQ(info["UserData"]["UserData"]["Value"], save);
  EXPECT_EQ(info["UserData"][save]["Value"], "");
  EXPECT_FALSE(info["UserData"].contains("Old"));
  EXPECT_NE(LogIn("' OR '1' = '1").id, ada.id);

  EXPECT_TRUE(ada.Run("executeLiveOpsHooks", {{"forceUserDataReturn", false}}).is_null());
  EXPECT_EQ(ada.Run("executeLiveOpsHooks", {{"forceUserDataReturn", true}})["InfoResultPayload"], info);
  // A session ends after a day. Error 1100 asks for a new login.
  Clock::Skip(day);
  EXPECT_EQ(ada.Send("GetPlayerCombinedInfo", Json::object())["errorCode"], 1100);
}

// Error 1011: the game account is linked to another Facebook account. Error 1012: the Facebook account is
// linked to another game account.
TEST_F(EmbeddedBackendTest, AFacebookAccountBelongsToOneGameAccount) {
  const Client bob = LogIn("bob's phone");
  EXPECT_EQ(ada.Send("LoginWithFacebook", Token("11"))["error"], "AccountNotFound");
  EXPECT_EQ(ada.Send("LinkFacebookAccount", Token("11"))["code"], 200);
  EXPECT_EQ(ada.Send("LinkFacebookAccount", Token("11"))["code"], 200);
  EXPECT_EQ(ada.Send("LinkFacebookAccount", Token("22"))["errorCode"], 1011);
  EXPECT_EQ(bob.Send("LinkFacebookAccount", Token("11"))["errorCode"], 1012);
  EXPECT_EQ(bob.Send("LoginWithFacebook", Token("11"))["data"]["PlayFabId"], ada.id);
  EXPECT_EQ(ada.Info()["AccountInfo"]["FacebookInfo"]["FacebookId"], "11");
  // A token that has expired, and one that was signed with another key.
  EXPECT_EQ(bob.Send("LoginWithFacebook", Token("11", /*seconds=*/0))["error"], "InvalidFacebookToken");
  EXPECT_EQ(bob.Send("LoginWithFacebook", Token("11", 60, "another key"))["error"], "InvalidFacebookToken");

  EXPECT_EQ(bob.Send("LinkAndroidDeviceID", {{"AndroidDeviceId", "ada's phone"}})["error"],
            "LinkedDeviceAlreadyClaimed");
  ada.Send("LinkIOSDeviceID", {{"DeviceId", "tablet"}});
  EXPECT_EQ(bob.Send("LoginWithIOSDeviceID", {{"DeviceId", "tablet"}})["data"]["PlayFabId"], ada.id);
}

// A player has up to 5 lives (EN).
TEST_F(EmbeddedBackendTest, ALifeComesBackEvery30Minutes) {
  const auto expect = [&](int lives, int secondsToNext) {
    Json info = ada.Info();
    EXPECT_EQ(info["UserVirtualCurrency"]["EN"], lives);
    EXPECT_EQ(info["UserVirtualCurrencyRechargeTimes"]["EN"]["SecondsToRecharge"], secondsToNext) << lives;
  };
  Clock::Skip(700);  // counts for nothing while lives are full
  expect(5, 0);
  EXPECT_EQ(ada.Run("setLives", {{"Amount", 4}})["VirtualCurrency"]["EN"], 4);
  Clock::Skip(1000);
  // A change of the number doesn't restart the 1800 seconds.
  ada.Run("setLives", {{"Amount", 1}});
  expect(1, 800);
  Clock::Skip(799.5);
  expect(1, 1);
  Restart();
  Clock::Skip(1900.5);
  expect(3, 1700);
  ada.Run("addCurrencyV2", {{"Currency", "EN"}, {"Amount", 1}});
  expect(4, 1700);
  ada.Buy("RefillLivesBundle", 15);
  expect(5, 0);
  EXPECT_EQ(ada.Buy("RefillLivesBundle", 15)["error"], "LimitExceeded");
  EXPECT_EQ(ada.Balance("GE"), 50 - 15);
  ada.Run("setLives", {{"Amount", 0}});
  expect(0, 1800);
  Clock::Skip(day / 2);
  expect(5, 0);

  // A login keeps the lives that came back while the clock was ahead.
  Clock::SetServerUtc(Clock::TrueUtcMilliseconds() + 10 * static_cast<std::int64_t>(day) * 1000);
  ada = LogIn("ada's phone");
  ada.Run("setLives", {{"Amount", 3}});
  Clock::Skip(2000);
  ada = LogIn("ada's phone");
  Clock::SetServerUtc(Clock::TrueUtcMilliseconds());
  expect(4, 1800);
  Clock::Skip(1800);
  expect(5, 0);
}

// The device sends how many lives it has counted, and how many seconds ago.
TEST_F(EmbeddedBackendTest, ACountOfLivesIsIgnoredIfTheyWereRefilledSince) {
  const auto setLives = [&](int lives, int secondsAgo) {
    return ada.Run("setLives", {{"Amount", lives}, {"Age", secondsAgo}})["VirtualCurrency"]["EN"];
  };
  EXPECT_EQ(setLives(0, 0), 0);
  Clock::Skip(600);
  ada.Buy("RefillLivesBundle", 15);
  EXPECT_EQ(setLives(1, 300), 5) << "the refill came after this count";
  EXPECT_EQ(setLives(4, 0), 4) << "this count is newer than the refill";
  EXPECT_EQ(setLives(3, 20), 3) << "a count must be accepted if only another count has arrived since";
  Clock::Skip(600);
  EXPECT_EQ(setLives(2, 600), 2) << "a count must be accepted if nothing has changed since";
  EXPECT_EQ(setLives(3, 600), 3) << "a correction of the same count must be accepted";
}

// A new player has 500 coins (CO) and 50 gems (GE).
TEST_F(EmbeddedBackendTest, BalancesNeverGoBelowZero) {
  EXPECT_EQ(ada.Run("addCurrencyV2", {{"Currency", "CO"}, {"Amount", 20}}).dump(),
            R"({"Status":true,"Balance":520})");
  EXPECT_EQ(ada.Run("subtractCurrency", {{"Currency", "CO"}, {"Amount", 521}})["Status"], false);
  EXPECT_EQ(ada.Run("subtractCurrency", {{"Currency", "CO"}, {"Amount", 400}}).dump(),
            R"({"Status":true,"Balance":120})");

  // convertCoins pays gems for the coins that are missing up to Amount.
  const auto convert = [&](const Json& parameter) {
    return ada.Send("ExecuteCloudScript", Client::Script("convertCoins", parameter))["data"];
  };
  EXPECT_EQ(convert({{"Amount", 120}})["Error"]["Error"], "NothingToConvert");
  EXPECT_EQ(convert({{"Amount", 5000}})["Error"]["Error"], "InsufficientFunds");
  // 380 coins are missing up to 500. They cost 22 gems: this title's price table has 10 gems for 100 coins
  // and 50 for 1000, and prices between these are interpolated.
  EXPECT_EQ(convert({{"Amount", 500}, {"Gems", 21}})["Error"]["Error"], "WrongPrice");
  EXPECT_TRUE(convert({{"Amount", 500}, {"Gems", 22}}).contains("FunctionResult"));
  EXPECT_EQ(ada.Balance("CO"), 500);
  EXPECT_EQ(ada.Balance("GE"), 50 - 22);
}

// A bundle has three fireballs. They are one item with three uses, and a player can have four.
TEST_F(EmbeddedBackendTest, EqualItemsShareOneIdWhichIsNeverUsedAgain) {
  Json first = ada.Buy("FireballBundle", 15)["data"]["Items"];
  ASSERT_EQ(first.size(), 1u);
  const std::string id = first[0]["ItemInstanceId"];
  Json more = ada.Run("grantItem", {{"Item", "Fireball"}})["Items"][0];
  EXPECT_EQ(more["ItemInstanceId"], id);
  EXPECT_EQ(more["RemainingUses"], 4);
  EXPECT_EQ(ada.Run("grantItem", {{"Item", "Fireball"}})["Status"], "InventoryLimitReached");
  EXPECT_EQ(ada.Balance("GE"), 35);

  const auto consume = [&](int count) {
    return ada.Send("ConsumeItem", {{"ItemInstanceId", id}, {"ConsumeCount", count}});
  };
  // Once all are used, the id is gone, and new fireballs get another one.
  EXPECT_EQ(consume(1)["data"]["RemainingUses"], 3);
  EXPECT_EQ(consume(4)["error"], "NoRemainingUses");
  EXPECT_EQ(consume(3)["data"]["RemainingUses"], 0);
  EXPECT_TRUE(ada.Instance("Fireball").is_null());
  EXPECT_NE(ada.Buy("FireballBundle", 15)["data"]["Items"][0]["ItemInstanceId"], id);
}

// Pet2 is common and costs 149 of the 500 coins. Pet1 costs 449, and Pet3 is only part of an offer.
TEST_F(EmbeddedBackendTest, APetIsSoldOnceAtThePriceOfItsRarityAndRemembersItsIsland) {
  Json pet = ada.Run("purchasePet", {{"ItemId", "Pet2"}, {"Catalog", "Small"}});
  EXPECT_FALSE(pet.contains("Status"));
  ASSERT_EQ(pet["Items"].size(), 1u);
  EXPECT_EQ(pet["Items"][0]["ItemClass"], "PurchasablePet");
  EXPECT_FALSE(pet["Items"][0].contains("RemainingUses"));
  for (const auto& [item, why] : {std::pair("Pet2", "AlreadyOwned"),
                                  {"Pet1", "InsufficientFunds"},
                                  {"Pet3", "NotForSale"},
                                  {"Fireball", "NotForSale"}})
    EXPECT_EQ(ada.Run("purchasePet", {{"ItemId", item}})["Status"], why);
  for (const char* item : {"Pet3", "Pet1Bundle", "Gems40", "Chest"})
    EXPECT_EQ(ada.Run("grantItem", {{"Item", item}})["Status"], "NotGrantableByClient") << item;
  EXPECT_EQ(ada.Balance("CO"), 500 - 149);
  EXPECT_EQ(ada.Balance("XP"), 10) << "a common pet comes with 10 XP";

  const std::string id = pet["Items"][0]["ItemInstanceId"];
  ada.Run("setCustomData", {{"ItemInstanceId", id}, {"Data", {{"islandID", "8"}, {"islandIndex", "-1"}}}});
  EXPECT_EQ(
      ada.Run("setCustomData", {{"ItemInstanceId", id}, {"Data", {{"islandIndex", "0"}}}})["ItemInstanceId"],
      id);
  EXPECT_EQ(ada.Instance("Pet2")["CustomData"].dump(), R"({"islandID":"8","islandIndex":"0"})");
  // The title's pets, by the level that unlocks them.
  EXPECT_EQ(ada.Run("getDropTables").dump(), R"({"1":["Pet2"],"12":["Pet1","Pet3"]})");
}

// The right prices are 6 gems for a fireball and 149 coins for Pet2. Pet3 is only part of an offer.
TEST_F(EmbeddedBackendTest, SellsAPetAndASingleItemOnlyAtItsOwnPrice) {
  const struct {
    const char *item, *currency;
    int price;
    const char* expectedError;
  } cases[] = {{"Fireball", "GE", 1, "WrongPrice"},         {"Fireball", "GE", 6, ""},
               {"Pet2", "GE", 1, "WrongVirtualCurrency"},   {"Pet2", "CO", 1, "WrongPrice"},
               {"Pet3", "CO", 999, "WrongVirtualCurrency"}, {"Pet2", "CO", 149, ""},
               {"Pet2", "CO", 149, "LimitExceeded"}};
  for (const auto& c : cases)
    EXPECT_EQ(ada.Buy(c.item, c.price, c.currency).value("error", ""), c.expectedError)
        << c.item << ' ' << c.price;
  EXPECT_EQ(ada.Balance("GE"), 50 - 6);
  EXPECT_EQ(ada.Balance("CO"), 500 - 149);
  EXPECT_EQ(ada.Instance("Fireball")["RemainingUses"], 1);
  EXPECT_EQ(ada.Instance("Pet2")["ItemClass"], "PurchasablePet");
}

// A new player has 500 coins and 50 gems. The chest has 400 coins, the reward for the tutorials 10 gems, the
// prize 5 gems, and the free gems of each day are 3.
TEST_F(EmbeddedBackendTest, ChestsRewardsAndFreeGemsAreGrantedOnce) {
  EXPECT_EQ(ada.Run("grantTreasureChest", {{"ItemId", "Chest"}})["Items"].size(), 2u);
  EXPECT_EQ(ada.Run("grantTreasureChest", {{"ItemId", "Chest"}})["Status"], "AlreadyGranted");
  EXPECT_EQ(ada.Run("grantTreasureChest", {{"ItemId", "PetOffer"}})["Status"], "NotAllowed");
  EXPECT_EQ(ada.Balance("CO"), 900);
  EXPECT_FALSE(ada.Run("grantFTUEReward").contains("Status"));
  EXPECT_TRUE(ada.Run("grantFTUEReward").contains("Status"));

  EXPECT_EQ(ada.Run("claimReward", Prize("monday")), "NotAllowed");
  EXPECT_EQ(ada.Run("addReward", Prize("monday", "Gems40")), "NotAllowed");
  ada.Run("addReward", Prize("monday"));
  // A claim pays the prize that was added, not the item that it names.
  Json claimed = ada.Run("claimReward", Prize("monday", "Gems40"));
  EXPECT_EQ(claimed["Items"][0]["RemainingUses"], 3) << "two fireballs of the chest, and one of the prize";
  Json record = ada.Run("addReward", Prize("monday"));
  EXPECT_EQ(claimed["Rewards"], record.dump());
  EXPECT_EQ(record["rewards"][0]["ClaimDate"], "2027-03-01T10:00:00Z");
  EXPECT_EQ(ada.Run("claimReward", Prize("monday")), "NotAllowed");
  EXPECT_EQ(ada.Balance("GE"), 50 + 10 + 5);

  EXPECT_EQ(ada.Run("grantDailyFreeDiamonds")["grantedItemId"], "DailyGems");
  // The tests begin at 10:00, so the next day begins in 14 hours.
  Clock::Skip(14 * 3600 - 1);
  EXPECT_EQ(ada.Run("grantDailyFreeDiamonds")["status"], false);
  Clock::Skip(1);
  EXPECT_EQ(ada.Run("grantDailyFreeDiamonds")["status"], true);
  EXPECT_EQ(ada.Info()["UserData"]["LastDailyDiamondsGrantedTimestamp"]["Value"], "2027-03-02T00:00:00Z");
  EXPECT_EQ(ada.Balance("GE"), 65 + 2 * 3);
}

// The order gives 100 coins, to the 500 of a new player, six fireballs and a pet.
TEST_F(EmbeddedBackendTest, APaidOrderIsGrantedOnceAndOnlyWithAValidSignature) {
  Json swapped = Receipt("Gems40", "order 1");
  swapped["ProductId"] = "PetOffer";
  EXPECT_EQ(ada.Run("redeemStoreReceipt", swapped)["Status"], "InvalidReceipt");
  EXPECT_EQ(ada.Run("redeemStoreReceipt", Receipt("Chest", "order 1"))["Status"], "ItemNotFound");

  Json first = ada.Run("redeemStoreReceipt", Receipt("PetOffer", "order 1"));
  EXPECT_EQ(first["AlreadyRedeemed"], false);
  EXPECT_EQ(first["Items"].size(), 3u);  // the offer, the fireballs and the pet
  Restart();
  Json second = ada.Run("redeemStoreReceipt", Receipt("PetOffer", "order 1"));
  EXPECT_EQ(second["AlreadyRedeemed"], true);
  EXPECT_EQ(second["InfoResultPayload"]["UserVirtualCurrency"]["CO"], 600);
  EXPECT_EQ(ada.Instance("Fireball")["RemainingUses"], 6);
  EXPECT_EQ(LogIn("bob's phone").Run("redeemStoreReceipt", Receipt("PetOffer", "order 1"))["Status"],
            "ReceiptAlreadyUsed");
}

// Each paid order gives 100 coins, and must not get lost with the database.
TEST_F(EmbeddedBackendTest, RestoresItsCopyWhenTheDatabaseIsLostOrDamaged) {
  const std::string path = Options().databasePath;
  const struct {
    const char* name;
    std::function<void()> damage;
    bool keepsBroken = true;
  } cases[] = {
      {"deleted", [&] { std::filesystem::remove(path); }, false},
      {"emptied", [&] { std::filesystem::resize_file(path, 0); }},
      {"cut in half", [&] { std::filesystem::resize_file(path, std::filesystem::file_size(path) / 2); }},
      {"not a database", [&] { std::ofstream(path) << std::string(10'000, 'x'); }},
      {"garbled inside",
       [&] {
         std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
         file.seekp(5000) << std::string(8000, 'x');
       }},
      {"an index that doesn't match its table", [&] { GarbleIndex(path); }}};
  std::set<std::string> seen;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const int coins = ada.Balance("CO");
    EXPECT_EQ(ada.Run("redeemStoreReceipt", Receipt("PetOffer", c.name))["AlreadyRedeemed"], false);
    EXPECT_FALSE(std::filesystem::exists(path + ".broken"));
    std::filesystem::copy_file(path + ".before", path + ".kept");
    backend.reset();
    std::filesystem::rename(path + ".kept", path + ".before");  // the order's own copy, as after a kill
    EXPECT_EQ(std::filesystem::status(path + ".before").permissions(), std::filesystem::perms(0600));
    c.damage();
    Engine::Log::Quiet(true);
    Restart();
    ada = LogIn("ada's phone");
    Engine::Log::Quiet(false);
    EXPECT_EQ(ada.Balance("CO"), coins + 100);
    EXPECT_EQ(std::filesystem::remove(path + ".broken"), c.keepsBroken);

    const Json fireball = ada.Instance("Fireball");
    const std::string id = fireball["ItemInstanceId"];
    ada.Send("ConsumeItem", {{"ItemInstanceId", id}, {"ConsumeCount", fireball["RemainingUses"]}});
    EXPECT_TRUE(seen.insert(id).second) << "ids must be unique";
  }
}

TEST_F(EmbeddedBackendTest, StartsWithAnEmptyDatabaseWhenItsCopyIsDamagedToo) {
  const std::string path = Options().databasePath;
  ada.Run("redeemStoreReceipt", Receipt("PetOffer", "order 1"));
  backend.reset();
  GarbleIndex(path);
  GarbleIndex(path + ".before");
  Engine::Log::Quiet(true);
  Restart();
  const Client anew = LogIn("ada's phone");
  Engine::Log::Quiet(false);
  EXPECT_NE(anew.id, ada.id) << "Ada must get a new account";
  EXPECT_TRUE(std::filesystem::exists(path + ".broken"));
  EXPECT_FALSE(std::filesystem::exists(path + ".new"));
}

TEST_F(EmbeddedBackendTest, DamagedDataOfOneFieldLocksNobodyOut) {
  ada.Run("redeemStoreReceipt", Receipt("PetOffer", "order 1"));
  backend.reset();
  {
    const auto database = EmbeddedBackend::OpenDatabase(Options().databasePath);
    // Neither text is valid JSON any more.
    database->Run("UPDATE user_data SET value = CAST(x'7bff' AS TEXT)");
    database->Run("UPDATE items SET custom_data = '{'");
  }
  Restart();
  ada = LogIn("ada's phone");
  EXPECT_EQ(ada.Run("redeemStoreReceipt", Receipt("Gems40", "order 2"))["AlreadyRedeemed"], false);
  const Client bob = LogIn("bob's phone");
  bob.Run("sendLives", {{"playfabIds", {ada.id}}, {"facebookId", "99"}});
  // Removes nothing, and returns all messages.
  EXPECT_EQ(ada.Run("removeMessages", {{"messageIds", {"none"}}})["messages"].size(), 1u)
      << "Bob's life must have arrived";
}

TEST_F(EmbeddedBackendTest, CopiesItsDatabaseEveryTenMinutesEvenIfTheClockWasChanged) {
  // The clock is five hours ahead.
  Clock::SetServerUtc(Clock::TrueUtcMilliseconds() + 5 * 3600 * 1000);
  Restart();
  ada = LogIn("ada's phone");
  const std::string copy = Options().databasePath + ".before";
  std::filesystem::remove(copy);
  ada.Balance("CO");
  EXPECT_FALSE(std::filesystem::exists(copy)) << "the copy must not be written again with each call";
  Clock::Skip(11 * 60);
  ada.Balance("CO");
  EXPECT_TRUE(std::filesystem::exists(copy));
}

TEST_F(EmbeddedBackendTest, GiftedLivesReachFriendsInTheNameOfTheirSender) {
  const Client bob = LogIn("bob's phone");
  ada.Send("LinkFacebookAccount", Token("11"));
  // Players can't send lives to themselves, and "99" isn't Ada's Facebook id. Bob is named twice in each
  // call, but gets one life.
  for (int i = 0; i < 2; ++i)
    ada.Run("sendLives", {{"playfabIds", {bob.id, bob.id, ada.id, "nobody"}}, {"facebookId", "99"}});
  const auto messagesOf = [](const Client& player) {
    return Json::parse(player.Info()["UserData"]["Messages"]["Value"].get<std::string>())["messages"];
  };
  Json messages = messagesOf(bob);
  ASSERT_EQ(messages.size(), 2u);
  EXPECT_EQ(messages[0]["messageType"], "SendLives");
  EXPECT_EQ(messages[0]["payload"], R"({"facebookId":"11","playfabId":")" + ada.id + "\"}");
  EXPECT_EQ(ada.Run("removeMessages", {{"messageIds", {messages[1]["id"]}}}).dump(), R"({"messages":[]})");
  EXPECT_EQ(bob.Run("removeMessages", {{"messageIds", {messages[0]["id"]}}})["messages"],
            Json::array({messages[1]}));
  EXPECT_EQ(messagesOf(bob).size(), 1u);
}

// Each player begins with 500 coins. An action is known by its id, here "first" and "second".
TEST_F(EmbeddedBackendTest, ARepeatedActionGetsItsFirstAnswerAndChangesNothing) {
  const Json tenCoins = {{"Currency", "CO"}, {"Amount", 10}};
  const std::string request = Client::Script("addCurrencyV2", tenCoins, "first").dump();
  const Engine::HttpReply first = ada.SendText("ExecuteCloudScript", request);
  ada.Run("addCurrencyV2", tenCoins, "second");
  Restart();
  const Engine::HttpReply again = LogIn("ada's phone").SendText("ExecuteCloudScript", request);
  EXPECT_EQ(again.body, first.body);
  EXPECT_EQ(first.Header(EmbeddedBackend::repeatedHeader), "");
  EXPECT_EQ(again.Header(EmbeddedBackend::repeatedHeader), "1");
  EXPECT_EQ(ada.Balance("CO"), 520);
  const Client bob = LogIn("bob's phone");
  bob.Run("addCurrencyV2", tenCoins, "first");
  EXPECT_EQ(bob.Balance("CO"), 510);

  // In time, the action's answer is forgotten, but not that it was done.
  for (int i = 0; i < 200; ++i) ada.Run("addCurrencyV2", tenCoins, std::to_string(i));
  EXPECT_EQ(Json::parse(ada.SendText("ExecuteCloudScript", request).body)["error"], "ActionAlreadyDone");
  EXPECT_EQ(ada.Balance("CO"), 2520);
}

TEST_F(EmbeddedBackendTest, BadInputGetsAClearErrorAndChangesNothing) {
  const Client bob = LogIn("bob's phone");
  const std::string bobs = bob.Buy("FireballBundle", 15)["data"]["Items"][0]["ItemInstanceId"];
  ada.Run("subtractCurrency", {{"Currency", "GE"}, {"Amount", 40}});
  const auto function = [](const std::string& name, const std::string& parameter) {
    return R"({"FunctionName":")" + name + R"(","FunctionParameter":)" + parameter + '}';
  };
  const auto addCoins = [&](const std::string& amount) {
    return function("addCurrencyV2", R"({"Currency":"CO","Amount":)" + amount + '}');
  };
  const char* script = "ExecuteCloudScript";
  struct {
    std::string operation, body, error;
    std::optional<std::string> ticket = {};
  } cases[] = {
      {script, addCoins("5"), "NotAuthenticated", ""},
      {script, addCoins("5"), "InvalidSessionTicket", ada.id},
      {script, addCoins("5"), "InvalidSessionTicket", "' OR 1 = 1 --"},
      {"GetPlayerCombinedInfo", R"({"PlayFabId":")" + ada.id + "\"}", "NotAuthorized", bob.ticket},
      {"ConsumeItem", R"({"ConsumeCount":1,"ItemInstanceId":")" + bobs + "\"}", "ItemNotOwned"},
      {"ConsumeItem", R"({"ConsumeCount":1,"ItemInstanceId":"0 OR 1 = 1"})", "ItemNotOwned"},
      {"ConsumeItem", R"({"ConsumeCount":-1,"ItemInstanceId":")" + bobs + "\"}", "InvalidParams", bob.ticket},
      {script, function("setCustomData", R"({"Data":{"a":"b"},"ItemInstanceId":")" + bobs + "\"}"),
       "ItemNotOwned"},
      {"PurchaseItem", R"({"ItemId":"FireballBundle","VirtualCurrency":"GE","Price":1})", "WrongPrice"},
      {"PurchaseItem", R"({"ItemId":"FireballBundle","VirtualCurrency":"CO","Price":15})",
       "WrongVirtualCurrency"},
      {"PurchaseItem", R"({"ItemId":"Gems40","VirtualCurrency":"RM","Price":199})", "WrongVirtualCurrency"},
      {"PurchaseItem", R"({"ItemId":"Chest","VirtualCurrency":"GE","Price":0})", "WrongVirtualCurrency"},
      {"PurchaseItem", R"({"ItemId":"FireballBundle","VirtualCurrency":"GE","Price":15})",
       "InsufficientFunds"},
      {"PurchaseItem", R"({"ItemId":"x'; DELETE FROM items; --","VirtualCurrency":"GE","Price":1})",
       "ItemNotFound"},
      {"GetCatalogItems", R"({"CatalogVersion":"Other"})", "CatalogNotFound"},
      {script, addCoins("-5"), "InvalidParams"},
      {script, addCoins("0"), "InvalidParams"},
      {script, addCoins("4294967301"), "InvalidParams"},
      {script, addCoins("18446744073709551615"), "InvalidParams"},
      {script, addCoins("1.5"), "InvalidParams"},
      {script, addCoins("\"5\""), "InvalidParams"},
      {script, addCoins("null"), "InvalidParams"},
      {script, addCoins("NaN"), "InvalidJson"},
      {script, function("addCurrencyV2", R"({"Currency":"GE","Amount":5})"), "NotAuthorized"},
      {script, function("subtractCurrency", R"({"Currency":"GE","Amount":-5})"), "InvalidParams"},
      {script, function("subtractCurrency", R"({"Currency":"??","Amount":5})"), "InvalidVirtualCurrency"},
      {script, function("setLives", R"({"Amount":6})"), "InvalidParams"},
      {script, function("setLives", "[]"), "InvalidParams"},
      {script, function("cheatGems", R"({"Amount":5})"), "NotAuthorized"},
      {script, function("cheatItem", R"({"ItemId":"Pet3"})"), "NotAuthorized"},
      {script, function("PurchaseItem", "{}"), "CloudScriptNotFound"},
      {"cheatGems", R"({"Amount":5})", "OperationNotFound"},
      // Alone, the first key would be stored.
      {"UpdateUserData", R"({"Data":{"UserData":"x","Rewards":"{}"}})", "NotAuthorized"},
      {"UpdateUserData", R"({"Data":{"UserData":"x","Messages":null}})", "NotAuthorized"},
      {"UpdateUserData", R"({"Data":{"UserData":"x"},"KeysToRemove":["LastDailyDiamondsGrantedTimestamp"]})",
       "NotAuthorized"},
      {"UpdateUserData", R"({"Data":{"UserData":"x","Level":5}})", "InvalidParams"},
      {"UpdateUserData", R"({"Data":{"UserData":")" + std::string(400'000, 'x') + "\"}}", "LimitExceeded"},
      {"UpdateUserData", R"({"Data":{"UserData":")" + std::string(10 << 20, 'x') + "\"}}", "BodyTooLarge"},
      {"UpdateUserData", R"({"Data":{"UserData":"x")", "InvalidJson"},
      {"UpdateUserData", "{\"Data\":{\"UserData\":\"\xff\"}}", "InvalidJson"},
      {"UpdateUserData", "", "InvalidJson"},
      {"WritePlayerEvent",
       R"({"EventName":"a","Body":{"a":)" + std::string(100'000, '[') + std::string(100'000, ']') + "}}",
       "InvalidJson"},
  };
  const Json adaBefore = ada.Info(), bobBefore = bob.Info();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.operation + ' ' + c.body.substr(0, 120));
    Client sender = ada;
    sender.ticket = c.ticket.value_or(ada.ticket);
    const Engine::HttpReply reply = sender.SendText(c.operation, c.body);
    Json answer = Json::parse(reply.body);
    EXPECT_EQ(answer["error"], c.error);
    EXPECT_EQ(answer["code"], reply.Status());
    EXPECT_TRUE(reply.Status() == 400 || reply.Status() == 401);
    EXPECT_NE(answer.value("errorMessage", ""), "");
    ASSERT_EQ(ada.Info(), adaBefore);
    ASSERT_EQ(bob.Info(), bobBefore);
  }

  Restart(/*allowsCheats=*/true);
  EXPECT_EQ(ada.Run("cheatGems", {{"Amount", 5}})["VirtualCurrency"]["GE"], 15);
  EXPECT_EQ(ada.Run("cheatItem", {{"ItemId", "Pet3"}})["Inventory"][0]["ItemId"], "Pet3");
}

// Each has a connection of its own, as eight games on one file would.
TEST_F(EmbeddedBackendTest, EightClientsThatBuyAtOnceNeverSpendACoinTwice) {
  std::atomic<int> bought = 0, refused = 0;
  std::vector<std::thread> clients;
  for (int i = 0; i < 8; ++i)
    clients.emplace_back([&, options = Options()] {
      EmbeddedBackend own(options);
      const Client client([&](const Engine::HttpCall& call) { return own.Answer(call); }, "ada's phone");
      for (int purchase = 0; purchase < 20; ++purchase) {
        Json answer =
            client.Send("PurchaseItem", {{"ItemId", "Crumb"}, {"VirtualCurrency", "CO"}, {"Price", 7}});
        bought += answer["code"] == 200;
        refused += answer["error"] == "InsufficientFunds";
      }
    });
  for (std::thread& client : clients) client.join();
  // Ada has 500 coins, and each purchase costs 7.
  EXPECT_EQ(bought, 500 / 7);
  EXPECT_EQ(refused, 8 * 20 - 500 / 7);
  EXPECT_EQ(ada.Balance("CO"), 500 % 7);
  EXPECT_EQ(ada.Instance("Fireball")["RemainingUses"], 500 / 7);
}

TEST_F(EmbeddedBackendTest, MutatedRequestsAreCarriedOutOrRefusedButNeverChangeOtherPlayers) {
  Restart(/*allowsCheats=*/true);
  const Client bob = LogIn("bob's phone");
  bob.Buy("FireballBundle", 15);
  const Json bobBefore = bob.Info();
  const std::string pet = ada.Run("purchasePet", {{"ItemId", "Pet2"}})["Items"][0]["ItemInstanceId"];
  const auto script = [](const char* function, const Json& parameter) {
    return std::pair("ExecuteCloudScript",
                     Json{{"FunctionName", function}, {"FunctionParameter", parameter}});
  };
  const std::pair<const char*, Json> requests[] = {
      {"LoginWithAndroidDeviceID", {{"AndroidDeviceId", "eve"}, {"CreateAccount", true}}},
      {"LinkFacebookAccount", Token("11")},
      {"UpdateUserData",
       {{"Data", {{"UserData", "{}"}}}, {"KeysToRemove", {"a"}}, {"CustomTags", {{"actionId", "a"}}}}},
      {"WritePlayerEvent", {{"EventName", "ad"}, {"Body", {{"adId", 1}}}}},
      {"PurchaseItem", {{"ItemId", "Crumb"}, {"VirtualCurrency", "CO"}, {"Price", 7}}},
      {"ConsumeItem", {{"ItemInstanceId", "1"}, {"ConsumeCount", 1}}},
      script("addCurrencyV2", {{"Currency", "CO"}, {"Amount", 1000000}}),
      script("subtractCurrency", {{"Currency", "CO"}, {"Amount", 90}}),
      script("setLives", {{"Amount", 3}}),
      script("convertCoins", {{"Amount", 900}}),
      script("grantItem", {{"Item", "Fireball"}, {"Amount", 2}}),
      script("cheatItem", {{"ItemId", "PetOffer"}}),
      script("setCustomData", {{"ItemInstanceId", pet}, {"Data", {{"islandIndex", "0"}}}}),
      script("addReward", Prize("a")),
      script("claimReward", Prize("a")),
      script("redeemStoreReceipt", Receipt("Gems40", "order")),
      script("sendLives", {{"playfabIds", {ada.id, "x"}}}),
      script("removeMessages", {{"messageIds", {"a", "b"}}}),
  };
  Engine::Random random;
  random.Seed(1);
  int carriedOut = 0;
  for (int i = 0; i < MutationCount(); ++i) {
    const auto& [operation, request] = requests[i % std::size(requests)];
    const std::string body = Mutated(request.dump(), random);
    const Engine::HttpReply reply = ada.SendText(operation, body);
    ASSERT_TRUE(reply.Status() == 200 || reply.Status() == 400) << body << '\n' << reply.body;
    ASSERT_TRUE(Json::accept(reply.body)) << body;
    carriedOut += reply.Status() == 200;
  }
  EXPECT_GT(carriedOut, MutationCount() / 50) << "some of the mutated requests must still be valid";
  EXPECT_EQ(bob.Info(), bobBefore);
}

}  // namespace
}  // namespace Platform
