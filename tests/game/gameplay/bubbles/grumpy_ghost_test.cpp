#include "game/gameplay/bubbles/components/grumpy_ghost.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

/// Draws the rack like PlayedLevel::DrawRack, with a "*" behind each see-through bubble.
std::string DrawRackWithSeeThroughBubbles(PlayedLevel& level) {
  std::string drawing;
  std::istringstream rows(level.DrawRack());
  int row = 0;
  for (std::string line; std::getline(rows, line); ++row) {
    std::istringstream fields(line);
    int column = 0;
    for (std::string field; fields >> field; ++column) {
      const bool isSeeThrough = level.Field(column, row).CurrentBubbleStatus() == BubbleStatus::FadedOut;
      drawing += (column > 0 ? " " : "") + field + (isSeeThrough ? "*" : "");
    }
    drawing += '\n';
  }
  return drawing;
}

// In the drawn racks, a "*" stands behind each see-through bubble, which matches nothing and lets shots pass.
// The ghost (G) is solid for two shots, see-through for two, and so on. Its plain neighbour is always the
// opposite: "1* G" or "1 G*". Blockers (X) always stay as they are.
TEST(GrumpyGhost, MakesPlainNeighboursSeeThroughWhileItIsSolid) {
  struct Shot {
    int colour;
    PlayedLevel::Place to;
    const char* after;  // the row with the ghost
  };
  const char* const ghostStartsSeeThrough = "def G GhostColor2 Ethereal f=1";
  const struct {
    const char *name, *definition, *before;
    std::vector<Shot> shots;
  } cases[] = {
      {"a neighbour can't match until the ghost is see-through",
       "def G GhostColor2",
       "4 . 1 1* G . . . . .",
       {{1, {1, 1}, "4 1 1 1* G . . . . ."},
        {3, {8, 1}, "4 1 1 1 G* . . . 3 ."},  // after two shots, the ghost changes
        {1, {1, 2}, "4 . . . G* . . . 3 ."}}},
      {"a shot may take the place of a see-through neighbour",
       "def G GhostColor2",
       "4 . 1 1* G . . . . .",
       {{2, {3, 1}, "4 . 1 2* G . . . . ."}}},
      {"beside a ghost that starts see-through, bubbles are solid",
       ghostStartsSeeThrough,
       "4 . 1 1 G* . . . . .",
       {{1, {1, 1}, "4 . . . G* . . . . ."}}},
  };
  const std::string top = "2 2 4 4 X X 4 4 2 2 1\n", end = "\n3 . . . . . . . . . .";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(std::string("def X BlockerBubble\n") + c.definition,
                      top + " 4 . 1 1 G . . . . ." + end);
    EXPECT_EQ(DrawRackWithSeeThroughBubbles(level), Rows(top + c.before + end));
    for (const Shot& shot : c.shots) {
      level.ShootColourTo(shot.colour, shot.to);
      EXPECT_EQ(DrawRackWithSeeThroughBubbles(level), Rows(top + shot.after + end));
      EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
    }
  }
}

// In the drawn rows, a "*" stands behind each see-through bubble. The ghost (G) is solid for two shots,
// see-through for two, and so on. Whenever it changes, its neighbours become the opposite.
TEST(GrumpyGhost, AShotThatSettlesBesideItBecomesSeeThroughEvenIfTheGhostIsToo) {
  const std::string top = "2 2 4 4 X X 4 4 2 2 1\n", end = "\n3 . . . . . . . . . .";
  PlayedLevel level("def X BlockerBubble\ndef G GhostColor2", top + " 4 . 1 1 G . . . . ." + end);
  const auto expectRowOfGhost = [&](const char* row) {
    EXPECT_EQ(DrawRackWithSeeThroughBubbles(level), Rows(top + row + end));
    EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  };
  expectRowOfGhost("4 . 1 1* G . . . . .");

  // Two shots that settle far away, so that the ghost becomes see-through.
  level.ShootColourTo(3, {8, 1});
  expectRowOfGhost("4 . 1 1* G . . . 3 .");
  level.ShootColourTo(4, {9, 1});
  expectRowOfGhost("4 . 1 1 G* . . . 3 4");

  constexpr PlayedLevel::Place rightOfGhost{5, 1};
  level.ShootColourTo(2, rightOfGhost);
  expectRowOfGhost("4 . 1 1 G* 2* . . 3 4");
  // The next shot passes the see-through bubble, and takes its place. Then the ghost is solid again.
  level.ShootColourTo(1, rightOfGhost);
  expectRowOfGhost("4 . 1 1* G 1* . . 3 4");
}

TEST(GrumpyGhost, ABubbleStaysSeeThroughUntilTheLastGhostBesideItIsGone) {
  const std::string rack = "2 2 4 4 3 3 4 4 2 2 1\n 4 . . G 1 G . . . .\n3 . . . . . . . . . .";
  PlayedLevel level("def G GhostColor2", rack);
  auto statusBetweenGhosts = [&level] { return level.Field(4, 1).CurrentBubbleStatus(); };
  EXPECT_EQ(statusBetweenGhosts(), BubbleStatus::FadedOut);
  level.Field(3, 1).DestroyBubble(/*triggerMatchedParticles=*/false);
  level.EndTurnWithoutShot();
  EXPECT_EQ(statusBetweenGhosts(), BubbleStatus::FadedOut)
      << "a bubble must stay see-through while another ghost is beside it";
  level.Field(5, 1).DestroyBubble(/*triggerMatchedParticles=*/false);
  level.EndTurnWithoutShot();
  EXPECT_EQ(statusBetweenGhosts(), BubbleStatus::Default);
  level.ShootColourTo(1, {5, 1});
  level.ShootColourTo(1, {3, 1});
  EXPECT_EQ(level.DrawRack(), Rows("2 2 4 4 3 3 4 4 2 2 1\n4 . . . . . . . . .\n3 . . . . . . . . . ."))
      << "a bubble that is solid again must match";

  level.Start("", "2 2 4 4 3 3 4 4 2 2 1\n 4 . . 1 1 1 . . . .\n3 . . . . . . . . . .");
  for (const RackHexField* field : level.Service().Rack().Fields())
    EXPECT_EQ(field->CurrentBubbleStatus(), BubbleStatus::Default)
        << "no field may keep its status from the previous level";
}

// Usually, only a ghost beside a bubble makes it see-through.
TEST(DynamicEthereal, OtherCodeCanMakeABubbleSeeThrough) {
  const std::string rack = "2 2 4 4 1 1 3 3 2 2 1\n . . . . 1 . . . 1 .\n. . . . . . . . 4 . .";
  PlayedLevel level("", rack);
  auto status = [&level] { return level.Field(4, 1).CurrentBubbleStatus(); };
  auto& component = *level.Field(4, 1).CurrentBubble()->GetBubbleComponent<BubbleComponentDynamicEthereal>();
  component.SetupComponent(/*isFadedOnStart=*/true);
  EXPECT_EQ(status(), BubbleStatus::FadedOut);
  level.ShootColourTo(2, {4, 1});
  EXPECT_EQ(level.DrawRack(), Rows("2 2 4 4 1 1 3 3 2 2 1\n. . . . 2 . . . 1 .\n. . . . . . . . 4 . ."))
      << "a shot must be able to replace a see-through bubble";
  level.Start("", rack);
  EXPECT_EQ(status(), BubbleStatus::Default) << "no field may keep its status from the previous level";
}

/// Has three animators, which play when their trigger "Change" is fired.
const std::map<std::string, std::string> ghostWithAnimators = {
    {"test/Change.tree",
     "+Machine\n  trigger Change\n  state Still\n    to Changed when=Change\n  state Changed\n"},
    // The two lists are named after the ghost's neighbours, which become opaque when the ghost fades.
    {"gameplay/bubbles/GhostRandom.tree", R"(GhostRandom from=gameplay/bubbles/RandomColor
  +BubbleComponentGrumpyGhost transitionAnimationName=Change
    transitionToOpaqueAnimations Red=RedGhostFades Blue=BlueGhostFades
    transitionToTransparentAnimations Blue=BlueGhostAppears
  new RedGhostFades +Animator machine=test/Change
  new BlueGhostFades +Animator machine=test/Change
  new BlueGhostAppears +Animator machine=test/Change
)"}};

// The ghost (G) is blue (GhostColor2), and fades after two turns.
TEST(GrumpyGhost, PlaysTheAnimatorOfItsColourWhenItChanges) {
  PlayedLevel level("def G GhostColor2 Ethereal", R"(
    2 2 4 4 1 1 3 3 2 2 1
     . . . . G . . . 1 .
    . . . . . . . . 4 . .)",
                    ghostWithAnimators);
  const auto hasPlayed = [&level](const char* animator) {
    const Engine::SceneObject& ghost = level.Field(4, 1).CurrentBubble()->BubbleObject();
    return ghost.Child(animator)->Get<Engine::Animator>()->State().name == "Changed";
  };
  EXPECT_TRUE(hasPlayed("BlueGhostAppears")) << "a ghost that starts solid must appear";
  EXPECT_FALSE(hasPlayed("BlueGhostFades"));
  for (int turn = 0; turn < 2; ++turn) level.ShootColourTo(3, {turn, 1});
  EXPECT_TRUE(hasPlayed("BlueGhostFades"));
  EXPECT_FALSE(hasPlayed("RedGhostFades"));
}
}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
