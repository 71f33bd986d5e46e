#include "game/gameplay/bubbles/components/grumpy_ghost.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

TEST(GrumpyGhost, FadesPlainNeighboursWhileItIsAwake) {
  struct Shot {
    int colour;
    PlayedLevel::Place to;
    const char* after;
  };
  const struct {
    const char *name, *definition;
    std::vector<Shot> shots;
  } cases[] = {
      {"awake at first: the third one is faded and doesn't match, until the ghost sleeps",
       "def G 52",
       {{1, {1, 1}, "4 1 1 1 t52 . . . . ."},
        {3, {8, 1}, "4 1 1 1 t52 . . . 3 ."},
        {1, {1, 2}, "4 . . . t52 . . . 3 ."}}},
      {"shots pass what is faded and may take its place", "def G 52", {{2, {3, 1}, "4 . 1 2 t52 . . . . ."}}},
      {"asleep at first, it leaves them alone",
       "def G 52 Ethereal f=1",
       {{1, {1, 1}, "4 . . . t52 . . . . ."}}},
      {"a newcomer starts like the first ones, and follows from the next change on",
       "def G 52",
       {{3, {8, 1}, "4 . 1 1 t52 . . . 3 ."},
        {4, {9, 1}, "4 . 1 1 t52 . . . 3 4"},
        {2, {5, 1}, "4 . 1 1 t52 2 . . 3 4"},
        {1, {5, 1}, "4 . 1 1 t52 1 . . 3 4"}}},
  };
  const std::string top = "2 2 4 4 3 3 4 4 2 2 1\n";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, top + " 4 . 1 1 G . . . . .\n3 . . . . . . . . . .");
    for (const Shot& shot : c.shots) {
      level.Shoot(shot.colour, shot.to);
      EXPECT_EQ(level.Rack(), Rows(top + shot.after + "\n3 . . . . . . . . . ."));
      EXPECT_TRUE(Debug::HangsAsItShould(level.Service().Rack()));
    }
  }
}

TEST(GrumpyGhost, SharesNeighboursWithOthers) {
  const std::string rack = "2 2 4 4 3 3 4 4 2 2 1\n 4 . . G 1 G . . . .\n3 . . . . . . . . . .";
  PlayedLevel level("def G 52", rack);
  auto shared = [&level] { return level.Field(4, 1).CurrentBubbleStatus(); };
  EXPECT_EQ(shared(), BubbleStatus::FadedOut);
  level.Field(3, 1).DestroyBubble(false);
  level.Service().Rack().EndTurnAfterSacrifice();
  level.Settle();
  EXPECT_EQ(shared(), BubbleStatus::FadedOut) << "the other one is still there";
  level.Field(5, 1).DestroyBubble(false);
  level.Service().Rack().EndTurnAfterSacrifice();
  level.Settle();
  EXPECT_EQ(shared(), BubbleStatus::Default);
  level.Shoot(1, {5, 1});
  level.Shoot(1, {3, 1});
  EXPECT_EQ(level.Rack(), Rows("2 2 4 4 3 3 4 4 2 2 1\n4 . . . . . . . . .\n3 . . . . . . . . . ."))
      << "free again, it matches";

  level.Start("", "2 2 4 4 3 3 4 4 2 2 1\n 4 . . 1 1 1 . . . .\n3 . . . . . . . . . .");
  for (const RackHexField* field : level.Service().Rack().Fields())
    EXPECT_EQ(field->CurrentBubbleStatus(), BubbleStatus::Default) << "nothing is left of the level before";
}
}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
