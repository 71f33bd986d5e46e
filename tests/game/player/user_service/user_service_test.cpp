/*
 * Checks at its boundary the win-to-loss ratio that makes a player an expert, taking CurrentLevel
 * as the number of wins.
 */
#include "game/player/player_device.h"
#include "game/player/records/backend_settings.h"

namespace QIV::Backend {
namespace {

TEST_F(PlayerTest, AnExpertLosesFewerThanFourLevelsForEachWin) {
  BackendSettings::Instance().expertWinRatio = 0.25f;
  // 10 / 39 is about 0.256, just above the ratio; 10 / 40 equals 0.25 and must not suffice. A new
  // player without losses is no expert either.
  const struct {
    int won, lost;
    bool isExpert;
  } cases[] = {{0, 0, false}, {10, 10, true}, {10, 39, true}, {10, 40, false}};
  for (const auto& c : cases) {
    User().CurrentLevel = c.won;
    User().LostLevels = c.lost;
    EXPECT_EQ(User().IsExpert(), c.isExpert) << c.won << " levels won, " << c.lost << " lost";
  }
}

}  // namespace
}  // namespace QIV::Backend
