#include "engine/app/app.h"
#include "game/backend/actions/currency_actions.h"
#include "game/player/player_device.h"

namespace QIV::Backend {
namespace {

class PlayersLives : public PlayerTest {
 protected:
  struct LivesOnBackend {
    int lives, secondsToNext;
  };
  static void ReceiveLives(const LivesOnBackend& answer) {
    Inventory().UpdateInventory(PlayFab::GetUserInventoryResult{
        .VirtualCurrency = {{"EN", answer.lives}},
        .VirtualCurrencyRechargeTimes = {
            {"EN", {.RechargeMax = 5, .SecondsToRecharge = answer.secondsToNext}}}});
  }
  static int LivesLeft() { return Lives().Lives.Value(); }
};

// A player has up to 5 lives, and regains one every 30 minutes.
TEST(LivesOverTime, ComeBackAtTheSameRateInARunningAndInAKilledGame) {
  constexpr int perLife = 30 * 60;   // seconds
  constexpr int noneIsMissing = -1;  // the countdown while the player has all lives
  const struct {
    int used, secondsLater, expectedLives, expectedCountdown;
  } cases[] = {{1, perLife - 1, 4, 1},
               {1, perLife + 1, 5, noneIsMissing},
               {2, perLife + 100, 4, perLife - 100},
               {4, 3 * perLife + 400, 4, perLife - 400},
               {3, 6 * perLife, 5, noneIsMissing},
               {5, 30 * PlayerDevice::day, 5, noneIsMissing}};
  for (const auto& c : cases)
    for (const bool killed : {false, true}) {
      SCOPED_TRACE(testing::Message()
                   << c.used << " lives used, " << c.secondsLater << " s later, killed: " << killed);
      PlayerDevice device;
      device.LogIn();
      for (int life = 0; life < c.used; ++life) device.Lives().ConsumeLives(1);
      device.Step();
      if (killed) {
        device.Restart(c.secondsLater);
      } else {
        device.SkipTime(c.secondsLater);
        device.Lives().RecalculateLives(/*calculateLocalOnly=*/true);
      }
      EXPECT_EQ(device.Lives().Lives.Value(), c.expectedLives);
      EXPECT_DOUBLE_EQ(device.Lives().NextLifeGainInSeconds(), c.expectedCountdown);
      EXPECT_EQ(device.CountQueued("SetLives"), 1) << "all changes must wait in one action";
    }
}

TEST_F(PlayersLives, ALifeThatCameBackDuringALevelIsNotLostToTheWin) {
  ReceiveLives({.lives = 3, .secondsToNext = 100});
  Lives().ConsumeLives(1);  // when the level begins
  SkipTime(200);            // one life comes back after 100 s
  Lives().AddLives(1);      // the win returns the life
  EXPECT_EQ(LivesLeft(), 4);
  EXPECT_DOUBLE_EQ(Lives().NextLifeGainInSeconds(), 1700)
      << "100 s of the 1800 s until the next life are over";
}

// The queue holds the number of lives for the backend, with the time of the player's last action. The backend
// ignores a number that is older than a refill. So a life that comes back by itself must not change the time.
TEST_F(PlayersLives, ALifeThatComesBackKeepsTheTimeOfTheQueuedNumber) {
  LogIn();  // with 5 lives
  Lives().ConsumeLives(2);
  const std::int64_t lastUsed = Timestamp();
  const auto expectQueuedLives = [&](int lives) {
    Lives().RecalculateLives(/*calculateLocalOnly=*/true);
    const auto waiting = Actions().Waiting<PlayFabSetLivesAction>();
    ASSERT_EQ(waiting.size(), 1u);
    EXPECT_EQ(waiting[0]->Record().lives, lives);
    EXPECT_EQ(waiting[0]->Record().countedAt, lastUsed);
  };
  constexpr int untilALifeIsBack = 1900;  // seconds: a life takes 1800

  Step();
  SkipTime(untilALifeIsBack);
  expectQueuedLives(4);
  Step();
  Restart(untilALifeIsBack);
  expectQueuedLives(5);
}

TEST_F(PlayersLives, TheBackendsCountOfLivesWinsUnlessAChangeIsQueued) {
  ReceiveLives({.lives = 2, .secondsToNext = 300});
  EXPECT_EQ(LivesLeft(), 2);
  EXPECT_DOUBLE_EQ(Lives().NextLifeGainInSeconds(), 300);
  // With this argument, AddLives only changes an action that is already queued. There is none.
  Lives().AddLives(1, /*updateExistingPlayFabSetLivesAction=*/true);
  EXPECT_EQ(CountQueued("SetLives"), 0);
  ReceiveLives({.lives = 2, .secondsToNext = 300});
  EXPECT_EQ(LivesLeft(), 2);

  // This change is queued, so the older count from the backend must not undo it.
  Lives().ConsumeLives(1);
  ReceiveLives({.lives = 2, .secondsToNext = 300});
  EXPECT_EQ(LivesLeft(), 1);
}

TEST_F(PlayersLives, AClockThatWasYearsAheadKeepsNoLifeBack) {
  // The next life is due in 1000 days, as the clock was ahead when the last one was used.
  ReceiveLives({.lives = 2, .secondsToNext = 1000 * day});
  Lives().RecalculateLives(/*calculateLocalOnly=*/true);
  EXPECT_DOUBLE_EQ(Lives().NextLifeGainInSeconds(), 1800) << "the wait must be cut to the usual 30 minutes";

  ReceiveLives({.lives = 2, .secondsToNext = 1000 * day});
  Engine::App::SetPaused(true);
  SkipTime(1900);
  Engine::App::SetPaused(false);
  EXPECT_EQ(LivesLeft(), 3) << "a life must come back while the player is away";
}

// With 7 lives a day, one comes back after 86400 / 7 seconds. Without a rate it takes 30 minutes, and never
// less than a second.
TEST_F(PlayersLives, TheBackendSetsHowManyLivesComeBackEachDay) {
  for (const auto& [livesPerDay, secondsPerLife] : {std::pair{7, 12342}, {0, 1800}, {1'000'000, 1}}) {
    Inventory().UpdateVirtualCurrencyDetails({{{.CurrencyCode = "EN", .RechargeRate = livesPerDay}}});
    EXPECT_EQ(Lives().RechargeRateInSeconds(), secondsPerLife) << livesPerDay;
  }
}

TEST_F(PlayersLives, ASaveFromBeforeTheFirstLoginSendsNoLives) {
  User().SaveUserData();
  Restart(day);
  Lives().RecalculateLives(/*calculateLocalOnly=*/true);
  EXPECT_EQ(CountQueued("SetLives"), 0)
      << "a game that has never logged in must not overwrite the account's lives";
}

TEST_F(PlayersLives, UnlimitedLivesAreNeverShortenedAndCostNoLives) {
  using std::chrono::minutes;
  LogIn();
  EXPECT_FALSE(User().TryUpdateUnlimitedLivesTargetDate(Now() - minutes(1)));
  EXPECT_TRUE(User().TryUpdateUnlimitedLivesTargetDate(Now() + minutes(10)));
  EXPECT_FALSE(User().TryUpdateUnlimitedLivesTargetDate(Now() + minutes(5)));
  User().SaveUserData();
  Restart(599);  // a second before the 10 minutes are over
  Lives().ConsumeLives(1);
  EXPECT_EQ(LivesLeft(), 5);
  SkipTime(1);
  Lives().ConsumeLives(1);
  EXPECT_EQ(LivesLeft(), 4);
}

TEST_F(PlayersLives, AFriendWhoAsksGetsOneLifeForEachRequest) {
  // The first request arrives twice. The last one below asks for no life.
  for (const char* requestId : {"1", "1", "2"})
    Lives().OnAppRequestProcessed(requestId, {.type = "ask_for_lives", .pfId = "FRIEND"});
  Lives().OnAppRequestProcessed("3", {.type = "collection_event", .pfId = "FRIEND"});
  EXPECT_EQ(CountQueued("SendLives"), 2);
}

TEST_F(PlayersLives, OnlyAsManyGiftedLivesAreAcceptedAsThereIsRoomFor) {
  Info info = NewAccount();
  info.UserVirtualCurrency = {{"EN", 3}};  // 3 of 5 lives
  info.UserData = {
      {"Messages",
       {R"({"messages":[{"messageType":"CollectionEvent","id":"e"},{"messageType":"SendLives","id":"1"},
    {"messageType":"SendLives","id":"2"},{"messageType":"SendLives","id":"3"}]})"}}};
  LogIn(info);
  Lives().AcceptAndSendLivesBack({});
  Texts remainingMessages;
  for (const auto& message : MessageService::Instance().GetMessages())
    remainingMessages.push_back(message.Id());
  EXPECT_EQ(remainingMessages, (Texts{"e", "3"}))
      << "the third life must wait, and the invitation to an event is no gift";
  EXPECT_EQ(LivesLeft(), 5);
}

}  // namespace
}  // namespace QIV::Backend
