/*
 * Tests the daily limits on rewards for tapping a pet and the daily feeding time, on a simulated
 * device whose clock the tests move. The fixture logs in a new account with fixed settings and
 * feeds the pet as soon as the service reports that it is due. After a Restart, a test calls
 * SetUpPets again, which hands over the settings and registers the listener anew.
 */
#include "game/player/economy/doobering_service.h"

#include "game/core/time/time_provider_service.h"
#include "game/player/player_device.h"

namespace QIV::Backend {
namespace {

class PetFeeding : public PlayerTest {
 protected:
  PetFeeding() { SetUpPets(); }
  static DooberingService& Pets() { return DooberingService::Instance(); }
  void SetUpPets() {
    Info info = NewAccount();
    // Chance 1 and equal minimum and maximum quantities take luck out of the taps, so the tests
    // can expect exact sums.
    info.TitleData = {{"dooberingV2Settings", R"({"feedingMoment":{"hour":10,"minute":30},"tapChances":[
      {"item":1,"chance":1,"minQuantity":2,"maxQuantity":2,"dailyLimit":5},
      {"item":4,"chance":1,"minQuantity":1,"maxQuantity":1,"dailyLimit":2},
      {"item":201,"chance":1,"minQuantity":1,"maxQuantity":1,"dailyLimit":9}]})"}};
    Pets().SetValues(info);
    LogIn(info);
    Pets().OnFeedingDue.RegisterListener(Engine::Listen<&PetFeeding::Feed>(this));
  }
  void Feed() {
    ++feedings;
    Pets().FeedPet({});
  }
  // Belongs to the fixture and not to the game, so it keeps counting across a Restart.
  int feedings = 0;
};

// Here, each tap gives 2 coins and 1 XP until the player has got at least 5 coins and 2 XP on that day.
TEST_F(PetFeeding, TapsOnAPetGiveNothingMoreOnceTheDailyLimitsAreReached) {
  const int coinsBefore = User().Coins.Value();
  int shownRewards = 0;
  // Coins go 2, 4, 6: after the second tap 4 is still below 5, so the third pays in full.
  for (int tap = 0; tap < 10; ++tap) Pets().TapPet([&](ItemType, int amount) { shownRewards += amount; });
  EXPECT_EQ(User().Coins.Value(), coinsBefore + 3 * 2) << "the limit of 5 is reached at the third tap";
  EXPECT_EQ(User().XP.Value(), 2);
  EXPECT_EQ(shownRewards, 3 * 2 + 2) << "coins and XP";

  Step();
  Restart();
  SetUpPets();
  EXPECT_TRUE(Pets().ReachedDailyTapLimits());
  SkipTime(day);
  EXPECT_FALSE(Pets().ReachedDailyTapLimits());
}

// Pets are fed once a day, here at 10:30. When the service says that this is due, the fixture feeds the pet
// and counts it in `feedings`.
TEST_F(PetFeeding, AFeedingIsDueOnceADayAndAtOnceForANewPlayer) {
  Pets().CheckPetFeeding();
  EXPECT_EQ(feedings, 1) << "a player who has never fed a pet must not have to wait";
  EXPECT_TRUE(Pets().LatestGrants().empty()) << "without a connection, the pet must bring no reward";

  Step();
  Restart();
  SetUpPets();
  const auto secondsToFeeding =
      User().dooberingData.nextGrant - Vexo::DateUtilities::GetCurrentLocalTimestamp();
  SkipTime(static_cast<double>(secondsToFeeding - 1));
  Pets().CheckPetFeeding();
  EXPECT_EQ(feedings, 1) << "a second is still missing";
  // The first step lands on 10:30:00 and feeds, and the other 69, up to 10:31:09, must not.
  for (int second = 0; second < 70; ++second) {  // until 10:31
    SkipTime(1);
    Pets().CheckPetFeeding();
  }
  EXPECT_EQ(feedings, 2) << "a feeding must be due only once, although it is 10:30 for a whole minute";
}

TEST_F(PetFeeding, AFeedingThatAWrongClockHasPutOffIsCorrectedOnceTheServerHasToldTheTime) {
  // A reference, so it shows the value after the listeners have run.
  const auto& nextFeeding = User().dooberingData.nextGrant;
  User().dooberingData.nextGrant = Vexo::DateUtilities::GetCurrentLocalTimestamp() + 30 * day;
  TimeProviderService::Instance().EventOnNtpSyncDone().CallListeners();
  EXPECT_EQ(nextFeeding, DooberingService::NextFeedingTimestamp())
      << "the pets must be fed at the next 10:30, which is at most a day away";
}

}  // namespace
}  // namespace QIV::Backend
