/*
 * Sends the backend the requests of a game client and checks its answers, the player's balances
 * and items, and the files it leaves on disk. Each test starts with a backend on a database in the
 * shared folder and one client that is logged in. Clients pass their calls to the backend that the
 * fixture holds at that moment, so a test can end it, damage its files and start it again while
 * the clients stay in use. Deadlines are reached by moving the clock instead of waiting. Tokens
 * and receipts are signed with the keys that the backend was started with, unless a test needs a
 * wrong signature.
 */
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

using Backend::coins, Backend::gems, Backend::lives;
using Engine::Clock, Engine::Json;
using Client = BackendClientForTests;

class EmbeddedBackendTest : public testing::Test {
 protected:
  // In seconds, as Clock::Skip takes them. Server times are in milliseconds, so there it must be
  // multiplied by 1000.
  static constexpr double day = 24 * 3600;
  static constexpr int startingCoins = 500, startingGems = 50;  // of each new player

  // The two keys must be the same as in Receipt and Token below, or the backend refuses everything
  // that these sign. The path stays the same within a test, so a restarted backend finds the data
  // of the one before.
  EmbeddedBackend::Options Options(bool allowsCheats = false) {
    return {Engine::Files::SharedFolder() + "/backend.db", SmallTitle(), "receipts", "tokens", allowsCheats};
  }
  // `emplace` destroys the old backend before it makes the new one, so the old one ends normally
  // and writes its copy first. After KillBackend or `reset` there is nothing left to end.
  void Restart(bool allowsCheats = false) { backend.emplace(Options(allowsCheats)); }
  // The lambda looks up `backend` at each call instead of keeping a reference to one object, so
  // clients outlive a restart. No client may send anything between `backend.reset()` and Restart,
  // as the optional is empty then.
  Client LogIn(const std::string& device) {
    return Client([this](const Engine::HttpCall& call) { return backend->Answer(call); }, device);
  }
  /// All pages are sound, but an index no longer fits its table.
  static void GarbleIndex(const std::string& path) {
    const auto database = EmbeddedBackend::OpenDatabase(path);
    // SQLite refuses to change its schema table without this setting.
    database->Query("PRAGMA writable_schema = ON").Next();
    // Only the text of the definition changes. The entries of the index stay as they were, so they
    // no longer have the order that the definition promises. Exactly one row must change: if the
    // index had another name, the database would stay intact and the tests of damage would prove
    // nothing.
    ASSERT_EQ(database->Run("UPDATE sqlite_schema SET sql = 'CREATE INDEX sessions_by_account ON sessions "
                            "(expires, account)' WHERE name = 'sessions_by_account'"),
              1);
  }
  // The token carries the second in which it expires, so `seconds` = 0 gives one that expires
  // right now. Another `key` gives a token with fitting content but a wrong signature.
  static Json Token(const std::string& user, int seconds = 60, const char* key = "tokens") {
    return {{"AccessToken", SignSocialToken(user, Clock::TrueUtcMilliseconds() / 1000 + seconds, key)}};
  }
  // The signature is made from the product and the order together, so a receipt whose product is
  // exchanged afterwards is no longer valid.
  static Json Receipt(const std::string& product, const std::string& order) {
    return {
        {"ProductId", product}, {"OrderId", order}, {"Signature", SignReceipt(product, order, "receipts")}};
  }
  /// The parameter of addReward and claimReward. The game chooses the reward's id.
  static Json Reward(const std::string& id, const std::string& item = "Prize") {
    return {
        {"Reward", {{"Id", id}, {"ItemId", item}, {"Source", 1}, {"RequestDate", "2027-03-01T10:00:00Z"}}}};
  }
  // While lives are full, no life is on its way and the seconds are 0. Reading the lives also
  // brings them up to date with the clock, so a test can skip time and call this directly.
  void ExpectLives(int count, int secondsToNextLife) const {
    Json info = ada.Info();
    EXPECT_EQ(info["UserVirtualCurrency"]["EN"], count);
    EXPECT_EQ(info["UserVirtualCurrencyRechargeTimes"]["EN"]["SecondsToRecharge"], secondsToNextLife)
        << count << " lives";
  }
  /// Ends the backend without the copy of the database that it makes when it ends normally.
  void KillBackend() {
    // The copy of the last paid order is put aside, the backend ends and writes a newer copy, and
    // then the older one replaces it. Without this, a test would restore the copy made at the end,
    // and couldn't tell whether the paid order had made one. A copy must exist already, or
    // `copy_file` throws.
    const std::string copy = Options().databasePath + ".before", keptCopy = copy + ".kept";
    std::filesystem::copy_file(copy, keptCopy);
    backend.reset();
    std::filesystem::rename(keptCopy, copy);
  }

  // The order of these members matters. The world must exist before the backend opens its file in
  // the shared folder, and the backend before Ada logs in through it. They are destroyed in the
  // opposite order.
  Engine::TestWorld world;
  std::optional<EmbeddedBackend> backend{Options()};
  Client ada = LogIn("ada's phone");
};

TEST_F(EmbeddedBackendTest, ADeviceGetsItsAccountAndItsSavedDataAgain) {
  EXPECT_EQ(ada.login["NewlyCreated"], true);
  // Comparing the dump checks the order of the currencies too, not only their amounts.
  EXPECT_EQ(ada.login["InfoResultPayload"]["UserVirtualCurrency"].dump(),
            R"({"CO":500,"GE":50,"EN":5,"XP":0,"CI":0})");
  ada.Send("UpdateUserData", {{"Data", {{"UserData", "level 7"}, {"Old", "1"}}}});
  // An update without new data is valid, and still removes keys.
  ada.Send("UpdateUserData", {{"Data", Json::object()}, {"KeysToRemove", {"Old"}}});

  // From here on, everything must come from the database file, as the new backend has no memory of
  // the old one.
  Restart();
  Json again = LogIn("ada's phone").login;
  EXPECT_EQ(again["PlayFabId"], ada.id);
  EXPECT_EQ(again["NewlyCreated"], false);
  EXPECT_EQ(again["LastLoginTime"], "2027-03-01T10:00:00Z");
  Json& info = again["InfoResultPayload"];
  EXPECT_EQ(info["AccountInfo"]["AndroidDeviceInfo"]["AndroidDeviceId"], "ada's phone");
  EXPECT_EQ(info["UserData"]["UserData"]["Value"], "level 7");
  EXPECT_FALSE(info["UserData"].contains("Old"));
}

TEST_F(EmbeddedBackendTest, TextsOfAPlayerNeverBecomePartOfAnSqlCommand) {
  // The same text is sent as a value and as a key, as both come from the player and both end up in
  // the database. It also has a letter outside ASCII, which must come back unchanged.
  const std::string harmful = "'); DROP TABLE user_data; -- ä";
  ada.Send("UpdateUserData", {{"Data", {{"UserData", harmful}, {harmful, ""}}}});
  Json data = ada.Info()["UserData"];
  EXPECT_EQ(data["UserData"]["Value"], harmful);
  EXPECT_EQ(data[harmful]["Value"], "");
  // If this name were pasted into a query, its condition would be true for each row, and the login
  // would find Ada's account.
  EXPECT_NE(LogIn("' OR '1' = '1").id, ada.id) << "a device's name must not open another player's account";
}

TEST_F(EmbeddedBackendTest, ExecuteLiveOpsHooksReturnsThePlayersDataOnlyIfItIsForced) {
  EXPECT_TRUE(ada.Run("executeLiveOpsHooks", {{"forceUserDataReturn", false}}).is_null());
  // The forced data must equal what a separate request for the player's info returns, so both have
  // to be built alike.
  EXPECT_EQ(ada.Run("executeLiveOpsHooks", {{"forceUserDataReturn", true}})["InfoResultPayload"], ada.Info());
}

TEST_F(EmbeddedBackendTest, ASessionEndsAfterADay) {
  constexpr int invalidSessionTicket = 1100;  // makes the game log in again
  // Skips exactly 24 hours, so a session must already be over at the end of its day, not only
  // after it.
  Clock::Skip(day);
  EXPECT_EQ(ada.Send("GetPlayerCombinedInfo", Json::object())["errorCode"], invalidSessionTicket);
}

TEST_F(EmbeddedBackendTest, AFacebookAccountBelongsToOneGameAccount) {
  constexpr int gameAccountHasAnotherFacebookAccount = 1011, facebookAccountHasAnotherGameAccount = 1012;
  const Client bob = LogIn("bob's phone");
  // A login with an unknown Facebook account must fail instead of making a new game account.
  EXPECT_EQ(ada.Send("LoginWithFacebook", Token("Ada"))["error"], "AccountNotFound");
  EXPECT_EQ(ada.Send("LinkFacebookAccount", Token("Ada"))["code"], 200);
  EXPECT_EQ(ada.Send("LinkFacebookAccount", Token("Ada"))["code"], 200) << "linking again must do no harm";
  // Ada's account is already linked to "Ada", so a second Facebook account is refused with 1011.
  // In the next line Bob's account has no link yet, but the Facebook account is taken, which gives
  // 1012. The game can tell the two cases apart by these codes.
  EXPECT_EQ(ada.Send("LinkFacebookAccount", Token("Eve"))["errorCode"], gameAccountHasAnotherFacebookAccount);
  EXPECT_EQ(bob.Send("LinkFacebookAccount", Token("Ada"))["errorCode"], facebookAccountHasAnotherGameAccount);
  // The token decides which account is opened, not the device or the session that sends it.
  EXPECT_EQ(bob.Send("LoginWithFacebook", Token("Ada"))["data"]["PlayFabId"], ada.id);
  EXPECT_EQ(ada.Info()["AccountInfo"]["FacebookInfo"]["FacebookId"], "Ada");
}

TEST_F(EmbeddedBackendTest, AFacebookTokenMustBeFreshAndSignedWithTheRightKey) {
  // The link must exist first. Without it, even a valid token would be answered with an error, as
  // no account belongs to it.
  ada.Send("LinkFacebookAccount", Token("Ada"));
  // The first token is signed correctly but expires in the present second, and the second one is
  // fresh but signed with another key. So each has a single defect, and both checks are tested on
  // their own.
  const Json expired = Token("Ada", /*seconds=*/0), forged = Token("Ada", /*seconds=*/60, "another key");
  EXPECT_EQ(ada.Send("LoginWithFacebook", expired)["error"], "InvalidFacebookToken");
  EXPECT_EQ(ada.Send("LoginWithFacebook", forged)["error"], "InvalidFacebookToken");
}

TEST_F(EmbeddedBackendTest, ADeviceBelongsToOneGameAccount) {
  const Client bob = LogIn("bob's phone");
  // Ada's phone got its account at her first login, without an explicit link, and that is enough
  // to protect it from others.
  EXPECT_EQ(bob.Send("LinkAndroidDeviceID", {{"AndroidDeviceId", "ada's phone"}})["error"],
            "LinkedDeviceAlreadyClaimed");
  // A linked tablet opens the same account as the phone, even if the login is sent by Bob's
  // client.
  ada.Send("LinkIOSDeviceID", {{"DeviceId", "tablet"}});
  EXPECT_EQ(bob.Send("LoginWithIOSDeviceID", {{"DeviceId", "tablet"}})["data"]["PlayFabId"], ada.id);
}

// A player has up to 5 lives.
TEST_F(EmbeddedBackendTest, ALifeComesBackEvery30Minutes) {
  constexpr int halfAnHour = 1800;
  Clock::Skip(700);  // counts for nothing while lives are full
  ExpectLives(5, /*secondsToNextLife=*/0);
  // The half hour begins now, with the first life that is missing.
  EXPECT_EQ(ada.Run("setLives", {{"Amount", 4}})["VirtualCurrency"]["EN"], 4);
  Clock::Skip(1000);
  ada.Run("setLives", {{"Amount", 1}});  // doesn't restart the half hour
  // 1000 s of the 1800 s have passed, so 800 s are left, although three more lives were lost in
  // between.
  ExpectLives(1, halfAnHour - 1000);
  Clock::Skip(halfAnHour - 1000 - 0.5);
  ExpectLives(1, /*secondsToNextLife=*/1);  // the half second is rounded up

  // The number of lives and the start of the half hour must both survive in the database.
  Restart();
  // The first 0.5 s complete the half hour and bring life 2, the next 1800 s bring life 3, and 10
  // s of the following half hour are over. So 1790 s remain.
  Clock::Skip(0.5 + halfAnHour + 10);
  ExpectLives(3, halfAnHour - 10);
  // A life that is added must not restart the half hour either, as long as some are still missing.
  ada.Run("addCurrencyV2", {{"Currency", lives}, {"Amount", 1}});
  ExpectLives(4, halfAnHour - 10);
  ada.Run("setLives", {{"Amount", 0}});
  // Twelve hours are 24 half hours, but the lives stop at 5.
  Clock::Skip(day / 2);
  ExpectLives(5, /*secondsToNextLife=*/0);
  ada.Run("setLives", {{"Amount", 4}});
  Clock::Skip(halfAnHour + 300);  // the life comes back, and 300 s later another one is lost
  ada.Run("setLives", {{"Amount", 4}});
  // Once lives are full, the time that passes is not saved up. Otherwise the 300 s would count,
  // and only 1500 s would be left.
  ExpectLives(4, halfAnHour);
}

TEST_F(EmbeddedBackendTest, ARefillOfLivesIsOnlySoldIfSomeAreMissing) {
  ada.Run("setLives", {{"Amount", 1}});
  ada.Buy("RefillLivesBundle", /*price=*/15);
  // A refill ends the countdown as well.
  ExpectLives(5, /*secondsToNextLife=*/0);
  // The second purchase is refused before it costs anything: the balance below has gone down by 15
  // gems, not by 30.
  EXPECT_EQ(ada.Buy("RefillLivesBundle", /*price=*/15)["error"], "LimitExceeded");
  EXPECT_EQ(ada.Balance(gems), startingGems - 15);
}

TEST_F(EmbeddedBackendTest, LivesThatCameBackWhileTheClockWasAheadAreKeptWhenItIsCorrected) {
  const auto tenDaysInMilliseconds = static_cast<std::int64_t>(10 * day * 1000);
  // The server's time now runs ten days ahead of the true time, so whatever the backend stores
  // from here on is dated in the future.
  Clock::SetServerUtc(Clock::TrueUtcMilliseconds() + tenDaysInMilliseconds);
  ada = LogIn("ada's phone");  // the session has ended
  ada.Run("setLives", {{"Amount", 3}});
  Clock::Skip(2000);           // more than half an hour, so a life comes back
  ada = LogIn("ada's phone");  // stores the new number of lives

  // The stored start of the current half hour is now ten days ahead. A countdown taken from it
  // would last for days, so the wait must begin anew with 1800 s. The life that came back, from 3
  // to 4, stays.
  Clock::SetServerUtc(Clock::TrueUtcMilliseconds());
  ExpectLives(4, /*secondsToNextLife=*/1800);
  Clock::Skip(1800);
  ExpectLives(5, /*secondsToNextLife=*/0);
}

// The device sends how many lives it has counted, and how many seconds ago.
TEST_F(EmbeddedBackendTest, ACountOfLivesIsIgnoredIfTheyWereRefilledSince) {
  const auto setLives = [&](int count, int secondsAgo) {
    return ada.Run("setLives", {{"Amount", count}, {"Age", secondsAgo}})["VirtualCurrency"]["EN"];
  };
  // Zero is a valid count. The refill below needs missing lives, or it would be refused.
  EXPECT_EQ(setLives(0, /*secondsAgo=*/0), 0);
  Clock::Skip(600);
  ada.Buy("RefillLivesBundle", /*price=*/15);
  // The count was made 300 s ago and the refill was bought just now, so the count is out of date.
  // The answer holds the 5 lives that the player really has, which lets the device correct itself.
  EXPECT_EQ(setLives(1, /*secondsAgo=*/300), 5) << "the refill came after this count";
  EXPECT_EQ(setLives(4, /*secondsAgo=*/0), 4) << "this count is newer than the refill";
  EXPECT_EQ(setLives(3, /*secondsAgo=*/20), 3)
      << "a count must be accepted if only another count has arrived since";
  // Another 600 s are too few to bring back a life, so the counts expected below are just those
  // that the device sends.
  Clock::Skip(600);
  EXPECT_EQ(setLives(2, /*secondsAgo=*/600), 2) << "a count must be accepted if nothing has changed since";
  EXPECT_EQ(setLives(3, /*secondsAgo=*/600), 3) << "a correction of the same count must be accepted";
}

TEST_F(EmbeddedBackendTest, BalancesNeverGoBelowZero) {
  const auto subtractCoins = [&](int amount) {
    return ada.Run("subtractCurrency", {{"Currency", coins}, {"Amount", amount}});
  };
  EXPECT_EQ(ada.Run("addCurrencyV2", {{"Currency", coins}, {"Amount", 20}}).dump(),
            R"({"Status":true,"Balance":520})");
  // One coin more than the 520 that are there. The whole amount is refused instead of taking what
  // is left: the next answer still starts from 520 and gives 120.
  EXPECT_EQ(subtractCoins(521)["Status"], false);
  EXPECT_EQ(subtractCoins(400).dump(), R"({"Status":true,"Balance":120})");
  EXPECT_EQ(ada.Balance(coins), 120);
}

// convertCoins sells the coins that a player lacks up to Amount.
TEST_F(EmbeddedBackendTest, MissingCoinsAreSoldForGemsAtTheRightPrice) {
  // Leaves 120 coins, so 380 are missing up to the 500 of the test below.
  ada.Run("subtractCurrency", {{"Currency", coins}, {"Amount", startingCoins - 120}});
  // Returns the whole data of the answer instead of only the function's result, as a refusal
  // stands in `Error` beside it.
  const auto convert = [&](const Json& parameter) {
    return ada.Send("ExecuteCloudScript", Client::Script("convertCoins", parameter))["data"];
  };
  EXPECT_EQ(convert({{"Amount", 120}})["Error"]["Error"], "NothingToConvert");
  // 4880 coins are missing. They cost more than the 50 gems that the player has, as 1000 coins
  // cost 50 already.
  EXPECT_EQ(convert({{"Amount", 5000}})["Error"]["Error"], "InsufficientFunds");
  // 380 coins are missing up to 500. 100 coins cost 10 gems, and 1000 cost 50: 10 + 280 * 40 / 900 = 22.
  EXPECT_EQ(convert({{"Amount", 500}, {"Gems", 21}})["Error"]["Error"], "WrongPrice");
  // The exact price is 22.4, which is rounded to 22. The game sends the price that it has shown to
  // the player, and the sale takes place only if both sides agree.
  EXPECT_TRUE(convert({{"Amount", 500}, {"Gems", 22}}).contains("FunctionResult"));
  EXPECT_EQ(ada.Balance(coins), 500);
  EXPECT_EQ(ada.Balance(gems), startingGems - 22);
}

// A bundle has three fireballs. They are one item with three uses.
TEST_F(EmbeddedBackendTest, EqualItemsShareOneIdWhichIsNeverUsedAgain) {
  Json fireballs = ada.Buy("FireballBundle", /*price=*/15)["data"]["Items"];
  ASSERT_EQ(fireballs.size(), 1u);
  const std::string id = fireballs[0]["ItemInstanceId"];
  // The single fireball joins the three of the bundle, so the answer names the old id and all four
  // uses.
  Json withOneMore = ada.Run("grantItem", {{"Item", "Fireball"}})["Items"][0];
  EXPECT_EQ(withOneMore["ItemInstanceId"], id);
  EXPECT_EQ(withOneMore["RemainingUses"], 3 + 1);

  const auto consume = [&](int count) {
    return ada.Send("ConsumeItem", {{"ItemInstanceId", id}, {"ConsumeCount", count}});
  };
  EXPECT_EQ(consume(1)["data"]["RemainingUses"], 3);
  // Three uses are left and four are asked for. Nothing is taken, so the next call can still
  // consume all three.
  EXPECT_EQ(consume(4)["error"], "NoRemainingUses");
  EXPECT_EQ(consume(3)["data"]["RemainingUses"], 0);
  // An item whose last use is gone leaves the inventory, rather than staying with 0 uses.
  EXPECT_TRUE(ada.Instance("Fireball").is_null());
  // If the new fireballs got the old id, a late request to consume the old ones would hit the new
  // ones.
  EXPECT_NE(ada.Buy("FireballBundle", /*price=*/15)["data"]["Items"][0]["ItemInstanceId"], id);
}

TEST_F(EmbeddedBackendTest, APlayerCanHaveFourFireballsAtMost) {
  ada.Buy("FireballBundle", /*price=*/15);  // three
  // Three and one make four, which is still allowed. An answer has a `Status` here only if the
  // grant was refused.
  EXPECT_FALSE(ada.Run("grantItem", {{"Item", "Fireball"}}).contains("Status"));
  EXPECT_EQ(ada.Run("grantItem", {{"Item", "Fireball"}})["Status"], "InventoryLimitReached");
  EXPECT_EQ(ada.Instance("Fireball")["RemainingUses"], 4);
}

TEST_F(EmbeddedBackendTest, APetIsSoldOnceAtThePriceOfItsRarity) {
  constexpr int priceOfCommonPets = 149;
  // Pet2 is common. "Small" is the name of the only catalog.
  Json pet = ada.Run("purchasePet", {{"ItemId", "Pet2"}, {"Catalog", "Small"}});
  EXPECT_FALSE(pet.contains("Status"));
  ASSERT_EQ(pet["Items"].size(), 1u);
  EXPECT_EQ(pet["Items"][0]["ItemClass"], "PurchasablePet");
  // A pet is owned for good, so it has no uses that could be counted.
  EXPECT_FALSE(pet["Items"][0].contains("RemainingUses"));
  EXPECT_EQ(ada.Balance(coins), startingCoins - priceOfCommonPets);
  EXPECT_EQ(ada.Balance(Backend::experience), 10) << "a common pet comes with 10 experience points";

  // These cases need the purchase above: Pet2 is owned by now, and of 500 coins 351 are left,
  // which is less than the 449 for Pet1. Before the purchase, Pet1 would have been affordable.
  const struct {
    const char *item, *expectedStatus;
  } refused[] = {{"Pet2", "AlreadyOwned"},
                 {"Pet1", "InsufficientFunds"},  // costs 449
                 {"Pet3", "NotForSale"},         // is only part of an offer
                 {"Fireball", "NotForSale"}};    // is no pet
  for (const auto& c : refused)
    EXPECT_EQ(ada.Run("purchasePet", {{"ItemId", c.item}})["Status"], c.expectedStatus) << c.item;
  // None of the four refusals may cost coins.
  EXPECT_EQ(ada.Balance(coins), startingCoins - priceOfCommonPets);
}

// These items have ways of their own: the chest comes through grantTreasureChest, and Gems40
// through a receipt of the store. If grantItem accepted them, the game could skip the payment.
TEST_F(EmbeddedBackendTest, TheGameCannotGrantItselfWhatMustBeBoughtOrWon) {
  for (const char* item : {"Pet3", "Pet1Bundle", "Gems40", "Chest"})
    EXPECT_EQ(ada.Run("grantItem", {{"Item", item}})["Status"], "NotGrantableByClient") << item;
}

TEST_F(EmbeddedBackendTest, APetRemembersItsPlace) {
  const std::string id = ada.Run("purchasePet", {{"ItemId", "Pet2"}})["Items"][0]["ItemInstanceId"];
  ada.Run("setCustomData", {{"ItemInstanceId", id}, {"Data", {{"islandID", "8"}, {"islandIndex", "-1"}}}});
  // Sends just one of the two keys. The new data are merged into the stored ones key by key, so
  // "-1" becomes "0" and "islandID" remains.
  const Json answer = ada.Run("setCustomData", {{"ItemInstanceId", id}, {"Data", {{"islandIndex", "0"}}}});
  EXPECT_EQ(answer.at("ItemInstanceId"), id);
  EXPECT_EQ(ada.Instance("Pet2")["CustomData"].dump(), R"({"islandID":"8","islandIndex":"0"})")
      << "the second call must keep the island";
}

TEST_F(EmbeddedBackendTest, GetDropTablesReturnsThePetsByTheLevelThatUnlocksThem) {
  // The keys are levels written as texts. Pet3 is listed too, although it isn't sold on its own.
  EXPECT_EQ(ada.Run("getDropTables").dump(), R"({"1":["Pet2"],"12":["Pet1","Pet3"]})");
}

// The right prices are 6 gems for a fireball and 149 coins for Pet2. Pet3 is only part of an offer.
TEST_F(EmbeddedBackendTest, SellsAPetAndASingleItemOnlyAtItsOwnPrice) {
  // The cases run in this order on the same player, and each sees what the earlier ones have
  // bought. So the last one must stay behind the valid purchase of Pet2. An empty `expectedError`
  // means that the purchase succeeds, as the answer then has no "error".
  const struct {
    const char* item;
    int price;
    std::string_view currency;
    const char* expectedError;
  } cases[] = {{"Fireball", 1, gems, "WrongPrice"},          {"Fireball", 6, gems, ""},
               {"Pet2", 1, gems, "WrongVirtualCurrency"},    {"Pet2", 1, coins, "WrongPrice"},
               {"Pet3", 999, coins, "WrongVirtualCurrency"}, {"Pet2", 149, coins, ""},
               {"Pet2", 149, coins, "LimitExceeded"}};  // the player has this pet already
  for (const auto& c : cases)
    EXPECT_EQ(ada.Buy(c.item, c.price, c.currency).value("error", ""), c.expectedError)
        << c.item << ' ' << c.price;
  EXPECT_EQ(ada.Balance(gems), startingGems - 6);
  EXPECT_EQ(ada.Balance(coins), startingCoins - 149);
  EXPECT_EQ(ada.Instance("Fireball")["RemainingUses"], 1);
  EXPECT_EQ(ada.Instance("Pet2")["ItemClass"], "PurchasablePet");
}

TEST_F(EmbeddedBackendTest, ATreasureChestIsGrantedOnce) {
  Json contents = ada.Run("grantTreasureChest", {{"ItemId", "Chest"}});  // 400 coins and 2 fireballs
  // The 400 coins go to the balance and are no item, so they aren't counted here.
  EXPECT_EQ(contents["Items"].size(), 2u) << "the chest itself, and the fireballs";
  EXPECT_EQ(ada.Run("grantTreasureChest", {{"ItemId", "Chest"}})["Status"], "AlreadyGranted");
  EXPECT_EQ(ada.Run("grantTreasureChest", {{"ItemId", "PetOffer"}})["Status"], "NotAllowed")
      << "an offer is no chest";
  EXPECT_EQ(ada.Balance(coins), startingCoins + 400);
  EXPECT_EQ(ada.Instance("Fireball")["RemainingUses"], 2);
}

TEST_F(EmbeddedBackendTest, TheRewardForTheTutorialsIsGrantedOnce) {
  EXPECT_FALSE(ada.Run("grantFTUEReward").contains("Status"));
  EXPECT_EQ(ada.Run("grantFTUEReward")["Status"], "AlreadyGranted");
  // The balance shows 10 gems, not 20, so the refused second call granted nothing.
  EXPECT_EQ(ada.Balance(gems), startingGems + 10);
}

// The game adds a reward when it is won, and claims it later. The reward "Prize" has 5 gems and a fireball.
TEST_F(EmbeddedBackendTest, ARewardCanBeClaimedOnceAfterItWasAdded) {
  // These two functions refuse with a plain text as their result, not with an object that has a
  // `Status` as the other functions do.
  EXPECT_EQ(ada.Run("claimReward", Reward("monday", "Prize")), "NotAllowed") << "nothing was added yet";
  EXPECT_EQ(ada.Run("addReward", Reward("monday", "Gems40")), "NotAllowed") << "this item is no reward";
  ada.Run("addReward", Reward("monday", "Prize"));

  // Only the id is used to find the reward. The item in this claim differs on purpose from the one
  // that was added, and must be ignored.
  Json claimed = ada.Run("claimReward", Reward("monday", "Gems40"));
  EXPECT_EQ(claimed["Items"][0]["ItemId"], "Fireball")
      << "the added item must be granted, not the claimed one";
  EXPECT_EQ(ada.Run("claimReward", Reward("monday", "Prize")), "NotAllowed");
  EXPECT_EQ(ada.Balance(gems), startingGems + 5);

  // Both functions return the list of all rewards. Adding the same one again doesn't change this list.
  Json allRewards = ada.Run("addReward", Reward("monday", "Prize"));
  // The claim returns the list as a text that contains JSON, whereas addReward returns it as JSON.
  // So the second one is dumped before they are compared.
  EXPECT_EQ(claimed["Rewards"], allRewards.dump());
  EXPECT_EQ(allRewards["rewards"][0]["ClaimDate"], "2027-03-01T10:00:00Z")
      << "the test's clock shows this time";
}

TEST_F(EmbeddedBackendTest, FreeGemsAreGrantedOnceADay) {
  constexpr int untilMidnight = 14 * 3600;  // the tests begin at 10:00
  EXPECT_EQ(ada.Run("grantDailyFreeDiamonds")["grantedItemId"], "DailyGems");
  // It is 23:59:59 now, still the day of the first grant.
  Clock::Skip(untilMidnight - 1);
  EXPECT_EQ(ada.Run("grantDailyFreeDiamonds")["status"], false);
  // Midnight has come, only 14 hours after the first grant. So the calendar day counts in UTC, and
  // not a span of 24 hours.
  Clock::Skip(1);
  EXPECT_EQ(ada.Run("grantDailyFreeDiamonds")["status"], true);
  EXPECT_EQ(ada.Info()["UserData"]["LastDailyDiamondsGrantedTimestamp"]["Value"], "2027-03-02T00:00:00Z");
  EXPECT_EQ(ada.Balance(gems), startingGems + 2 * 3) << "each day has 3 free gems";
}

// The offer has 100 coins, six fireballs and a pet.
TEST_F(EmbeddedBackendTest, APaidOrderIsGrantedOnceAndOnlyWithAValidSignature) {
  Json forged = Receipt("Gems40", "order 1");
  forged["ProductId"] = "PetOffer";  // the signature is for Gems40
  EXPECT_EQ(ada.Run("redeemStoreReceipt", forged)["Status"], "InvalidReceipt");
  // This receipt is signed correctly, so it is the product that is refused. Neither of the two
  // failures may use up "order 1", which is redeemed below.
  EXPECT_EQ(ada.Run("redeemStoreReceipt", Receipt("Chest", "order 1"))["Status"], "ItemNotFound")
      << "a chest is not sold in the store";

  Json first = ada.Run("redeemStoreReceipt", Receipt("PetOffer", "order 1"));
  EXPECT_EQ(first["AlreadyRedeemed"], false);
  EXPECT_EQ(first["Items"].size(), 3u) << "the offer itself, the fireballs and the pet";

  // Redeemed orders must be stored in the database, or a restart would allow them to be granted
  // again.
  Restart();
  Json second = ada.Run("redeemStoreReceipt", Receipt("PetOffer", "order 1"));
  // The same player may send a receipt again, for instance if the first answer got lost. It counts
  // as a success, but adds nothing: there are still 100 more coins and six fireballs.
  EXPECT_EQ(second["AlreadyRedeemed"], true);
  EXPECT_EQ(second["InfoResultPayload"]["UserVirtualCurrency"]["CO"], startingCoins + 100);
  EXPECT_EQ(ada.Instance("Fireball")["RemainingUses"], 6);
  // For another player the same receipt is an error, as one payment must not serve two accounts.
  EXPECT_EQ(LogIn("bob's phone").Run("redeemStoreReceipt", Receipt("PetOffer", "order 1"))["Status"],
            "ReceiptAlreadyUsed");
}

// The backend copies its database after each paid order, so that nothing that was paid gets lost.
TEST_F(EmbeddedBackendTest, RestoresItsCopyWhenTheDatabaseIsLostOrDamaged) {
  const std::string path = Options().databasePath, copy = path + ".before";
  // `keepsBroken` tells whether the backend must put the unusable file aside as ".broken". A
  // deleted file leaves nothing to keep. An emptied one does, although SQLite opens a file of 0
  // bytes without complaint as a new database, so a successful opening alone doesn't show that the
  // data are there.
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
         // Opened for reading and writing, so the rest of the file stays as it is. The first 5000
         // bytes with SQLite's header are untouched, and the damage is found only if the content
         // is checked too.
         std::fstream file(path, std::ios::in | std::ios::out | std::ios::binary);
         file.seekp(5000) << std::string(8000, 'x');
       }},
      {"an index that doesn't match its table", [&] { GarbleIndex(path); }}};
  std::set<std::string> idsOfFireballs;
  // The cases build on each other: each one starts with the database that the last one restored,
  // so the coins grow by 100 every time.
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const int coinsBefore = ada.Balance(coins);
    // The name of the case serves as the number of the order, so that each round has a new order
    // that is really granted.
    ada.Run("redeemStoreReceipt", Receipt("PetOffer", /*order=*/c.name));  // 100 coins and six fireballs
    KillBackend();
    c.damage();
    // The backend is expected to report the damage, which would otherwise look like a failure in
    // the output of the tests.
    Engine::Log::Quiet(true);
    Restart();
    ada = LogIn("ada's phone");
    Engine::Log::Quiet(false);
    EXPECT_EQ(ada.Balance(coins), coinsBefore + 100);
    // `remove` returns whether the file was there, and also clears it away so that the next case
    // begins without one.
    EXPECT_EQ(std::filesystem::remove(path + ".broken"), c.keepsBroken);

    // Ada uses up all fireballs. So those of the next order are a new item, which needs a new id. A restored
    // copy could give an old id again, as it doesn't know which ones were given after it was made.
    const Json fireballs = ada.Instance("Fireball");
    const std::string id = fireballs["ItemInstanceId"];
    ada.Send("ConsumeItem", {{"ItemInstanceId", id}, {"ConsumeCount", fireballs["RemainingUses"]}});
    EXPECT_TRUE(idsOfFireballs.insert(id).second) << "a new item must not get the id of an earlier one";
  }
  // The number is octal: the owner may read and write, and nobody else may do anything.
  EXPECT_EQ(std::filesystem::status(copy).permissions(), std::filesystem::perms(0600))
      << "other users of the computer must not read the copy";
}

TEST_F(EmbeddedBackendTest, StartsWithAnEmptyDatabaseWhenItsCopyIsDamagedToo) {
  const std::string path = Options().databasePath;
  ada.Run("redeemStoreReceipt", Receipt("PetOffer", "order 1"));
  // Ending the backend normally writes the copy once more. So both files can be damaged only after
  // this, or the copy would be replaced by an intact one.
  backend.reset();
  GarbleIndex(path);
  GarbleIndex(path + ".before");
  Engine::Log::Quiet(true);
  Restart();
  const Client anew = LogIn("ada's phone");
  Engine::Log::Quiet(false);
  // With nothing to restore, the device is unknown and its login makes a new account. The game can
  // still be played, which matters more here than the lost data.
  EXPECT_NE(anew.id, ada.id) << "Ada must get a new account";
  EXPECT_TRUE(std::filesystem::exists(path + ".broken"));
  EXPECT_FALSE(std::filesystem::exists(path + ".new")) << "the failed restoration must leave no file behind";
}

// `user_data` holds the players' messages, among others, and `items` what they own.
TEST_F(EmbeddedBackendTest, DamagedDataOfOneFieldLocksNobodyOut) {
  ada.Run("redeemStoreReceipt", Receipt("PetOffer", "order 1"));
  // The backend must be closed while its file is changed by hand. The inner block closes the
  // second connection again before the restart.
  backend.reset();
  {
    const auto database = EmbeddedBackend::OpenDatabase(Options().databasePath);
    // Neither text is valid JSON any more.
    database->Run("UPDATE user_data SET value = CAST(x'7bff' AS TEXT)");
    // Neither update has a condition, so the data of all rows are damaged, not just one field of
    // one player.
    database->Run("UPDATE items SET custom_data = '{'");
  }
  Restart();
  ada = LogIn("ada's phone");
  // Buying must still work, and so must receiving messages below. Damaged data count for as little
  // as missing data, instead of making each request fail.
  EXPECT_EQ(ada.Run("redeemStoreReceipt", Receipt("Gems40", "order 2"))["AlreadyRedeemed"], false);
  const Client bob = LogIn("bob's phone");
  bob.Run("sendLives", {{"playfabIds", {ada.id}}, {"facebookId", "99"}});
  // Removes nothing, and returns all messages.
  EXPECT_EQ(ada.Run("removeMessages", {{"messageIds", {"none"}}})["messages"].size(), 1u)
      << "Bob's life must have arrived";
}

// The backend's clock is five hours ahead of the device's. If the backend compared the time of its last copy
// with the wrong one of the two, each call would seem to come hours later, and make a new copy.
TEST_F(EmbeddedBackendTest, CopiesItsDatabaseEveryTenMinutesEvenIfTheDevicesClockIsWrong) {
  Clock::SetServerUtc(Clock::TrueUtcMilliseconds() + 5 * 3600 * 1000);
  // The new backend starts with the wrong clock already set, so the time of its last copy is taken
  // from that clock too.
  Restart();
  ada = LogIn("ada's phone");
  const std::string copy = Options().databasePath + ".before";
  // Removing the copy makes a new one visible: the file exists again only if the backend has
  // written it since.
  std::filesystem::remove(copy);
  ada.Info();
  EXPECT_FALSE(std::filesystem::exists(copy)) << "the copy must not be written again with each call";
  // One minute more than the interval. The copy is made during a call, so another request has to
  // follow.
  Clock::Skip(11 * 60);
  ada.Info();
  EXPECT_TRUE(std::filesystem::exists(copy));
}

TEST_F(EmbeddedBackendTest, GiftedLivesReachFriendsInTheNameOfTheirSender) {
  const Client bob = LogIn("bob's phone");
  // Gives Ada a Facebook account that the backend knows, so that it needn't rely on the "Eve" that
  // she sends.
  ada.Send("LinkFacebookAccount", Token("Ada"));
  // Bob is named twice, but gets one life. Players can't send lives to themselves.
  ada.Run("sendLives", {{"playfabIds", {bob.id, bob.id, ada.id, "nobody"}}, {"facebookId", "Eve"}});
  Json messages = bob.Messages();
  ASSERT_EQ(messages.size(), 1u);
  EXPECT_EQ(messages[0]["messageType"], "SendLives");
  // The payload is itself a text with JSON in it, so it is compared as a text, with its keys in
  // this order.
  EXPECT_EQ(messages[0]["payload"], R"({"facebookId":"Ada","playfabId":")" + ada.id + "\"}")
      << "the sender must be Ada, although she claims to be Eve";
  EXPECT_EQ(ada.Messages().size(), 0u);
}

TEST_F(EmbeddedBackendTest, PlayersCanOnlyRemoveTheirOwnMessages) {
  const Client bob = LogIn("bob's phone");
  // Two calls give two messages. Only names that are repeated within one call count once.
  for (int gift = 0; gift < 2; ++gift) ada.Run("sendLives", {{"playfabIds", {bob.id}}, {"facebookId", ""}});
  const Json messages = bob.Messages();
  ASSERT_EQ(messages.size(), 2u);
  // The answer contains the messages that the player still has.
  EXPECT_EQ(ada.Run("removeMessages", {{"messageIds", {messages[1]["id"]}}}).dump(), R"({"messages":[]})");
  EXPECT_EQ(bob.Messages(), messages) << "Ada must not remove Bob's message";
  EXPECT_EQ(bob.Run("removeMessages", {{"messageIds", {messages[0]["id"]}}})["messages"],
            Json::array({messages[1]}));
  // Asks again, as the answer above could be right even if the removal had not been stored.
  EXPECT_EQ(bob.Messages(), Json::array({messages[1]}));
}

// Each action has an id, here "first" and "second".
TEST_F(EmbeddedBackendTest, ARepeatedActionGetsItsFirstAnswerAndChangesNothing) {
  const Json tenCoins = {{"Currency", coins}, {"Amount", 10}};
  // Kept as a text, so that the repetition sends exactly the same request with the same id.
  const std::string request = Client::Script("addCurrencyV2", tenCoins, "first").dump();
  const Engine::HttpReply first = ada.SendText("ExecuteCloudScript", request);
  // A header that is missing reads as "", so the first answer isn't marked as repeated.
  EXPECT_EQ(first.Header(EmbeddedBackend::repeatedHeader), "");
  // Moves the balance on from 510 to 520. So a repeated answer that was computed anew would differ
  // from the stored one.
  ada.Run("addCurrencyV2", tenCoins, "second");

  Restart();
  // The answer is found after a restart and in a new session, so it is kept in the database for
  // the account and the action's id, not for the ticket.
  const Engine::HttpReply again = LogIn("ada's phone").SendText("ExecuteCloudScript", request);
  EXPECT_EQ(again.body, first.body);
  EXPECT_EQ(again.Header(EmbeddedBackend::repeatedHeader), "1");
  EXPECT_EQ(ada.Balance(coins), startingCoins + 2 * 10);

  const Client bob = LogIn("bob's phone");
  bob.Run("addCurrencyV2", tenCoins, "first");
  // Ids are separate for each player. Otherwise Bob would get Ada's answer, and no coins.
  EXPECT_EQ(bob.Balance(coins), startingCoins + 10) << "another player may use the same id";
}

TEST_F(EmbeddedBackendTest, AnActionIsNotRepeatedEvenIfItsAnswerIsForgotten) {
  constexpr int answersKept = 200;
  const Json tenCoins = {{"Currency", coins}, {"Amount", 10}};
  const std::string request = Client::Script("addCurrencyV2", tenCoins, "first").dump();
  ada.SendText("ExecuteCloudScript", request);
  // The ids "0" to "199" are all new, so these 200 answers push out the one of "first".
  for (int i = 0; i < answersKept; ++i) ada.Run("addCurrencyV2", tenCoins, std::to_string(i));
  // The id outlives its answer. The backend can't repeat what it said, but it still knows that the
  // action was done, and refuses it rather than adding the coins twice: 500 + 201 * 10 = 2510.
  EXPECT_EQ(Json::parse(ada.SendText("ExecuteCloudScript", request).body)["error"], "ActionAlreadyDone");
  EXPECT_EQ(ada.Balance(coins), startingCoins + (1 + answersKept) * 10);
}

TEST_F(EmbeddedBackendTest, BadInputGetsAClearErrorAndChangesNothing) {
  const Client bob = LogIn("bob's phone");
  const std::string itemOfBob = bob.Buy("FireballBundle", /*price=*/15)["data"]["Items"][0]["ItemInstanceId"];
  constexpr int gemsLeft = 10;  // too few for a bundle of fireballs, which costs 15
  // Takes away 40 of the 50 gems, so that the right price of 15 leads to "InsufficientFunds" and
  // not to a purchase.
  ada.Run("subtractCurrency", {{"Currency", gems}, {"Amount", startingGems - gemsLeft}});
  // Puts the request together as a text instead of building it as Json, so that the cases can also
  // contain what isn't valid JSON.
  const auto function = [](const std::string& name, const std::string& parameter) {
    return R"({"FunctionName":")" + name + R"(","FunctionParameter":)" + parameter + '}';
  };
  // The amount is inserted as it is written. 4294967301 is 2^32 + 5 and would turn into a harmless
  // 5 if it were cut to 32 bits, and 18446744073709551615 is 2^64 - 1, which would turn into -1 as
  // a signed number. Both must be refused instead.
  const auto addCoins = [&](const std::string& amount) {
    return function("addCurrencyV2", R"({"Currency":"CO","Amount":)" + amount + '}');
  };
  const char* script = "ExecuteCloudScript";
  // Without a `ticket`, the case is sent with Ada's valid one. An empty ticket is a case of its
  // own, a request without a login. Several cases differ from a valid request in one point only,
  // so that the expected error can't have another cause.
  struct {
    std::string operation, body, error;
    std::optional<std::string> ticket = {};
  } cases[] = {
      {script, addCoins("5"), "NotAuthenticated", ""},
      {script, addCoins("5"), "InvalidSessionTicket", ada.id},
      {script, addCoins("5"), "InvalidSessionTicket", "' OR 1 = 1 --"},
      {"GetPlayerCombinedInfo", R"({"PlayFabId":")" + ada.id + "\"}", "NotAuthorized", bob.ticket},
      {"ConsumeItem", R"({"ConsumeCount":1,"ItemInstanceId":")" + itemOfBob + "\"}", "ItemNotOwned"},
      {"ConsumeItem", R"({"ConsumeCount":1,"ItemInstanceId":"0 OR 1 = 1"})", "ItemNotOwned"},
      {"ConsumeItem", R"({"ConsumeCount":-1,"ItemInstanceId":")" + itemOfBob + "\"}", "InvalidParams",
       bob.ticket},
      {script, function("setCustomData", R"({"Data":{"a":"b"},"ItemInstanceId":")" + itemOfBob + "\"}"),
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
  // Taken after all preparations, as each case is compared with this state.
  const Json adaBefore = ada.Info(), bobBefore = bob.Info();
  for (const auto& c : cases) {
    SCOPED_TRACE(c.operation + ' ' + c.body.substr(0, 120));
    // A copy, so that the ticket of the case doesn't replace Ada's own, which the checks below
    // still need.
    Client sender = ada;
    sender.ticket = c.ticket.value_or(ada.ticket);
    const Engine::HttpReply reply = sender.SendText(c.operation, c.body);
    Json answer = Json::parse(reply.body);
    EXPECT_EQ(answer["error"], c.error);
    // The code in the body must agree with the status of the HTTP reply, so that a client may look
    // at either.
    EXPECT_EQ(answer["code"], reply.Status());
    EXPECT_TRUE(reply.Status() == 400 || reply.Status() == 401);
    EXPECT_NE(answer.value("errorMessage", ""), "");
    // Stops at the first change, as all later cases would be compared with a state that no longer
    // holds.
    ASSERT_EQ(ada.Info(), adaBefore);
    ASSERT_EQ(bob.Info(), bobBefore);
  }

  // The same two cheats were refused above. That they work now shows that the option was the
  // reason, and not a mistake in the requests.
  Restart(/*allowsCheats=*/true);
  EXPECT_EQ(ada.Run("cheatGems", {{"Amount", 5}})["VirtualCurrency"]["GE"], gemsLeft + 5);
  EXPECT_EQ(ada.Run("cheatItem", {{"ItemId", "Pet3"}})["Inventory"][0]["ItemId"], "Pet3");
}

// Each client has a connection of its own, as eight games on one file would.
TEST_F(EmbeddedBackendTest, EightClientsThatBuyAtOnceNeverSpendACoinTwice) {
  constexpr int clientCount = 8, purchasesPerClient = 20, price = 7;
  std::atomic<int> bought = 0, refused = 0;
  std::vector<std::thread> clients;
  for (int i = 0; i < clientCount; ++i)
    clients.emplace_back([&, options = Options()] {
      // Made inside the thread, so that the purchases meet only in the database file and no lock
      // within one object can put them in order.
      EmbeddedBackend own(options);
      // All eight log in with Ada's device, so they spend the coins of one account.
      const Client client([&](const Engine::HttpCall& call) { return own.Answer(call); }, "ada's phone");
      for (int purchase = 0; purchase < purchasesPerClient; ++purchase) {
        Json answer = client.Buy("Crumb", price, coins);  // a bundle with one fireball
        bought += answer["code"] == 200;
        refused += answer["error"] == "InsufficientFunds";
      }
    });
  // The counters and the balance are final only after all threads have ended.
  for (std::thread& client : clients) client.join();
  // 500 / 7 = 71, and 3 coins remain.
  constexpr int affordable = startingCoins / price;
  EXPECT_EQ(bought, affordable);
  // 8 * 20 = 160 purchases are tried, so 89 must be refused. As both counts are exact, a purchase
  // that failed for another reason, such as a locked database, would show up here.
  EXPECT_EQ(refused, clientCount * purchasesPerClient - affordable);
  EXPECT_EQ(ada.Balance(coins), startingCoins - affordable * price);
  // Each paid purchase has delivered its fireball, and none was lost when two clients wrote at the
  // same time.
  EXPECT_EQ(ada.Instance("Fireball")["RemainingUses"], affordable);
}

TEST_F(EmbeddedBackendTest, MutatedRequestsAreCarriedOutOrRefusedButNeverChangeOtherPlayers) {
  // Cheats are allowed so that the requests for cheatItem reach the function itself, and aren't
  // all turned away before it.
  Restart(/*allowsCheats=*/true);
  const Client bob = LogIn("bob's phone");
  // Gives Bob an item, so that there is something which a mutated request could take from him.
  bob.Buy("FireballBundle", /*price=*/15);
  const Json bobBefore = bob.Info();
  // A real id, so that requests to setCustomData can succeed as long as the mutation spares it.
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
      {"PurchaseItem", {{"ItemId", "Crumb"}, {"VirtualCurrency", coins}, {"Price", 7}}},
      {"ConsumeItem", {{"ItemInstanceId", "1"}, {"ConsumeCount", 1}}},
      script("addCurrencyV2", {{"Currency", coins}, {"Amount", 1000000}}),
      script("subtractCurrency", {{"Currency", coins}, {"Amount", 90}}),
      script("setLives", {{"Amount", 3}}),
      script("convertCoins", {{"Amount", 900}}),
      script("grantItem", {{"Item", "Fireball"}, {"Amount", 2}}),
      script("cheatItem", {{"ItemId", "PetOffer"}}),
      script("setCustomData", {{"ItemInstanceId", pet}, {"Data", {{"islandIndex", "0"}}}}),
      script("addReward", Reward("a")),
      script("claimReward", Reward("a")),
      script("redeemStoreReceipt", Receipt("Gems40", "order")),
      script("sendLives", {{"playfabIds", {ada.id, "x"}}}),
      script("removeMessages", {{"messageIds", {"a", "b"}}}),
  };
  Engine::Random random;
  // With a fixed seed, each run sends the same mutations, so a failure can be repeated.
  random.Seed(1);
  int carriedOut = 0;
  for (int i = 0; i < MutationCount(); ++i) {
    // Goes through the requests in turn, so each of them is mutated about equally often.
    const auto& [operation, request] = requests[i % std::size(requests)];
    const std::string body = Mutated(request.dump(), random);
    const Engine::HttpReply reply = ada.SendText(operation, body);
    // Only the body is mutated and the ticket stays valid, so a 401 would be an error here, just
    // as any status for a failure inside the backend.
    ASSERT_TRUE(reply.Status() == 200 || reply.Status() == 400) << body << '\n' << reply.body;
    ASSERT_TRUE(Json::accept(reply.body)) << body;
    carriedOut += reply.Status() == 200;
  }
  // For 1000 mutations, more than 20 must succeed. If nearly all were refused, the test would
  // reach little more than the parser.
  EXPECT_GT(carriedOut, MutationCount() / 50) << "some of the mutated requests must still be valid";
  EXPECT_EQ(bob.Info(), bobBefore);
}

}  // namespace
}  // namespace Platform
