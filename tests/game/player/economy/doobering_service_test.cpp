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

TEST_F(Doobering, TapsEndAtTheDailyLimitsUntilTheNextDay) {
  int emitted = 0;
  for (int tap = 0; tap < 10; ++tap) Pets().TapPet([&](ItemType, int amount) { emitted += amount; });
  EXPECT_EQ(User().Coins.Value(), 506);
  EXPECT_EQ(User().XP.Value(), 2);
  EXPECT_EQ(emitted, 8);
  Step();
  Restart();
  SetUpPets();
  EXPECT_TRUE(Pets().ReachedDailyTapLimits());
  Pass(day);
  EXPECT_FALSE(Pets().ReachedDailyTapLimits());
}

TEST_F(Doobering, AFeedingIsDueOnceForEachFeedingMoment) {
  Pets().CheckPetFeeding();
  EXPECT_EQ(feedings, 1) << "a player who has never fed must be due at once";
  EXPECT_TRUE(Pets().LatestGrants().empty());
  Step();
  Restart();
  SetUpPets();
  Pass(static_cast<double>(User().dooberingData.nextGrant - Vexo::DateUtilities::GetCurrentLocalTimestamp() -
                           1));
  Pets().CheckPetFeeding();
  EXPECT_EQ(feedings, 1);
  for (int second = 0; second < 70; ++second) {  // until the feeding's minute is over
    Pass(1);
    Pets().CheckPetFeeding();
  }
  EXPECT_EQ(feedings, 2);
}

TEST_F(Doobering, TheNextFeedingIsAtMostADayAheadOnceTheServerHasToldTheTime) {
  User().dooberingData.nextGrant = Vexo::DateUtilities::GetCurrentLocalTimestamp() + 30 * day;
  TimeProviderService::Instance().EventOnNtpSyncDone().CallListeners();
  EXPECT_EQ(User().dooberingData.nextGrant, DooberingService::NextFeedingTimestamp());
}

}  // namespace
}  // namespace QIV::Backend
