#include "game/gameplay/bubbles/components/ethereal.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

struct Shot {
  int colour;
  PlayedLevel::Place to;
  const char* after = nullptr;  // rows 1 and below
};
void ShootAndExpectRows(PlayedLevel& level, const char* top, const std::vector<Shot>& shots,
                        bool expectsAllHeld = true) {
  for (const Shot& shot : shots) {
    level.ShootColourTo(shot.colour, shot.to);
    if (shot.after) {
      EXPECT_EQ(level.DrawRack(), Rows(std::string(top) + '\n' + shot.after));
    }
    if (expectsAllHeld) {
      EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
    }
  }
}

// Ethereal bubbles (E) change at the end of every other turn. Bubbles can't match them while they are
// see-through, and a shot can take their place. `f=1` in a level starts with a see-through bubble.
// Each shot has a colour and the column and row where it settles. Some also have the rows that must follow.
TEST(Ethereal, IsSolidOrSeeThroughByTurns) {
  struct Case {
    const char *name, *definition, *rows;
    std::vector<Shot> shots;
  };
  const char* const top = "2 2 1 1 3 3 4 4 2 2 1";
  const Case cases[] = {
      {"solid, it matches like any other",
       "def E EtherealColor1",
       "4 . . . E . . . . .\n 3 . . . . . . . . . .",
       {{1, {5, 1}, "4 . . . E 1 . . . .\n 3 . . . . . . . . . ."},
        {1, {5, 2}, "4 . . . . . . . . .\n 3 . . . . . . . . . ."}}},
      {"see-through, it doesn't match, but still holds other bubbles",
       "def E EtherealColor1",
       "4 . . . E . . . . .\n 3 . . . 2 . . . . . .",
       {{1, {5, 1}},
        {3, {8, 1}},
        {1, {6, 1}, "4 . . . E 1 1 . 3 .\n 3 . . . 2 . . . . . ."},
        {4, {9, 1}},
        {1, {6, 2}, "4 . . . . . . . 3 4\n 3 . . . . . . . . . ."}}},
      {"see-through, it lets shots pass, and they may take its place",
       "def E EtherealColor1",
       "4 . . . E . . . . .\n 3 . . . . . . . . . .",
       {{1, {9, 1}}, {3, {8, 1}}, {2, {4, 1}, "4 . . . 2 . . . 3 1\n 3 . . . . . . . . . ."}}},
      {"the level may let it start see-through",
       "def E EtherealColor1 Ethereal f=1",
       "4 . . . E . . . . .\n 3 . . . . . . . . . .",
       {{2, {4, 1}, "4 . . . 2 . . . . .\n 3 . . . . . . . . . ."}}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, std::string(top) + '\n' + c.rows);
    ShootAndExpectRows(level, top, c.shots);
  }
}

// The rack is so tall that its upper rows are out of view. An ethereal bubble (E) in view would be
// see-through after two turns.
TEST(Ethereal, DoesNotChangeAboveTheScreen) {
  std::string rack = "2 2 1 1 3 3 4 4 2 2 1\n . . . . E 4 . . . .\n";
  for (int row = 2; row < 16; ++row) rack += row % 2 ? " . . . . . 4 . . . .\n" : ". . . . . 3 . . . . .\n";
  PlayedLevel level("def E EtherealColor1", rack);
  for (int turn = 0; turn < 2; ++turn) level.ShootColourAtAngle(2, 0);
  EXPECT_FALSE(
      level.Field(4, 1).CurrentBubble()->GetBubbleComponent<BubbleComponentEthereal>()->Transparent());
}

/// Replaces the template of ethereal bubbles, so that they are ghosts.
const std::map<std::string, std::string> ghostsForEthereals = {
    {"gameplay/bubbles/EtherealRandom.tree",
     "EtherealRandom from=gameplay/Bubble\n  +ColoredBubble\n  +BubbleComponentGhost\n"}};

// Ghosts (G) change at the end of every other turn. `f=1` in a level starts with a see-through one.
// `ghostsForEthereals` makes ghosts of the level's ethereal bubbles.
TEST(Ghost, DropsTheBubblesThatItHoldsWhenItBecomesSeeThrough) {
  const struct {
    const char *name, *definition;
    bool expectsAllHeld;  // after each shot; not if a bubble hangs on a ghost that starts see-through
    std::vector<Shot> shots;
  } cases[] = {
      {"solid at first",
       "def G EtherealColor1",
       true,
       {{4, {9, 1}, "4 . . . G . . . . 4\n 3 . . . 2 . . . . . ."},
        {3, {8, 1}, "4 . . . G . . . 3 4\n 3 . . . . . . . . . ."},
        {4, {7, 1}, "4 . . . G . . 4 3 4\n 3 . . . . . . . . . ."}}},
      {"see-through at first, only after it was solid",
       "def G EtherealColor1 Ghost f=1",
       false,
       {{4, {9, 1}},
        {3, {8, 1}, "4 . . . G . . . 3 4\n 3 . . . 2 . . . . . ."},
        {4, {7, 1}},
        {3, {6, 1}, "4 . . . G . 3 4 3 4\n 3 . . . . . . . . . ."}}},
  };
  const char* const top = "2 2 1 1 3 3 4 1 2 2 1";
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, std::string(top) + "\n 4 . . . G . . . . .\n3 . . . 2 . . . . . .",
                      ghostsForEthereals);
    ShootAndExpectRows(level, top, c.shots, c.expectsAllHeld);
  }
}

// Plays random levels full of ghosts (G). AllBubblesAreHeld checks with a flood fill what the rack should
// hold.
TEST(Ghost, OnlyBubblesThatNothingHoldsFall) {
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

// Both ghosts (G and H) change at the end of every other turn. `ghostsForEthereals` makes ghosts of the
// level's ethereal bubbles.
TEST(Ghost, TheRackCanGrowAfterNeighbouringGhostsHaveBecomeSeeThroughTogether) {
  std::string rack = "2 2 1 1 3 3 4 4 2 2 1\n";
  for (int row = 1; row < 12; ++row)
    rack += row == 10 ? ". . . . . 3 G H . . .\n"
            : row % 2 ? " . . . . . 4 . . . .\n"
                      : ". . . . . 3 . . . . .\n";
  PlayedLevel level("def G EtherealColor1\ndef H EtherealColor2", rack, ghostsForEthereals);
  const std::size_t fieldsBefore = level.Service().Rack().Fields().size();
  // Each shot settles below the last one, until the rack needs more rows.
  for (int row = 12; row < 17; ++row) level.ShootColourTo(1 + row % 2, {5, row});
  EXPECT_GT(level.Service().Rack().Fields().size(), fieldsBefore);
  EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
