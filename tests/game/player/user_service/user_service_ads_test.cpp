#include "game/player/player_device.h"

namespace QIV::Backend {
namespace {

using AdViews = PlayerTest;

TEST_F(AdViews, TheLimitHoldsOverARestartUntilTheDailyReset) {
  using AdId = UserService::AdId;
  LogIn();
  // Skips to just after the daily reset, which is at midnight without a configuration.
  Pass(day - Vexo::DateUtilities::GetCurrentLocalTimestamp() % day + 10);
  for (int view = 0; view < 3; ++view) {
    EXPECT_EQ(User().GetAdCooldown(AdId::OutOfLives, 3), -1);
    User().AdWatchFinished(AdId::OutOfLives);
  }
  Restart(20);
  EXPECT_FALSE(User().IsAllowedToWatchAd(AdId::OutOfLives, 3));
  EXPECT_EQ(User().GetAdCooldown(AdId::OutOfLives, 3), day - 30);
  EXPECT_TRUE(User().IsAllowedToWatchAd(AdId::LevelFailed, 1));
  Pass(day);
  EXPECT_EQ(User().GetAdViews(AdId::OutOfLives), 0);
}

}  // namespace
}  // namespace QIV::Backend
