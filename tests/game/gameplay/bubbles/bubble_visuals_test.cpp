/*
 * Checks what a player sees of bubbles: the layer and trail of a shot, the movement after a hit,
 * skins, and sparkles in the top row. The tests play small levels drawn as text and read the
 * outcome from scene objects, such as a renderer's layer, a transform's offset or scale, or
 * whether an object is active. What shows only for a moment is gathered frame by frame.
 */
#include "engine/render/sprite_renderer.h"
#include "game/gameplay/bubbles/visuals/bubble_animation_skin_setter.h"
#include "game/gameplay/bubbles/visuals/bubble_impact_animator.h"
#include "game/gameplay/bubbles/visuals/bubble_trail_effect.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay {
namespace {

TEST(BubbleVisuals, DrawAFlyingShotOverTheRackAndWithATrail) {
  PlayedLevel level("", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 . . . . . . . . .
    1 . . . . . . . . . .)");
  const auto layerOf = [](const IBubble& bubble) {
    return bubble.GetBubbleComponentInChildren<Engine::SpriteRenderer>()->SortingLayer();
  };
  const int rackLayer = layerOf(*level.Field(0, 0).CurrentBubble());
  const auto& trails = *Engine::World::Current().Find<BubbleTrailEffect>();
  int mostTrails = 0;
  // The trail is gone again when the shooting call returns, so its count has to be taken during
  // the flight.
  level.EachFrame = [&] { mostTrails = std::max(mostTrails, trails.Count()); };
  for (const int colour : {1, 2}) {
    SCOPED_TRACE(colour);
    // Otherwise the 1 from the first shot would hide that the second has no trail.
    mostTrails = 0;
    // The same object is read again when it hangs in the rack, so neither shot may find a match
    // where it lands.
    const IBubble& shot = level.Service().LauncherOfLevel().ActiveBubble()->AsBubble();
    EXPECT_GT(layerOf(shot), rackLayer);
    level.ShootColourAtAngle(colour, 0);
    EXPECT_EQ(mostTrails, 1);
    EXPECT_EQ(trails.Count(), 0) << "the trail must end when the shot settles";
    EXPECT_EQ(layerOf(shot), rackLayer) << "a shot that has settled must be drawn like the rack";
  }
}

TEST(BubbleVisuals, MoveABubbleThatIsHitAndLetItReturn) {
  PlayedLevel level("", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 2 2 3 3 4 4 1 1
    . . . . . 4 . . . . .)");
  const auto& pictures =
      *level.Field(5, 2).CurrentBubble()->GetBubbleComponentInChildren<BubbleImpactAnimator>();
  // The local position is the shift against the parent object, so it doesn't depend on where in
  // the rack the bubble hangs.
  const auto offset = [&] { return glm::length(pictures.GetTransform().LocalPosition()); };
  float farthestOffset = 0;
  level.EachFrame = [&] { farthestOffset = std::max(farthestOffset, offset()); };
  level.ShootColourAtAngle(1, 0);  // straight up, at the lowest bubble
  EXPECT_GT(farthestOffset, 0.05f);
  // The movement may outlast the shot, so it gets time to end. Then the offset must be exactly 0,
  // not just small.
  level.world.Play(0.7);
  EXPECT_EQ(offset(), 0);
}

// A hit moves the hit bubble and the requested number of its neighbours, counted clockwise from the left.
// Here these are two: the left one and the upper left one.
TEST(BubbleVisuals, AHitMovesOnlyTheRequestedNumberOfNeighbours) {
  PlayedLevel level("", "1 1 2 2 3 3 4 4 1 1 2\n 1 1 2 2 3 3 4 4 1 1\n. . . . 3 4 . . . . .");
  constexpr int hitColumn = 4;
  // The left neighbour of column 4 is column 3 of the same row, and the upper left one is in row
  // 0. So in row 1 just columns 3 and 4 may move, though column 5 is also within the depth of 1.
  level.Field(hitColumn, 1)
      .PlayImpactAnimation(/*depthFalloff=*/false, /*rackReactionMultiplier=*/3,
                           /*timeOffset=*/0.3f,
                           /*rackReactionDepth=*/1, /*direction=*/{0, 1},
                           /*neighbourAmount=*/2);
  std::set<int> movedColumns;  // of row 1
  // Bubbles may move at different times and return, so one look at the end could miss them. The
  // set gathers each column that was out of place in some frame.
  for (int frame = 0; frame < 40; ++frame) {
    level.world.Step(level.frame);
    for (int column = 0; column < 10; ++column) {
      // Row 1 is full and nothing is shot, so each of its ten fields has a bubble.
      IBubble& bubble = *level.Field(column, 1).CurrentBubble();
      const auto* pictures = bubble.GetBubbleComponentInChildren<BubbleImpactAnimator>();
      if (glm::length(pictures->GetTransform().LocalPosition()) > 0.05f) movedColumns.insert(column);
    }
  }
  EXPECT_EQ(movedColumns, (std::set{hitColumn - 1, hitColumn}))
      << "in the hit bubble's row, its left neighbour must move, but not the right one";
}

// The skins differ in the size of the object Part: red 2, blue 3, none 1. The ghost (G) is blue, as it has
// colour 2. Ghosts of all colours have the template GhostRandom.
TEST(BubbleVisuals, WearTheSkinOfTheirColourOrARandomOne) {
  // Both templates continue this last line with their own skin setter, which puts it on the same
  // object as the skeleton. The child Part follows, which the skins resize.
  const std::string parts = "\n  Graphics\n    new Figure +Skeleton clips=test/Skins ";
  PlayedLevel level(
      "def G GhostColor2\ndef W Wheel", R"(
    1 1 2 2 3 3 4 4 1 1 2
     1 1 W 2 W 3 W 4 W 1
    . . . . G . . . . . .)",
      {{"test/Skins.tree",
        "+SkeletonClips\n  skin red\n    Part scale=2,2\n  skin blue\n    Part scale=3,3\n"},
       {"gameplay/bubbles/GhostRandom.tree",
        "GhostRandom from=gameplay/bubbles/RandomColor" + parts + "+ColoredBubbleSkinSetter\n      Part"},
       {"gameplay/bubbles/Wheel.tree", "Wheel from=gameplay/Bubble\n  +Bubble" + parts +
                                           "+BubbleAnimationSkinSetter random=yes\n      Part"}});
  // One axis is enough, as both skins scale x and y alike.
  const auto sizeOfPart = [&](int column, int row) {
    auto* figure = level.Field(column, row).CurrentBubble()->GetBubbleComponentInChildren<Engine::Skeleton>();
    return figure->Object().Find("Part")->GetTransform().LocalScale().x;
  };
  auto& ghost = dynamic_cast<IColoredBubble&>(*level.Field(4, 2).CurrentBubble());
  EXPECT_EQ(sizeOfPart(4, 2), 3) << "a blue bubble must wear the blue skin";
  ghost.SwitchColor(BubbleColor::Red);
  EXPECT_EQ(sizeOfPart(4, 2), 2);
  ghost.SwitchColor(BubbleColor::Random);
  // The red skin from the step before must stay, so the size is 2 and not the 3 that the ghost
  // began with.
  EXPECT_EQ(sizeOfPart(4, 2), 2) << "a random colour must keep the last skin";
  // Either skin may come up, so the test rules out only size 1, which means that no skin was put
  // on.
  for (int column : {2, 4, 6, 8})
    EXPECT_GT(sizeOfPart(column, 1), 1) << "a random skin must not be the default one";
}

TEST(BubbleVisuals, MarkFreeFieldsOfTheTopRowWithSparklesIfTheLevelIsWonByClearingIt) {
  // For each field of the top row: "*" sparkles, "." doesn't, and "-" has no sparkles.
  const auto sparkles = [](const PlayedLevel& level) {
    std::string row;
    for (int column = 0; column < 11; ++column) {
      const Engine::SceneObject* stars = level.Field(column, 0).Object().Find("TopRowSparkles");
      // A missing object is told apart from one that is there but inactive.
      row += !stars ? '-' : stars->Active() ? '*' : '.';
    }
    return row;
  };
  const std::string rack = R"(
    1 . 2 2 3 3 4 4 1 . 1
     . . . . K . . . . .
    . . . . 1 . . . . . .)";
  PlayedLevel level("def K AnimalBubbleR1", rack);
  EXPECT_EQ(sparkles(level), ".*.......*.");
  // From row 1 the shot touches columns 2 and 3 of the top row and makes a group of three. Their
  // fields become free and join columns 1 and 9.
  level.ShootColourTo(2, {2, 1});  // pops the two blue bubbles (2) of the top row
  EXPECT_EQ(sparkles(level), ".***.....*.");
  level.Service().Rack().HideAllTopSparkles();
  // Hidden sparkles still exist, hence dots and not dashes.
  EXPECT_EQ(sparkles(level), "...........");
  // A level about rescuing an animal
  level.Start("level 2 rescue 1\ndef K AnimalBubbleR1", rack);
  // Here the fields have no sparkles at all, although columns 1 and 9 are free as before.
  EXPECT_EQ(sparkles(level), "-----------");
}

}  // namespace
}  // namespace QIV::Gameplay
