// Where the aim line ends, and what a shot along a line may destroy.
#include "../played_level.h"
#include "engine/render/screen.h"
#include "game/core/ids/item_type.h"

namespace QIV::Gameplay {
namespace {

// Digits are the colours of plain bubbles, dots are empty fields. Rows have 11 and 10 fields in
// turn. The lowest bubble, the 4, is in column 5 of row 4, the middle column, and has free fields
// on both sides.
constexpr const char* tower = R"(
  1 1 2 2 3 3 4 4 1 1 2
   . . . . 1 2 . . . .
  . . . . . 3 . . . . .
   . . . . 1 2 . . . .
  . . . . . 4 . . . . .)";

// 1920 / 1080 is 16:9 and 2400 / 1080 is 20:9, so the camera is tried with a shorter and a longer
// screen.
constexpr int screenHeights[] = {1920, 2400};  // of phones, at a width of 1080

LauncherPreviewPathRenderer& AimLineOf(PlayedLevel& level) {
  return *level.Service().LauncherOfLevel().Object().Child("Aim")->Get<LauncherPreviewPathRenderer>();
}

TEST(AimLine, EndsHalfAUnitBeforeTheShotTouchesABubble) {
  PlayedLevel level("", tower);
  level.AimAtAngle(0);  // straight up, at the lowest bubble of the tower
  const auto& points = AimLineOf(level).PreviewPoints();
  ASSERT_EQ(points.size(), 2u);
  const float middleOfBubble = level.Field(5, 4).GetTransform().Position().y;
  constexpr float bubbleRadius = 0.6f, shotRadius = 0.25f, gap = 0.5f;  // a shot is narrower, to slip through
  // Two points mean that there is no bounce, so points[1] is the end. It must lie 0.6 + 0.25 + 0.5
  // = 1.35 units below the bubble's middle.
  EXPECT_NEAR(middleOfBubble - points[1].y, bubbleRadius + shotRadius + gap, 0.05f);
}

TEST(AimLine, IsShortAfterAWallUnlessThePlayerHasTheBoostForALongerOne) {
  PlayedLevel level("", tower);
  // The reference is taken before the first aim and read after both, so it must refer to the
  // renderer's own list, not to a copy.
  const auto& points = AimLineOf(level).PreviewPoints();
  level.AimAtAngle(60);
  ASSERT_EQ(points.size(), 3u) << "the line must have a start, a point at the wall, and an end";
  EXPECT_LT(glm::distance(points[1], points[2]), 4);

  constexpr int lengthWithBoost = 9;
  level.Service().Host().TriggerPreGameBoost().OnPurchasedPreGameBoost().CallListeners(
      ItemType::AimLineExtension, lengthWithBoost);
  // The angle is the same as before, so the boost alone can explain why the part after the wall
  // grows from under 4 to over 8.
  level.AimAtAngle(60);
  ASSERT_EQ(points.size(), 3u);
  EXPECT_GT(glm::distance(points[1], points[2]), 8);
}

TEST(AimLine, ShowsFourBouncesOfAFireball) {
  PlayedLevel level("", tower);
  level.LoadSpecial(BubbleType::SpecialPowerFireBall);
  // At 74 degrees from straight up, the line is so flat that it crosses from wall to wall while it
  // climbs slowly.
  level.AimAtAngle(74);
  EXPECT_EQ(AimLineOf(level).PreviewPoints().size(), /*start*/ 1u + /*bounces*/ 4u + /*end*/ 1u);
}

TEST(AimLine, EndsBelowTheHudIfTheShotWouldFlyHigher) {
  std::string rackWithGap = "1 1 2 2 3 3 4 4 1 1 2\n";
  // Below the full top row come 24 rows with a bubble only at the left edge. A shot at 10 degrees
  // to the right thus finds no bubble on its way up to the HUD.
  for (int i = 0; i < 12; ++i) rackWithGap += " 3 . . . . . . . . .\n4 . . . . . . . . . .\n";
  PlayedLevel level("", rackWithGap);
  const auto& points = AimLineOf(level).PreviewPoints();
  for (const int height : screenHeights) {
    SCOPED_TRACE(height);
    Engine::Screen::SetSize(1080, height);
    level.Start("", rackWithGap);
    level.AimAtAngle(10);
    ASSERT_EQ(points.size(), 2u);
    constexpr float lowerEdgeOfHud = 0.9f;  // as a fraction of the screen's height
    const Engine::Vec3 end = level.Service().GameplayCamera()->WorldToViewport(points[1]);
    EXPECT_NEAR(end.y, lowerEdgeOfHud, 0.001f);
  }
}

class AimLineOfBomb : public testing::TestWithParam<bool /*shootThree*/> {};

// The parameter tells whether the player shoots three bombs at once.
TEST_P(AimLineOfBomb, MarksWhereItWillLandUnlessItBounces) {
  for (const int height : screenHeights) {
    PlayedLevel level("", R"(
      1 1 . 2 3 3 . 4 1 1 2
       1 . . . 1 . . . . 4
      1 . . . . 3 . . . . 2
       1 . . . 1 . . . . 3
      . . . . . 4 . . . . .)");
    Engine::Screen::SetSize(1080, height);
    level.PlayUntilReady();
    level.LoadSpecial(BubbleType::ClusterBomb, {.shootThree = GetParam()});
    // Counts the angles without a bounce. Of the 61 angles from -60 to 60, more than 15 must be
    // such, or the test would compare too few landing fields.
    int markedShots = 0;
    for (float degrees = -60; degrees <= 60; degrees += 2) {
      level.AimAtAngle(degrees);
      const auto& marks = level.Service().LauncherOfLevel().Visualizer()->Marked();
      // The robot player's trace gives the expected field, so the marks are compared with a second
      // source. Even with three bombs, marks[0] has to be the field for the aimed angle.
      const Debug::RobotPlayer::Shot shot = level.TraceShot(degrees);
      if (shot.bounces > 0) {
        EXPECT_TRUE(marks.empty()) << degrees << " degrees, screen height " << height
                                   << ": a shot that bounces must not be marked";
      } else {
        ++markedShots;
        ASSERT_FALSE(marks.empty()) << degrees << " degrees, screen height " << height;
        EXPECT_EQ(marks[0], shot.field) << degrees << " degrees, screen height " << height;
      }
    }
    EXPECT_GT(markedShots, 15);
  }
}
INSTANTIATE_TEST_SUITE_P(Shots, AimLineOfBomb, testing::Bool());

// A rainbow flies straight up to the wall. It hits all bubbles whose field is at most about one field's width
// to the left or right of its line.
TEST(AimLine, ARainbowHitsAllBubblesCloseToItsLine) {
  std::string full;
  for (int i = 0; i < 6; ++i) full += "1 2 1 2 1 2 1 2 1 2 1\n2 3 2 3 2 3 2 3 2 3\n";
  for (const int height : screenHeights) {
    PlayedLevel level("", full);
    Engine::Screen::SetSize(1080, height);
    level.PlayUntilReady();
    level.LoadSpecial(BubbleType::RainbowBlastBubble);
    const Launcher& launcher = level.Service().LauncherOfLevel();
    const Engine::Vec2 from(launcher.BubbleHolder().FirstSlot().BubblePosition());
    for (float degrees = -40; degrees <= 40; degrees += 1) {
      level.AimAtAngle(degrees);
      const auto& hitFields = launcher.HexfieldsForLinearImpactWhichCouldBeHighlighted();
      const float slope = std::tan(glm::radians(degrees));
      for (const RackHexField* field : level.Service().Rack().Fields()) {
        if (!field->CurrentBubble()) continue;
        const Engine::Vec2 at(field->GetTransform().Position());
        // At 30 degrees, for example, the slope is about 0.58, so 10 units higher the line is 5.8
        // units further right.
        const float lineX = from.x + (at.y - from.y) * slope;  // where the line crosses the field's row
        // A long row has 11 fields, so its outermost centres are 5 widths from the middle one.
        // Where the line would be farther out, the rainbow has already ended.
        const bool endsBelowThisRow = std::abs(lineX) > 5 * field->Width();  // at the wall
        if (endsBelowThisRow) continue;
        const float fieldsFromLine = std::abs(at.x - lineX) / field->Width();
        const bool isHit = std::find(hitFields.begin(), hitFields.end(),
                                     IntVector2{field->Column(), field->Row()}) != hitFields.end();
        // Between these distances, the angle decides whether the field is hit. The test leaves that open.
        constexpr float surelyHit = 0.9f, surelyMissed = 1.6f;
        // A field 0.5 widths from the line must be hit and one at 2 must not, while one at 1.2
        // isn't checked.
        const bool isClearCase = fieldsFromLine < surelyHit || fieldsFromLine > surelyMissed;
        if (isClearCase) {
          EXPECT_EQ(isHit, fieldsFromLine < surelyHit)
              << "column " << field->Column() << ", row " << field->Row() << ", " << degrees
              << " degrees, screen height " << height;
        }
      }
    }
  }
}

TEST(AimLine, ARainbowThatWouldHitNothingCantBeShot) {
  PlayedLevel level("", tower);
  BubbleData barrier(BubbleType::BouncyBarrierBubble);
  Rack& rack = level.Service().Rack();
  // The barrier hangs right beside the lowest bubble, so a turn from -3 to 7 degrees is enough to
  // leave the bubbles and meet it.
  rack.AssignNewBubble(&level.Field(6, 4),
                       rack.BubblePool().GetBubble(&barrier, {0, 0, 0}, &level.Field(6, 4)).bubble,
                       SpawningState::Spawned);
  level.LoadSpecial(BubbleType::RainbowBlastBubble);
  // Once set, isAiming becomes false only through Cancelled, so the check after the finger is
  // lifted proves that the cancellation was reported.
  struct Aim : Engine::Tracked {
    void Started(Engine::Vec2) { isAiming = true; }
    void Cancelled(Engine::Vec2) { isAiming = false; }
    bool isAiming = false;
  } aimListener;
  Launcher& launcher = level.Service().LauncherOfLevel();
  launcher.OnAimStarted().RegisterListener(Engine::Listen<&Aim::Started>(&aimListener));
  launcher.OnAimCancelled().RegisterListener(Engine::Listen<&Aim::Cancelled>(&aimListener));
  const std::string before = level.DrawRack();
  const Engine::SceneObject& sign = *AimLineOf(level).Object().Child("NotAllowed");
  for (float missAngle : {7.f, 60.f}) {  // towards the barrier, and towards a wall
    SCOPED_TRACE(missAngle);
    // Each round begins with an aim that hits, so the sign must first be hidden and then appear
    // within the same touch.
    level.AimAtAngle(-3);  // at bubbles
    EXPECT_FALSE(sign.ActiveSelf());
    level.MoveAimToAngle(missAngle);
    EXPECT_TRUE(sign.ActiveSelf());
    EXPECT_TRUE(aimListener.isAiming);
    level.LiftFingerAtAngle(missAngle);
    EXPECT_FALSE(aimListener.isAiming)
        << "an aim without a shot must be cancelled, or the counters stay faded";
    // Nothing was shot: the rack, including the barrier, is as before, and the rainbow is still
    // loaded for the second angle.
    EXPECT_EQ(level.DrawRack(), before);
    EXPECT_EQ(launcher.ActiveBubble()->Type(), BubbleType::RainbowBlastBubble);
  }
}

}  // namespace
}  // namespace QIV::Gameplay
