#include "game/gameplay/bubbles/components/grumpy_ghost.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

// The ghost (G) changes between solid and see-through at the end of every other turn. `f=1` in a level starts
// with a see-through one.
TEST(GrumpyGhost, FadesPlainNeighboursWhileItIsSolid) {
  struct Shot {
    int colour;
    PlayedLevel::Place to;
    const char* after;
  };
  const struct {
    const char *name, *definition;
    std::vector<Shot> shots;
  } cases[] = {
      {"solid at first: its neighbour is faded, and doesn't match until the ghost is see-through",
       "def G GhostColor2",
       {{1, {1, 1}, "4 1 1 1 G . . . . ."},
        {3, {8, 1}, "4 1 1 1 G . . . 3 ."},
        {1, {1, 2}, "4 . . . G . . . 3 ."}}},
      {"shots pass faded bubbles and may take their place",
       "def G GhostColor2",
       {{2, {3, 1}, "4 . 1 2 G . . . . ."}}},
      {"see-through at first, the ghost fades nothing",
       "def G GhostColor2 Ethereal f=1",
       {{1, {1, 1}, "4 . . . G . . . . ."}}},
      {"a bubble that is added later fades only from the next change on",
       "def G GhostColor2",
       {{3, {8, 1}, "4 . 1 1 G . . . 3 ."},
        {4, {9, 1}, "4 . 1 1 G . . . 3 4"},
        {2, {5, 1}, "4 . 1 1 G 2 . . 3 4"},
        {1, {5, 1}, "4 . 1 1 G 1 . . 3 4"}}},
  };
  const std::string top = "2 2 4 4 3 3 4 4 2 2 1\n";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, top + " 4 . 1 1 G . . . . .\n3 . . . . . . . . . .");
    for (const Shot& shot : c.shots) {
      level.ShootColourTo(shot.colour, shot.to);
      EXPECT_EQ(level.DrawRack(), Rows(top + shot.after + "\n3 . . . . . . . . . ."));
      EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
    }
  }
}

TEST(GrumpyGhost, ABubbleStaysFadedUntilTheLastGhostBesideItIsGone) {
  const std::string rack = "2 2 4 4 3 3 4 4 2 2 1\n 4 . . G 1 G . . . .\n3 . . . . . . . . . .";
  PlayedLevel level("def G GhostColor2", rack);
  auto statusBetweenGhosts = [&level] { return level.Field(4, 1).CurrentBubbleStatus(); };
  EXPECT_EQ(statusBetweenGhosts(), BubbleStatus::FadedOut);
  level.Field(3, 1).DestroyBubble(/*triggerMatchedParticles=*/false);
  level.Service().Rack().EndTurnAfterSacrifice();
  level.PlayUntilReady();
  EXPECT_EQ(statusBetweenGhosts(), BubbleStatus::FadedOut)
      << "a bubble must stay faded while another ghost is beside it";
  level.Field(5, 1).DestroyBubble(/*triggerMatchedParticles=*/false);
  level.Service().Rack().EndTurnAfterSacrifice();
  level.PlayUntilReady();
  EXPECT_EQ(statusBetweenGhosts(), BubbleStatus::Default);
  level.ShootColourTo(1, {5, 1});
  level.ShootColourTo(1, {3, 1});
  EXPECT_EQ(level.DrawRack(), Rows("2 2 4 4 3 3 4 4 2 2 1\n4 . . . . . . . . .\n3 . . . . . . . . . ."))
      << "a bubble that is no longer faded must match";

  level.Start("", "2 2 4 4 3 3 4 4 2 2 1\n 4 . . 1 1 1 . . . .\n3 . . . . . . . . . .");
  for (const RackHexField* field : level.Service().Rack().Fields())
    EXPECT_EQ(field->CurrentBubbleStatus(), BubbleStatus::Default)
        << "no field may keep its status from the previous level";
}

// Usually, a ghost beside the bubble fades it.
TEST(DynamicEthereal, OtherCodeCanFadeABubble) {
  const std::string rack = "2 2 4 4 1 1 3 3 2 2 1\n . . . . 1 . . . 1 .\n. . . . . . . . 4 . .";
  PlayedLevel level("", rack);
  auto status = [&level] { return level.Field(4, 1).CurrentBubbleStatus(); };
  auto& component = *level.Field(4, 1).CurrentBubble()->GetBubbleComponent<BubbleComponentDynamicEthereal>();
  component.SetupComponent(/*isFadedOnStart=*/true);
  EXPECT_EQ(status(), BubbleStatus::FadedOut);
  level.ShootColourTo(2, {4, 1});
  EXPECT_EQ(level.DrawRack(), Rows("2 2 4 4 1 1 3 3 2 2 1\n. . . . 2 . . . 1 .\n. . . . . . . . 4 . ."))
      << "a shot must be able to replace a faded bubble";
  level.Start("", rack);
  EXPECT_EQ(status(), BubbleStatus::Default) << "no field may keep its status from the previous level";
}

// The template has other animators for red ghosts than for blue ones. This ghost is blue (GhostColor2).
// "Opaque" and "Transparent" describe its neighbours, which are transparent while the ghost is solid.
TEST(GrumpyGhost, PlaysTheAnimatorOfItsColourWhenItChanges) {
  PlayedLevel level(
      "def G GhostColor2 Ethereal", "2 2 4 4 1 1 3 3 2 2 1\n . . . . G . . . 1 .\n. . . . . . . . 4 . .",
      {{"test/Change.tree",
        "+Machine\n  trigger Change\n  state Still\n    to Changed when=Change\n  state Changed\n"},
       {"gameplay/bubbles/GhostRandom.tree", R"(GhostRandom from=gameplay/bubbles/RandomColor
  +BubbleComponentGrumpyGhost transitionAnimationName=Change
    transitionToOpaqueAnimations Red=Other Blue=Fades
    transitionToTransparentAnimations Blue=Appears
  new Other +Animator machine=test/Change
  new Fades +Animator machine=test/Change
  new Appears +Animator machine=test/Change
)"}});
  auto animatorsThatPlayed = [&level] {
    std::string names;
    for (const char* name : {"Other", "Fades", "Appears"})
      if (level.Field(4, 1)
              .CurrentBubble()
              ->BubbleObject()
              .Child(name)
              ->Get<Engine::Animator>()
              ->State()
              .name == "Changed")
        names += std::string(name) + ' ';
    return names;
  };
  EXPECT_EQ(animatorsThatPlayed(), "Appears ")
      << "a ghost that starts solid must play the animator for transparent neighbours";
  for (int i = 0; i < 3; ++i) level.ShootColourTo(3, {i, 1});
  EXPECT_EQ(animatorsThatPlayed(), "Fades Appears ")
      << "a ghost that becomes see-through must play the animator for opaque neighbours";
}
}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
