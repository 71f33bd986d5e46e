#include "game/gameplay/bubbles/components/ethereal.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

enum class EtherealState { Solid, SeeThrough };

EtherealState EtherealStateAt(const PlayedLevel& level, int column, int row) {
  const auto* ethereal =
      level.Field(column, row).CurrentBubble()->GetBubbleComponent<BubbleComponentEthereal>();
  return ethereal->Transparent() ? EtherealState::SeeThrough : EtherealState::Solid;
}

// An ethereal bubble (E) changes at the end of every other turn. This one has colour 1. `f=1` in a level
// starts with a see-through bubble.
TEST(Ethereal, MatchesOnlyWhileItIsSolidAndLetsShotsPassWhileItIsSeeThrough) {
  using enum EtherealState;
  struct Shot {
    EtherealState state;  // of the ethereal bubble, while the shot flies
    int colour;
    PlayedLevel::Place to;
    const char* after;  // rows 1 and 2
  };
  const struct {
    const char *name, *definition, *rows;
    std::vector<Shot> shots;
  } cases[] = {
      {"solid, it matches like any other",
       "def E EtherealColor1",
       "4 . . . E . . . . .\n 3 . . . . . . . . . .",
       {{Solid, 1, {5, 1}, "4 . . . E 1 . . . .\n 3 . . . . . . . . . ."},
        {Solid, 1, {5, 2}, "4 . . . . . . . . .\n 3 . . . . . . . . . ."}}},
      {"see-through, it doesn't match, but still holds the bubble below it",
       "def E EtherealColor1",
       "4 . . . E . . . . .\n 3 . . . 2 . . . . . .",
       {{Solid, 1, {5, 1}, "4 . . . E 1 . . . .\n 3 . . . 2 . . . . . ."},
        {Solid, 3, {8, 1}, "4 . . . E 1 . . 3 .\n 3 . . . 2 . . . . . ."},
        {SeeThrough, 1, {6, 1}, "4 . . . E 1 1 . 3 .\n 3 . . . 2 . . . . . ."},
        {SeeThrough, 4, {9, 1}, "4 . . . E 1 1 . 3 4\n 3 . . . 2 . . . . . ."},
        {Solid, 1, {6, 2}, "4 . . . . . . . 3 4\n 3 . . . . . . . . . ."}}},
      {"see-through, it lets shots pass, and they may take its place",
       "def E EtherealColor1",
       "4 . . . E . . . . .\n 3 . . . . . . . . . .",
       {{Solid, 1, {9, 1}, "4 . . . E . . . . 1\n 3 . . . . . . . . . ."},
        {Solid, 3, {8, 1}, "4 . . . E . . . 3 1\n 3 . . . . . . . . . ."},
        {SeeThrough, 2, {4, 1}, "4 . . . 2 . . . 3 1\n 3 . . . . . . . . . ."}}},
      {"the level may let it start see-through",
       "def E EtherealColor1 Ethereal f=1",
       "4 . . . E . . . . .\n 3 . . . . . . . . . .",
       {{SeeThrough, 2, {4, 1}, "4 . . . 2 . . . . .\n 3 . . . . . . . . . ."}}},
  };
  const std::string top = "2 2 1 1 3 3 4 4 2 2 1\n";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, top + c.rows);
    for (const Shot& shot : c.shots) {
      EXPECT_EQ(EtherealStateAt(level, 4, 1), shot.state);
      level.ShootColourTo(shot.colour, shot.to);
      EXPECT_EQ(level.DrawRack(), Rows(top + shot.after));
      EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
    }
  }
}

// The rack is so tall that its upper rows are out of view. An ethereal bubble (E) in view would be
// see-through after two turns.
TEST(Ethereal, DoesNotChangeAboveTheScreen) {
  std::string rack = "2 2 1 1 3 3 4 4 2 2 1\n . . . . E 4 . . . .\n";
  for (int row = 2; row < 16; ++row) rack += row % 2 ? " . . . . . 4 . . . .\n" : ". . . . . 3 . . . . .\n";
  PlayedLevel level("def E EtherealColor1", rack);
  for (int turn = 0; turn < 2; ++turn) level.ShootColourAtAngle(2, 0);
  EXPECT_EQ(EtherealStateAt(level, 4, 1), EtherealState::Solid);
}

/// Replaces the template of ethereal bubbles, so that they are ghosts.
const std::map<std::string, std::string> ghostsForEthereals = {
    {"gameplay/bubbles/EtherealRandom.tree",
     "EtherealRandom from=gameplay/Bubble\n  +ColoredBubble\n  +BubbleComponentGhost\n"}};

// A bubble (2) hangs on a ghost (G), which is solid for two turns, see-through for two, and so on. Only the
// change from solid to see-through drops the bubble. `ghostsForEthereals` makes ghosts of the level's
// ethereal bubbles.
TEST(Ghost, DropsTheBubblesThatItHoldsWhenItBecomesSeeThrough) {
  using enum EtherealState;
  struct Shot {
    EtherealState state;  // of the ghost, while the shot flies
    int colour;
    PlayedLevel::Place to;
    const char* after;  // rows 1 and 2
  };
  const char* const startsSeeThrough = "def G EtherealColor1 Ghost f=1";
  const struct {
    const char *name, *definition;
    std::vector<Shot> shots;
  } cases[] = {
      {"solid at first",
       "def G EtherealColor1",
       {{Solid, 4, {9, 1}, "4 . . . G . . . . 4\n 3 . . . 2 . . . . . ."},
        {Solid, 3, {8, 1}, "4 . . . G . . . 3 4\n 3 . . . . . . . . . ."},  // then it changes
        {SeeThrough, 4, {7, 1}, "4 . . . G . . 4 3 4\n 3 . . . . . . . . . ."}}},
      {"see-through at first, it drops the bubble only after it was solid",
       startsSeeThrough,
       {{SeeThrough, 4, {9, 1}, "4 . . . G . . . . 4\n 3 . . . 2 . . . . . ."},
        {SeeThrough, 3, {8, 1}, "4 . . . G . . . 3 4\n 3 . . . 2 . . . . . ."},  // then it becomes solid
        {Solid, 4, {7, 1}, "4 . . . G . . 4 3 4\n 3 . . . 2 . . . . . ."},
        {Solid, 3, {6, 1}, "4 . . . G . 3 4 3 4\n 3 . . . . . . . . . ."}}},  // then it changes again
  };
  const std::string top = "2 2 1 1 3 3 4 1 2 2 1\n";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, top + " 4 . . . G . . . . .\n3 . . . 2 . . . . . .", ghostsForEthereals);
    for (const Shot& shot : c.shots) {
      EXPECT_EQ(EtherealStateAt(level, 4, 1), shot.state);
      level.ShootColourTo(shot.colour, shot.to);
      EXPECT_EQ(level.DrawRack(), Rows(top + shot.after));
    }
    EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  }
}

// Plays random levels full of ghosts (G). After each shot, AllBubblesAreHeld searches the rack for bubbles
// that should have fallen, as nothing connects them with the top row.
TEST(Ghost, NoBubbleStaysWithoutAHold) {
  const std::string rack = R"(
    ? ? ? ? ? ? ? ? ? ? ?
     ? G ? G ? ? G ? G ?
    ? ? . ? G . G ? . ? ?
     G . ? . ? G . ? . G
    ? ? G ? . . ? . ? G ?
     ? . ? G ? ? G ? . ?
    ? G . . ? ? . . G ? ?)";
  PlayedLevel level("def G EtherealRandom", rack, ghostsForEthereals);
  for (int seed = 1; seed <= 40; ++seed) {
    if (seed > 1) level.Start("def G EtherealRandom\nseeds " + std::to_string(seed), rack);
    for (int turn = 0; turn < 15 && !level.Over(); ++turn) {
      level.ShootAtAngle(static_cast<float>((seed * 31 + turn * 37) % 80 - 40));
      ASSERT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()))
          << "seed " << seed << ", turn " << turn << "\n"
          << level.DrawRack();
    }
  }
}

// The rack puts equal bubbles that touch each other into groups. See-through ghosts belong to no group, and
// neither do the fields of new rows. Here, the two ghosts (G and H) become see-through at the end of the
// second turn, and then the rack gets new rows. It must not put all that has no group into one.
// `ghostsForEthereals` makes ghosts of the level's ethereal bubbles.
TEST(Ghost, TheRackCanGrowWhileNeighbouringGhostsAreSeeThrough) {
  PlayedLevel level("def G EtherealColor1\ndef H EtherealColor2", R"(
    2 2 1 1 3 3 4 4 2 2 1
     . . . . . 4 . . . .
    . . . . . 3 . . . . .
     . . . . . 4 . . . .
    . . . . . 3 . . . . .
     . . . . . 4 . . . .
    . . . . . 3 . . . . .
     . . . . . 4 . . . .
    . . . . . 3 . . . . .
     . . . . . 4 . . . .
    . . . . . 3 G H . . .
     . . . . . 4 . . . .)",
                    ghostsForEthereals);
  const std::size_t fieldsBefore = level.Service().Rack().Fields().size();
  // Each shot settles below the last one, until the rack needs more rows.
  for (int row = 12; row < 17; ++row) level.ShootColourTo(1 + row % 2, {5, row});
  EXPECT_GT(level.Service().Rack().Fields().size(), fieldsBefore);
  EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
