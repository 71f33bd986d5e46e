// The kinds of player that the robot can imitate. ./dev levels shows how well it plays.
#include "game/gameplay/played_level.h"

namespace QIV::Debug {
namespace {

TEST(RobotPlayer, AClumsierRobotMissesItsBestShotMoreOften) {
  // Only red bubbles come, and only one field makes a match: behind a narrow gap.
  Gameplay::PlayedLevel level("def S BlockerBubble", R"(
    S S S S S S S S S S S
     S S S S 1 1 S S S S
    S S S S S . S S S S S)");
  Gameplay::GameplayService& service = level.Service();
  RobotHand hand;
  const auto fieldThatIsHit = [&](const Handicap& handicap, int luck) {
    RobotPlayer player(service, hand, handicap, luck);
    return player.TraceShot(player.DecideMove().shot.degrees).field;
  };
  const auto* best = fieldThatIsHit(/*handicap=*/{}, /*luck=*/0);
  constexpr int games = 600;
  int missedBefore = -1;
  // From the most skilful player to the clumsiest.
  for (const char* name : {"robot", "careful", "casual", "careless"}) {
    SCOPED_TRACE(name);
    int missed = 0;
    for (int luck = 0; luck < games; ++luck) missed += fieldThatIsHit(Handicap::Of(name), luck) != best;
    EXPECT_GT(missed, missedBefore);
    EXPECT_LT(missed, games) << "even the clumsiest player must sometimes find the best shot";
    missedBefore = missed;
  }
  EXPECT_THROW(Handicap::Of("nobody"), std::invalid_argument);
}

}  // namespace
}  // namespace QIV::Debug
