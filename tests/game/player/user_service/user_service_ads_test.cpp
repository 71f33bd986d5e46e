#include "game/player/player_device.h"

namespace QIV::Backend {
namespace {

using AdViews = PlayerTest;

// The number 3 is the daily limit of views. The cooldown is -1 while the player may watch another ad.
TEST_F(AdViews, TheLimitHoldsOverARestartUntilTheDailyReset) {
  using AdId = UserService::AdId;
  LogIn();
  // Skips to just after the daily reset, which is at midnight without a configuration.
  SkipTime(day - Vexo::DateUtilities::GetCurrentLocalTimestamp() % day + 10);
  for (int view = 0; view < 3; ++view) {
    EXPECT_EQ(User().GetAdCooldown(AdId::OutOfLives, 3), -1);
    User().AdWatchFinished(AdId::OutOfLives);
  }
  Restart(20);
  EXPECT_FALSE(User().IsAllowedToWatchAd(AdId::OutOfLives, 3));
  EXPECT_EQ(User().GetAdCooldown(AdId::OutOfLives, 3), day - 30)
      << "30 s have passed since the reset: 10 s before the first view, and 20 s in the restart";
  EXPECT_TRUE(User().IsAllowedToWatchAd(AdId::LevelFailed, 1));
  SkipTime(day);
  EXPECT_EQ(User().GetAdViews(AdId::OutOfLives), 0);
}

TEST_F(AdViews, AreResetWithinADayAlthoughTheClockWasYearsAhead) {
  using AdId = UserService::AdId;
  LogIn();
  // The clock is 1000 days ahead when the views are first counted.
  Engine::Clock::SetDeviceError(0, 1000ll * day * 1000);
  EXPECT_EQ(User().GetAdViews(AdId::OutOfLives), 0);
  Engine::Clock::SetDeviceError(0, 0);  // as if the time server had answered
  User().AdWatchFinished(AdId::OutOfLives);
  EXPECT_FALSE(User().IsAllowedToWatchAd(AdId::OutOfLives, 1));
  EXPECT_LE(User().GetAdCooldown(AdId::OutOfLives, 1), day);
  SkipTime(day);
  EXPECT_TRUE(User().IsAllowedToWatchAd(AdId::OutOfLives, 1));
}

}  // namespace
}  // namespace QIV::Backend
