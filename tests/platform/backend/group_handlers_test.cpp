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

using Backend::coins, Backend::collectedItemsCurrency, Backend::gems;
using Engine::Json;

class GroupHandlers : public testing::Test {
 protected:
  struct Member : BackendClientForTests {
    Member(Transport transport, const std::string& name)
        : BackendClientForTests(std::move(transport), name + "'s phone"), name(name) {}
    std::string name;  // also the player's Facebook id
  };
  static constexpr double day = 24 * 3600;
  static constexpr int startingCoins = 500, startingGems = 50;  // of each new player

  /// The indices of the event's rewards, what they cost, and what they give.
  static constexpr int coinReward = 0, itemsForCoinReward = 100, coinsOfCoinReward = 300;
  static constexpr int petReward = 1, itemsForPetReward = 200, gemsInsteadOfSecondPet = 60;
  static constexpr const char* petOfEvent = "Pet3";

  Member LogIn(const std::string& name) {
    Member member([this](const Engine::HttpCall& call) { return backend.Answer(call); }, name);
    const auto expires = Engine::Clock::TrueUtcMilliseconds() / 1000 + 60;
    member.Send("LinkFacebookAccount", {{"AccessToken", SignSocialToken(name, expires, "tokens")}});
    return member;
  }
  /// Skips some days, and logs in all players again, as a session only lasts a day.
  void PassDays(int days) {
    Engine::Clock::Skip(days * day);
    ada = LogIn("Ada"), bob = LogIn("Bob"), cy = LogIn("Cy");
  }

  /// The payload of the group's message; null without one.
  static Json GroupIn(const Json& messages) {
    for (const Json& message : messages)
      if (message["messageType"] == "CollectionEvent")
        return Json::parse(message["payload"].get<std::string>());
    return {};
  }
  static Json GroupOf(const Member& member) { return GroupIn(member.Messages()); }
  /// Lists the others in the member's group, with their collected items, such as "Bob:30 ".
  static std::string OthersInGroupOf(const Member& member) {
    const Json group = GroupOf(member);
    std::string text;
    for (const Json& other : group.at("participants"))
      text += other["facebookId"].get<std::string>() + ':' + other["collectedItems"].dump() + ' ';
    return text;
  }
  /// Enters the running event with a new group, and returns the player's group. Null when there is no event.
  static Json JoinEvent(const Member& member) {
    return GroupIn(member.Run("joinCollectionEvent").at("messages"));
  }
  static Json Invitation(const Member& from, const std::string& facebookId) {
    return {{"Invitor", {{"invitorPlayFabId", from.id}, {"invitorFacebookId", facebookId}}}};
  }
  static void AcceptInvitation(const Member& invited, const Member& from) {
    invited.Run("acceptCollectionEventInvite", Invitation(from, from.name));
  }
  static void CollectItems(const Member& member, int count) {
    member.Run("submitCollectionEventItems", {{"CollectedItems", count}});
  }
  /// Returns whether the member gets the reward.
  static bool ClaimReward(const Member& member, int reward) {
    return !member.Run("grantCollectionEventReward", {{"RewardIndex", reward}}).is_null();
  }
  /// Returns false while the event still runs.
  static bool FinishEvent(const Member& member) {
    return !member.Run("finishCollectionEventAndGrantRewards").is_null();
  }

  Engine::TestWorld world;
  EmbeddedBackend backend{
      {Engine::Files::SharedFolder() + "/backend.db", SmallTitle(), "receipts", "tokens"}};
  Member ada = LogIn("Ada"), bob = LogIn("Bob"), cy = LogIn("Cy");
};

TEST_F(GroupHandlers, ARewardIsGrantedOnceAndOnlyForEnoughItems) {
  // The event's id has the day on which it began. The participants are the others in Ada's group.
  EXPECT_EQ(JoinEvent(ada).dump(),
            R"({"id":"collection-2027-02-28","collectedRewards":[],"participants":[]})");
  CollectItems(ada, itemsForCoinReward - 1);
  EXPECT_FALSE(ClaimReward(ada, coinReward));

  CollectItems(ada, 1);
  EXPECT_TRUE(ClaimReward(ada, coinReward));
  EXPECT_FALSE(ClaimReward(ada, coinReward)) << "no reward may be granted twice";
  EXPECT_FALSE(ClaimReward(ada, petReward)) << "the pet costs more items";
  EXPECT_EQ(ada.Balance(coins), startingCoins + coinsOfCoinReward);
  EXPECT_EQ(GroupOf(ada)["collectedRewards"], Json::array({coinReward}));
}

TEST_F(GroupHandlers, OnlyItemsFromTheTimeAfterJoiningCount) {
  ada.Buy("ItemPack", /*price=*/1);  // 30 items
  EXPECT_FALSE(ClaimReward(ada, coinReward)) << "Ada doesn't take part yet";
  JoinEvent(ada);
  EXPECT_EQ(ada.Balance(collectedItemsCurrency), 0);

  CollectItems(ada, 99);
  JoinEvent(ada);
  EXPECT_EQ(ada.Balance(collectedItemsCurrency), 99) << "joining again must not reset the items";
}

// Each member of a group has a message with the state of the event, such as the claimed rewards. Who joins
// again without this message gets a new one.
TEST_F(GroupHandlers, AClaimedRewardStaysClaimedInEachGroupOfTheEvent) {
  JoinEvent(ada), JoinEvent(bob);
  CollectItems(ada, itemsForCoinReward);
  EXPECT_TRUE(ClaimReward(ada, coinReward));

  // Neither an attempt to finish the event too early nor the loss of the message may undo the claim.
  EXPECT_FALSE(FinishEvent(ada)) << "the event still runs";
  ada.Run("removeMessages", {{"messageIds", {"collection-2027-02-28"}}});
  const Json newMessage = JoinEvent(ada);
  EXPECT_EQ(newMessage["collectedRewards"], Json::array({coinReward}));

  AcceptInvitation(ada, /*from=*/bob);  // Ada moves to Bob's group
  EXPECT_FALSE(ClaimReward(ada, coinReward)) << "Ada has claimed it in her old group";
  EXPECT_TRUE(ClaimReward(bob, coinReward)) << "Bob hasn't, and Ada's items must count for her whole group";
}

TEST_F(GroupHandlers, AnInvitationMovesAPlayerToTheFriendsGroupIfItHasRoom) {
  JoinEvent(ada), JoinEvent(bob);
  CollectItems(bob, 7);
  AcceptInvitation(bob, /*from=*/ada);
  EXPECT_EQ(OthersInGroupOf(ada), "Bob:7 ");
  EXPECT_EQ(OthersInGroupOf(bob), "Ada:0 ");
  AcceptInvitation(bob, /*from=*/ada);
  EXPECT_EQ(OthersInGroupOf(ada), "Bob:7 ") << "accepting again must change nothing";

  AcceptInvitation(cy, /*from=*/ada);
  EXPECT_TRUE(GroupOf(cy).is_null()) << "Ada's group is full, as it has room for two";

  JoinEvent(cy);
  AcceptInvitation(ada, /*from=*/cy);
  EXPECT_EQ(OthersInGroupOf(bob), "") << "Ada must be able to leave the group that she has founded";
  EXPECT_EQ(OthersInGroupOf(cy), "Ada:0 ");
}

TEST_F(GroupHandlers, AnInvitationMustComeFromAPlayerInTheEventAndNameTheRightFacebookId) {
  JoinEvent(ada), JoinEvent(bob);
  AcceptInvitation(ada, /*from=*/cy);  // has joined no event
  EXPECT_EQ(OthersInGroupOf(ada), "");
  bob.Run("acceptCollectionEventInvite", Invitation(/*from=*/ada, /*facebookId=*/"Cy"));
  EXPECT_EQ(OthersInGroupOf(ada), "");
}

TEST_F(GroupHandlers, BoughtItemsAreShownToTheGroupAfterTheNextUpdate) {
  JoinEvent(ada);
  AcceptInvitation(bob, /*from=*/ada);
  bob.Buy("ItemPack", /*price=*/1);  // 30 items
  EXPECT_EQ(OthersInGroupOf(ada), "Bob:0 ");
  ada.Run("updateCollectionEventMessageCollectedItems");
  EXPECT_EQ(OthersInGroupOf(ada), "Bob:30 ");
}

TEST_F(GroupHandlers, TheEndOfAnEventGrantsUnclaimedRewardsOnce) {
  JoinEvent(ada);
  AcceptInvitation(bob, /*from=*/ada);
  CollectItems(ada, 150);
  EXPECT_TRUE(ClaimReward(ada, coinReward));

  PassDays(2);  // the event ends
  EXPECT_TRUE(JoinEvent(cy).is_null());
  CollectItems(bob, 50);  // before the end, but Bob's phone was offline
  for (const char* time : {"first time", "again"}) EXPECT_TRUE(FinishEvent(ada)) << time;
  EXPECT_FALSE(ada.Instance(petOfEvent).is_null()) << "150 + 50 items must suffice for the pet";
  EXPECT_EQ(ada.Balance(coins), startingCoins + coinsOfCoinReward) << "Ada has claimed the coins before";
  EXPECT_EQ(ada.Balance(gems), startingGems)
      << "a second pet would be paid out in gems, so Ada must have got only one";
  EXPECT_EQ(ada.Balance(collectedItemsCurrency), 0);
  EXPECT_TRUE(GroupOf(ada).is_null());

  EXPECT_EQ(OthersInGroupOf(bob), "Ada:150 ") << "Ada's items must still count for Bob";
  EXPECT_TRUE(FinishEvent(bob));
  EXPECT_FALSE(bob.Instance(petOfEvent).is_null());
}

TEST_F(GroupHandlers, JoiningAnEventFirstFinishesTheOneBefore) {
  JoinEvent(bob);
  CollectItems(bob, itemsForPetReward);
  PassDays(7);
  EXPECT_EQ(JoinEvent(bob)["id"], "collection-2027-03-07");
  EXPECT_EQ(bob.Balance(coins), startingCoins + coinsOfCoinReward);
  EXPECT_FALSE(bob.Instance(petOfEvent).is_null());
  EXPECT_EQ(bob.Balance(collectedItemsCurrency), 0);

  // This event has the same pet. Bob gets gems instead.
  CollectItems(bob, itemsForPetReward);
  EXPECT_TRUE(ClaimReward(bob, petReward));
  EXPECT_EQ(bob.Balance(gems), startingGems + gemsInsteadOfSecondPet);
}

TEST_F(GroupHandlers, BadInputIsRefusedAndChangesNothing) {
  JoinEvent(ada);
  CollectItems(ada, 500);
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

// Otherwise, an update would replace pets that players have earned.
TEST(CollectionCalendar, KeepsTheThemesOfEarlierEventsWhenOneIsAdded) {
  Backend::TitleFiles files = SmallTitle();
  files.files.at(Backend::CollectionCalendar::file).text += "theme Beach pet=Pet1 since=2027-03-07\n";
  const Backend::CollectionCalendar calendar = Backend::Title::Read(files).collectionEvents;
  const std::int64_t firstSunday = 1'803'168'000'000;  // 21 February 2027
  std::vector<std::string> themes;
  for (int week = 0; week < 4; ++week)
    themes.push_back(calendar.EventThatStartsAt(firstSunday + week * 7 * Backend::millisecondsPerDay).theme);
  EXPECT_EQ(themes, (std::vector<std::string>{"Donut", "Donut", "Beach", "Donut"}));
}

}  // namespace
}  // namespace Platform
