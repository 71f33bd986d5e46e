#include "game/player/economy/doobering_service.h"

#include "game/core/time/time_provider_service.h"
#include "game/player/player_device.h"

namespace QIV::Backend {
namespace {

class Doobering : public PlayerTest {
 protected:
  Doobering() { SetUpPets(); }
  static DooberingService& Pets() { return DooberingService::Instance(); }
  void SetUpPets() {
    Info info = NewAccount();
    info.TitleData = {{"dooberingV2Settings", R"({"feedingMoment":{"hour":10,"minute":30},"tapChances":[
      {"item":1,"chance":1,"minQuantity":2,"maxQuantity":2,"dailyLimit":5},
      {"item":4,"chance":1,"minQuantity":1,"maxQuantity":1,"dailyLimit":2},
      {"item":201,"chance":1,"minQuantity":1,"maxQuantity":1,"dailyLimit":9}]})"}};
    Pets().SetValues(info);
    LogIn(info);
    Pets().OnFeedingDue.RegisterListener(Engine::Listen<&Doobering::Feed>(this));
  }
  void Feed() {
    ++feedings;
    Pets().FeedPet({});
  }
  int feedings = 0;
};

// Here, each tap gives 2 coins and 1 XP until the player has got at least 5 coins and 2 XP on that day.
TEST_F(Doobering, TapsOnAPetGiveNothingMoreOnceTheDailyLimitsAreReached) {
  int given = 0;
  for (int tap = 0; tap < 10; ++tap) Pets().TapPet([&](ItemType, int amount) { given += amount; });
  EXPECT_EQ(User().Coins.Value(), 500 + 6);
  EXPECT_EQ(User().XP.Value(), 2);
  EXPECT_EQ(given, 6 + 2);
  Step();
  Restart();
  SetUpPets();
  EXPECT_TRUE(Pets().ReachedDailyTapLimits());
  SkipTime(day);
  EXPECT_FALSE(Pets().ReachedDailyTapLimits());
}

// Pets are fed once a day, at 10:30 here. The fixture counts the calls of OnFeedingDue in `feedings`, and
// feeds the pet at each.
TEST_F(Doobering, AFeedingIsDueOnceForEachFeedingMoment) {
  Pets().CheckPetFeeding();
  EXPECT_EQ(feedings, 1) << "a player who has never fed must be due at once";
  EXPECT_TRUE(Pets().LatestGrants().empty());
  Step();
  Restart();
  SetUpPets();
  // Until one second before the next feeding.
  SkipTime(static_cast<double>(User().dooberingData.nextGrant -
                               Vexo::DateUtilities::GetCurrentLocalTimestamp() - 1));
  Pets().CheckPetFeeding();
  EXPECT_EQ(feedings, 1);
  for (int second = 0; second < 70; ++second) {  // until the feeding's minute is over
    SkipTime(1);
    Pets().CheckPetFeeding();
  }
  EXPECT_EQ(feedings, 2);
}

TEST_F(Doobering, TheNextFeedingIsAtMostADayAheadOnceTheServerHasToldTheTime) {
  // As after a start with a wrong clock.
  User().dooberingData.nextGrant = Vexo::DateUtilities::GetCurrentLocalTimestamp() + 30 * day;
  TimeProviderService::Instance().EventOnNtpSyncDone().CallListeners();
  EXPECT_EQ(User().dooberingData.nextGrant, DooberingService::NextFeedingTimestamp());
}

}  // namespace
}  // namespace QIV::Backend
