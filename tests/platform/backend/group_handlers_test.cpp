// The small title's event runs from Sunday to Tuesday, for groups of two. Tests begin on a Monday at 10:00.
#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/system/clock.h"
#include "engine/system/files.h"
#include "platform/backend/backend_client_for_tests.h"
#include "platform/backend/embedded_backend.h"
#include "platform/backend/signatures.h"
#include "platform/backend/small_title.h"

namespace Platform {
namespace {

using Engine::Json;

class GroupHandlers : public testing::Test {
 protected:
  using Member = BackendClientForTests;
  static constexpr double day = 24 * 3600;

  Member LogIn(const std::string& facebookId) {
    Member member([this](const Engine::HttpCall& call) { return backend.Answer(call); },
                  "phone " + facebookId);
    const auto expires = Engine::Clock::TrueUtcMilliseconds() / 1000 + 60;
    member.Send("LinkFacebookAccount", {{"AccessToken", SignSocialToken(facebookId, expires, "tokens")}});
    return member;
  }
  void Pass(double seconds) {
    Engine::Clock::Skip(seconds);
    ada = LogIn("1"), bob = LogIn("2"), cy = LogIn("3");
  }

  /// The payload of the group's message; null without one.
  static Json GroupIn(const Json& messages) {
    for (const Json& message : messages.at("messages"))
      if (message["messageType"] == "CollectionEvent")
        return Json::parse(message["payload"].get<std::string>());
    return {};
  }
  static Json GroupOf(const Member& member) {
    return GroupIn(Json::parse(member.Info()["UserData"]["Messages"]["Value"].get<std::string>()));
  }
  /// "2:30 ": the other members by their Facebook ids, with their counts.
  static std::string Others(const Member& member) {
    const Json group = GroupOf(member);
    std::string text;
    for (const Json& other : group.at("participants"))
      text += other["facebookId"].get<std::string>() + ':' + other["collectedItems"].dump() + ' ';
    return text;
  }
  static Json Join(const Member& member) { return GroupIn(member.Run("joinCollectionEvent")); }
  static Json Invitation(const Member& from, const std::string& facebookId) {
    return {{"Invitor", {{"invitorPlayFabId", from.id}, {"invitorFacebookId", facebookId}}}};
  }
  static void Accept(const Member& member, const Member& from, const std::string& facebookId) {
    member.Run("acceptCollectionEventInvite", Invitation(from, facebookId));
  }
  static void Submit(const Member& member, int items) {
    member.Run("submitCollectionEventItems", {{"CollectedItems", items}});
  }
  static bool Claims(const Member& member, int reward) {
    return !member.Run("grantCollectionEventReward", {{"RewardIndex", reward}}).is_null();
  }
  static bool Finishes(const Member& member) {
    return !member.Run("finishCollectionEventAndGrantRewards").is_null();
  }

  Engine::TestWorld world;
  EmbeddedBackend backend{
      {Engine::Files::SharedFolder() + "/backend.db", SmallTitle(), "receipts", "tokens"}};
  Member ada = LogIn("1"), bob = LogIn("2"), cy = LogIn("3");
};

// Reward 0 costs 100 items and gives 300 coins, to the 500 of a new player. CI counts a player's items.
TEST_F(GroupHandlers, ARewardIsGrantedOnceAndOnlyForEnoughItems) {
  ada.Buy("ItemPack", 1);  // before the group: it doesn't count
  EXPECT_FALSE(Claims(ada, 0));
  EXPECT_EQ(Join(ada).dump(), R"({"id":"collection-2027-02-28","collectedRewards":[],"participants":[]})");
  Submit(ada, 99);
  Join(ada);
  EXPECT_EQ(ada.Balance("CI"), 99);
  EXPECT_FALSE(Claims(ada, 0));
  Submit(ada, 1);
  EXPECT_TRUE(Claims(ada, 0));
  EXPECT_FALSE(Claims(ada, 0));
  EXPECT_FALSE(Claims(ada, 1));
  EXPECT_EQ(ada.Balance("CO"), 800);
  EXPECT_EQ(GroupOf(ada)["collectedRewards"], Json::array({0}));

  // Neither an early finish, nor a lost message, nor another group resets the claims.
  EXPECT_FALSE(Finishes(ada));
  ada.Run("removeMessages", {{"messageIds", {"collection-2027-02-28"}}});
  EXPECT_EQ(Join(ada)["collectedRewards"], Json::array({0}));
  Join(bob);
  Accept(ada, bob, "2");
  EXPECT_FALSE(Claims(ada, 0));
  EXPECT_TRUE(Claims(bob, 0)) << "Ada's items must count for her whole group";
}

// A group has room for two. Ada, Bob and Cy have the Facebook ids 1, 2 and 3. Others returns the other
// members of a group as "id:items ".
TEST_F(GroupHandlers, AnInvitationMovesAPlayerToTheFriendsGroupIfItHasRoom) {
  Join(ada), Join(bob);
  Submit(bob, 7);
  Accept(bob, ada, "3");  // this isn't Ada's id
  Accept(ada, cy, "3");   // Cy has joined no event
  EXPECT_EQ(Others(ada), "");
  Accept(bob, ada, "1");
  Accept(bob, ada, "1");
  EXPECT_EQ(Others(ada), "2:7 ");
  EXPECT_EQ(Others(bob), "1:0 ");
  Accept(cy, ada, "1");  // Ada's group is full
  EXPECT_TRUE(GroupOf(cy).is_null());

  bob.Buy("ItemPack", 1);  // 30 items for 1 gem
  ada.Run("updateCollectionEventMessageCollectedItems");
  EXPECT_EQ(Others(ada), "2:37 ");

  Join(cy);
  Accept(ada, cy, "3");  // the founder leaves
  EXPECT_EQ(Others(bob), "");
  EXPECT_EQ(Others(cy), "1:0 ");
}

// Reward 0 costs 100 items and gives 300 coins. Reward 1 costs 200 items and is a pet, or 60 gems for players
// who have it. The items of a group count for each of its members. New players have 500 coins and 50 gems.
TEST_F(GroupHandlers, TheEndOfAnEventGrantsUnclaimedRewardsOnce) {
  Join(ada);
  Accept(bob, ada, "1");  // as a character does, without joining
  Submit(ada, 150);
  EXPECT_TRUE(Claims(ada, 0));
  Pass(2 * day);
  EXPECT_TRUE(Join(cy).is_null());
  Submit(bob, 50);  // the items had waited for a network

  for (int time = 0; time < 2; ++time) EXPECT_TRUE(Finishes(ada));
  EXPECT_EQ(ada.Balance("CO"), 800);
  EXPECT_EQ(ada.Balance("CI"), 0);
  EXPECT_EQ(ada.Balance("GE"), 50);
  EXPECT_FALSE(ada.Instance("Pet3").is_null());
  EXPECT_TRUE(GroupOf(ada).is_null());
  EXPECT_EQ(Others(bob), "1:150 ") << "Bob must still see Ada's items";

  // A player who goes straight into the next event has the old one finished first.
  Pass(5 * day);
  EXPECT_EQ(Join(bob)["id"], "collection-2027-03-07");
  EXPECT_EQ(bob.Balance("CO"), 800) << "Ada's 150 items and Bob's 50 suffice for both rewards";
  EXPECT_EQ(bob.Balance("CI"), 0);
  EXPECT_EQ(Others(bob), "");
  Submit(bob, 200);
  EXPECT_TRUE(Claims(bob, 1));
  EXPECT_EQ(bob.Balance("GE"), 110) << "a player who has the pet already must get gems instead";
}

TEST_F(GroupHandlers, BadInputIsRefusedAndChangesNothing) {
  Join(ada);
  Submit(ada, 500);
  const Json before = ada.Info();
  const struct {
    const char *function, *parameter, *error;
  } cases[] = {{"submitCollectionEventItems", "{}", "InvalidParams"},
               {"submitCollectionEventItems", R"({"CollectedItems":0})", "InvalidParams"},
               {"submitCollectionEventItems", R"({"CollectedItems":-5})", "InvalidParams"},
               {"submitCollectionEventItems", R"({"CollectedItems":2147483647})", "InvalidParams"},
               {"grantCollectionEventReward", R"({"RewardIndex":-1})", "InvalidParams"},
               {"grantCollectionEventReward", R"({"RewardIndex":2})", "InvalidParams"},
               {"grantCollectionEventReward", R"({"RewardIndex":0,"Catalog":"other"})", "CatalogNotFound"},
               {"acceptCollectionEventInvite", R"({"Invitor":"2"})", "InvalidParams"},
               {"acceptCollectionEventInvite", R"({"Invitor":{"invitorPlayFabId":"x"}})", "InvalidParams"},
               {"addCurrencyV2", R"({"Currency":"CI","Amount":5})", "NotAuthorized"}};
  for (const auto& c : cases)
    EXPECT_EQ(ada.Send("ExecuteCloudScript", Member::Script(c.function, Json::parse(c.parameter)))["error"],
              c.error)
        << c.function << ' ' << c.parameter;
  EXPECT_EQ(ada.Info(), before);
}

// This title has an event from Sunday to Tuesday of each week.
TEST(CollectionCalendar, KeepsItsTextThroughAWeekAndGivesEachWeekANewId) {
  using Backend::millisecondsPerDay;
  const Backend::CollectionCalendar calendar = Backend::Title::Read(SmallTitle()).collectionEvents;
  const std::int64_t sunday = 1'803'772'800'000, week = 7 * millisecondsPerDay;  // 28 February 2027
  EXPECT_FALSE(calendar.EventRunningAt(sunday - 1));
  EXPECT_EQ(calendar.EventRunningAt(sunday)->id,
            calendar.EventRunningAt(sunday + 3 * millisecondsPerDay - 1)->id);
  EXPECT_FALSE(calendar.EventRunningAt(sunday + 3 * millisecondsPerDay));
  EXPECT_NE(calendar.EventRunningAt(sunday)->id, calendar.EventRunningAt(sunday + week)->id);
  EXPECT_EQ(calendar.TitleDataAt(sunday), calendar.TitleDataAt(sunday + week - 1));
  // The game must know the next event before its start. It also gets those of the last weeks, as it can
  // still show their rewards.
  EXPECT_NE(calendar.TitleDataAt(sunday - 1).find("collection-2027-02-28"), std::string::npos);
  EXPECT_NE(calendar.TitleDataAt(sunday + 4 * week).find("collection-2027-02-28"), std::string::npos);
}

}  // namespace
}  // namespace Platform
