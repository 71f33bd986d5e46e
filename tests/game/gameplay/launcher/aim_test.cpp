// Where the aim line ends, and what a shot along a line may destroy.
#include "../played_level.h"
#include "game/core/ids/item_type.h"

namespace QIV::Gameplay {
namespace {

constexpr const char* tower = R"(
  1 1 2 2 3 3 4 4 1 1 2
   . . . . 1 2 . . . .
  . . . . . 3 . . . . .
   . . . . 1 2 . . . .
  . . . . . 4 . . . . .)";

LauncherPreviewPathRenderer& LineOf(PlayedLevel& level) {
  return *level.Service().LauncherOfLevel().Object().Child("Aim")->Get<LauncherPreviewPathRenderer>();
}

TEST(AimLine, EndsAtABubbleAtItsHeightBorderOrSoonAfterAWall) {
  PlayedLevel level("", tower);
  const auto& points = LineOf(level).PreviewPoints();
  level.AimAt(0);
  ASSERT_EQ(points.size(), 2u);
  EXPECT_NEAR(level.Field(5, 4).GetTransform().Position().y - points[1].y, 1.35f, 0.05f);

  level.AimAt(60);
  ASSERT_EQ(points.size(), 3u);
  EXPECT_LT(glm::distance(points[1], points[2]), 4);
  level.Service().Host().TriggerPreGameBoost().OnPurchasedPreGameBoost().CallListeners(
      ItemType::AimLineExtension, 9);
  level.AimAt(60);
  ASSERT_EQ(points.size(), 3u);
  EXPECT_GT(glm::distance(points[1], points[2]), 8);

  level.LoadSpecial(BubbleType::SpecialPowerFireBall);
  level.AimAt(74);
  EXPECT_EQ(points.size(), 6u) << "a fireball shows as much of its way as a line holds";

  std::string tall = "1 1 2 2 3 3 4 4 1 1 2\n";  // its top row lies above the screen
  for (int i = 0; i < 8; ++i) tall += "3 . . . . . . . . .\n4 . . . . . . . . . .\n";
  level.Start("", tall);
  level.AimAt(10);
  ASSERT_EQ(points.size(), 2u);
  EXPECT_NEAR(points[1].y, 0.8f * level.Service().GameplayCamera()->HalfHeight(), 0.01f);
}

TEST(AimLine, RefusesARainbowThatWouldHitNothingWhateverWasMarkedBefore) {
  PlayedLevel level("", tower);
  BubbleData barrier(BubbleType::BouncyBarrierBubble);
  Rack& rack = level.Service().Rack();
  rack.AssignNewBubble(&level.Field(6, 4),
                       rack.BubblePool().GetBubble(&barrier, {0, 0, 0}, &level.Field(6, 4)).bubble,
                       SpawningState::Spawned);
  level.LoadSpecial(BubbleType::RainbowBlastBubble);
  const std::string before = level.Rack();
  const Engine::SceneObject& sign = *LineOf(level).Object().Child("NotAllowed");
  for (float nothing : {7.f, 60.f}) {  // the barrier, and a wall
    SCOPED_TRACE(nothing);
    level.AimAt(-3);
    EXPECT_FALSE(sign.ActiveSelf());
    level.MoveAimTo(nothing);
    EXPECT_TRUE(sign.ActiveSelf());
    level.LetGo(nothing);
    EXPECT_EQ(level.Rack(), before);
    EXPECT_EQ(level.Service().LauncherOfLevel().ActiveBubble()->Type(), BubbleType::RainbowBlastBubble);
  }
}

}  // namespace
}  // namespace QIV::Gameplay
