#include "engine/app/app.h"
#include "game/backend/actions/currency_actions.h"
#include "game/player/player_device.h"

namespace QIV::Backend {
namespace {

class PlayersLives : public PlayerTest {
 protected:
  static void BackendSays(int lives, int secondsToNext) {
    Inventory().UpdateInventory(PlayFab::GetUserInventoryResult{
        .VirtualCurrency = {{"EN", lives}},
        .VirtualCurrencyRechargeTimes = {{"EN", {.RechargeMax = 5, .SecondsToRecharge = secondsToNext}}}});
  }
  static int Count() { return Lives().Lives.Value(); }
};

TEST(LivesOverTime, TheyComeBackAlikeWhetherTheGameRunsOrWasKilled) {
  struct Case {
    int used, secondsLater, lives, secondsToNext;
  } cases[] = {{1, 1799, 4, 1},    {1, 1801, 5, -1},  {2, 1900, 4, 1700},
               {4, 5800, 4, 1400}, {3, 11800, 5, -1}, {5, 30 * 86400, 5, -1}};
  for (const Case& c : cases)
    for (const bool killed : {false, true}) {
      SCOPED_TRACE(testing::Message()
                   << c.used << " lives used, " << c.secondsLater << " s later, killed: " << killed);
      PlayerDevice device;
      device.LogIn();  // no details of the currency yet, and the countdown of full lives is 0
      for (int life = 0; life < c.used; ++life) device.Lives().ConsumeLives(1);
      device.Step();
      if (killed) {
        device.Restart(c.secondsLater);
      } else {
        device.Pass(c.secondsLater);
        device.Lives().RecalculateLives(/*calculateLocalOnly*/ true);
      }
      EXPECT_EQ(device.Lives().Lives.Value(), c.lives);
      EXPECT_DOUBLE_EQ(device.Lives().NextLifeGainInSeconds(), c.secondsToNext);
      EXPECT_EQ(device.Waiting("SetLives"), 1);
    }
}

TEST_F(PlayersLives, ALifeThatCameBackDuringALevelIsNotLostToTheWin) {
  BackendSays(3, 100);
  Lives().ConsumeLives(1);
  Pass(200);
  Lives().AddLives(1);
  EXPECT_EQ(Count(), 4);
  EXPECT_DOUBLE_EQ(Lives().NextLifeGainInSeconds(), 1700);
}

TEST_F(PlayersLives, ALifeThatComesBackMakesTheTotalNoYounger) {
  LogIn();
  Lives().ConsumeLives(2);
  const std::int64_t used = Timestamp();
  for (const bool killed : {false, true}) {
    Step();
    killed ? Restart(1900) : Pass(1900);
    Lives().RecalculateLives(/*calculateLocalOnly*/ true);
    const auto waiting = Actions().Waiting<PlayFabSetLivesAction>();
    ASSERT_EQ(waiting.size(), 1u);
    EXPECT_EQ(waiting[0]->Record().lives, killed ? 5 : 4);
    EXPECT_EQ(waiting[0]->Record().countedAt, used);
  }
}

TEST_F(PlayersLives, TheBackendsCountWinsUnlessAChangeWaits) {
  BackendSays(2, 300);
  EXPECT_EQ(Count(), 2);
  EXPECT_DOUBLE_EQ(Lives().NextLifeGainInSeconds(), 300);
  Lives().AddLives(1, /*updateExistingPlayFabSetLivesAction*/ true);
  EXPECT_EQ(Waiting("SetLives"), 0);
  BackendSays(2, 300);
  EXPECT_EQ(Count(), 2);

  Lives().ConsumeLives(1);
  BackendSays(2, 300);
  EXPECT_EQ(Count(), 1);
}

TEST_F(PlayersLives, AClockThatWasYearsAheadKeepsNoLifeBack) {
  BackendSays(2, 1000 * day);
  Lives().RecalculateLives(/*calculateLocalOnly*/ true);
  EXPECT_DOUBLE_EQ(Lives().NextLifeGainInSeconds(), 1800);

  BackendSays(2, 1000 * day);
  Engine::App::SetPaused(true);
  Pass(1900);
  Engine::App::SetPaused(false);
  EXPECT_EQ(Count(), 3) << "a life must come back while the player is away";
}

TEST_F(PlayersLives, ThePeriodFollowsTheDetailsOfTheCurrency) {
  for (const auto& [rate, period] : {std::pair{7, 12342}, {0, 1800}, {1'000'000, 1}}) {
    Inventory().UpdateVirtualCurrencyDetails({{{.CurrencyCode = "EN", .RechargeRate = rate}}});
    EXPECT_EQ(Lives().RechargeRateInSeconds(), period) << rate;
  }
}

TEST_F(PlayersLives, ACacheFromBeforeTheFirstLoginSendsNoLives) {
  User().SaveUserData();
  Restart(day);
  Lives().RecalculateLives(/*calculateLocalOnly*/ true);
  EXPECT_EQ(Waiting("SetLives"), 0);
}

TEST_F(PlayersLives, UnlimitedOnesOnlyGrowAndCostNothing) {
  using std::chrono::minutes;
  LogIn();
  EXPECT_FALSE(User().TryUpdateUnlimitedLivesTargetDate(Now() - minutes(1)));
  EXPECT_TRUE(User().TryUpdateUnlimitedLivesTargetDate(Now() + minutes(10)));
  EXPECT_FALSE(User().TryUpdateUnlimitedLivesTargetDate(Now() + minutes(5)));
  User().SaveUserData();
  Restart(599);
  Lives().ConsumeLives(1);
  EXPECT_EQ(Count(), 5);
  Pass(1);
  Lives().ConsumeLives(1);
  EXPECT_EQ(Count(), 4);
}

TEST_F(PlayersLives, AFriendWhoAsksGetsOneLifeForEachRequest) {
  for (const char* request : {"1", "1", "2"})
    Lives().OnAppRequestProcessed(request, {.type = "ask_for_lives", .pfId = "FRIEND"});
  Lives().OnAppRequestProcessed("3", {.type = "collection_event", .pfId = "FRIEND"});
  EXPECT_EQ(Waiting("SendLives"), 2);
}

TEST_F(PlayersLives, OnlyAsManyGiftsAreAcceptedAsThereIsRoomFor) {
  Info info = NewAccount();
  info.UserVirtualCurrency = {{"EN", 3}};
  info.UserData = {
      {"Messages",
       {R"({"messages":[{"messageType":"CollectionEvent","id":"e"},{"messageType":"SendLives","id":"1"},
    {"messageType":"SendLives","id":"2"},{"messageType":"SendLives","id":"3"}]})"}}};
  LogIn(info);
  Lives().AcceptAndSendLivesBack({});
  Texts left;
  for (const auto& message : MessageService::Instance().GetMessages()) left.push_back(message.Id());
  EXPECT_EQ(left, (Texts{"e", "3"}));
  EXPECT_EQ(Count(), 5);
}

}  // namespace
}  // namespace QIV::Backend
