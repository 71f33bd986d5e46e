#include "game/gameplay/bubbles/components/color_copy.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/bubbles/components/fake_color.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

// A colour copy (C) sleeps without a colour (ColorCopyRandom) until a shot settles beside it.
TEST(ColorCopy, TakesTheColourOfTheFirstShotBesideIt) {
  struct Shot {
    int colour;
    PlayedLevel::Place to;
    const char* after;
  };
  struct Case {
    const char *name, *definition, *before;
    std::vector<Shot> shots;
  };
  const Case cases[] = {
      {"takes the shot's colour whatever the level gives it, and keeps it",
       "def C ColorCopyColor3",
       R"(
        1 1 2 2 3 3 4 4 1 1 2
         4 . . . C . . . . .
        3 . . . . . . . . . .)",
       {{1, {5, 1}, "1 1 2 2 3 3 4 4 1 1 2\n4 . . . ColorCopyColor1 1 . . . .\n3 . . . . . . . . . ."},
        {2, {4, 2}, "1 1 2 2 3 3 4 4 1 1 2\n4 . . . ColorCopyColor1 1 . . . .\n3 . . . 2 . . . . . ."},
        {1, {5, 2}, "1 1 2 2 3 3 4 4 1 1 2\n4 . . . . . . . . .\n3 . . . . . . . . . ."}}},
      {"two copies touched by one shot match with it",
       "def C ColorCopyRandom",
       R"(
        1 1 2 2 3 3 4 4 1 1 2
         4 . . C . C . . . .
        3 . . . . . . . . . .)",
       {{1, {4, 1}, "1 1 2 2 3 3 4 4 1 1 2\n4 . . . . . . . . .\n3 . . . . . . . . . ."}}},
      {"matches its neighbours in its new colour",
       "def C ColorCopyRandom",
       R"(
        1 1 2 2 3 3 4 4 1 1 2
         4 . . . C . . . . .
        3 . . . . . . . . . .)",
       {{3, {3, 1}, "1 1 2 2 . . 4 4 1 1 2\n4 . . . . . . . . .\n3 . . . . . . . . . ."}}},
      {"a copy that lies farther away stays asleep",
       "def C ColorCopyRandom",
       R"(
        1 1 2 2 3 3 4 4 1 1 2
         4 . . C C . . . . .
        3 . . . . . . . . . .)",
       {{1, {5, 1}, "1 1 2 2 3 3 4 4 1 1 2\n4 . . C ColorCopyColor1 1 . . . .\n3 . . . . . . . . . ."}}},
      {"bubbles moved by a wheel don't count",
       "def C ColorCopyRandom\ndef W Wheel Wheel r=1",
       R"(
        2 2 4 4 3 3 2 4 2 2 1
         . . . C 1 2 . . . .
        . . . . 4 W 3 . . . .)",
       {{3, {9, 1}, R"(
        2 2 4 4 3 3 2 4 2 2 1
        . . . C 4 1 . . . 3
        . . . . . W 2 . . . .
        . . . . . 3 . . . .)"}}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, c.before);
    for (const Shot& shot : c.shots) {
      level.ShootColourTo(shot.colour, shot.to);
      EXPECT_EQ(level.DrawRack(), Rows(shot.after));
      EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
    }
  }
}

// The shot settles between three colour copies (C), which sleep without a colour. They open one after
// another.
TEST(ColorCopy, SeveralTakeTheirColourOneAfterAnother) {
  PlayedLevel level("def C ColorCopyRandom", R"(
    2 2 1 1 3 3 4 4 2 2 1
     . . . C . C . . . .
    . . . . C . . . . . .)");
  std::vector<BubbleComponentColorCopy*> copies;
  for (auto [column, row] : {PlayedLevel::Place{3, 1}, {5, 1}, {4, 2}})
    copies.push_back(
        level.Field(column, row).CurrentBubble()->GetBubbleComponent<BubbleComponentColorCopy>());
  std::vector<double> openingTimes;
  level.EachFrame = [&] {
    const auto openCopies = std::ranges::count_if(copies, [](const BubbleComponentColorCopy* copy) {
      return copy->CurrentState() >= BubbleComponentColorCopy::States::ColorTransition;
    });
    while (std::ssize(openingTimes) < openCopies) openingTimes.push_back(Vexo::Time::GamePlay::Now());
  };
  level.ShootColourTo(1, {4, 1});
  ASSERT_EQ(openingTimes.size(), 3u);
  constexpr double delay = 0.15;  // seconds from one to the next
  EXPECT_NEAR(openingTimes[1] - openingTimes[0], delay, 0.02);
  EXPECT_NEAR(openingTimes[2] - openingTimes[0], 2 * delay, 0.02);
  // All three take the colour of the shot (1), and are removed with it and the two 1s above.
  EXPECT_EQ(level.DrawRack(), Rows("2 2 . . 3 3 4 4 2 2 1"))
      << "the turn must wait until all have opened, and then match them";
}

// A colour copy (C) sleeps without a colour until a shot settles beside it.
TEST(ColorCopy, OtherCodeCanGiveItAColourAndTakeItAway) {
  PlayedLevel level("def C ColorCopyRandom\ndef R ColorCopyColor1", R"(
    2 2 1 1 3 3 4 4 2 2 1
     . . . C . . . . 3 .
    . . . . . . . . 4 . .)");
  auto& copy = *level.Field(3, 1).CurrentBubble()->GetBubbleComponent<BubbleComponentColorCopy>();
  copy.ChangeColor(BubbleColor::Red);
  level.ShootColourTo(4, {0, 1});  // far away, to play a turn
  EXPECT_EQ(copy.CurrentState(), BubbleComponentColorCopy::States::Colored);
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    2 2 1 1 3 3 4 4 2 2 1
    4 . . R . . . . 3 .
    . . . . . . . . 4 . .)"));

  copy.ChangeColor(BubbleColor::Random);  // takes the colour away
  EXPECT_EQ(level.Field(3, 1).CurrentBubbleStatus(), BubbleStatus::Blocker)
      << "a colour copy that sleeps must match nothing";
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    2 2 1 1 3 3 4 4 2 2 1
    4 . . C . . . . 3 .
    . . . . . . . . 4 . .)"));

  // A green shot (3) wakes it again. It turns green, and pops with the shot and the green bubbles above.
  level.ShootColourTo(3, {4, 1});
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    2 2 1 1 . . 4 4 2 2 1
    4 . . . . . . . 3 .
    . . . . . . . . 4 . .)"));
}

/// Replaces the template of blockers, so that they can show a fake colour.
const std::map<std::string, std::string> blockerWithFakeColour = {
    {"gameplay/bubbles/BlockerBubble.tree",
     "BlockerBubble from=gameplay/Bubble\n  +Bubble\n  +BubbleComponentFakeColor\n"}};

BubbleComponentFakeColor& FakeColourAt(const PlayedLevel& level, int column, int row) {
  return *level.Field(column, row).CurrentBubble()->GetBubbleComponent<BubbleComponentFakeColor>();
}

// A blocker (S) has no colour of its own, but this one shows blue, which is colour 2.
TEST(FakeColor, TellsWhetherANewNeighbourHasTheColourThatItShows) {
  std::vector<int> columnsOfSameColour, columnsOfOtherColours;  // of new neighbours
  PlayedLevel level("def S BlockerBubble FakeColor c=Blue", R"(
    1 1 2 2 3 3 4 4 1 1 2
     . . . . S . . . . .
    . . . . 4 . . . . . .)",
                    blockerWithFakeColour);
  auto& fakeColour = FakeColourAt(level, 4, 1);
  EXPECT_EQ(fakeColour.CurrentColor(), BubbleColor::Blue);
  fakeColour.OnNewNeighbourWithMatchingColorWasAdded().RegisterListener(
      [&](RackHexField* neighbour) { columnsOfSameColour.push_back(neighbour->Column()); });
  fakeColour.OnNewNeighbourWithNonMatchingColorWasAdded().RegisterListener(
      [&](RackHexField* neighbour) { columnsOfOtherColours.push_back(neighbour->Column()); });
  level.ShootColourTo(/*Blue*/ 2, {5, 1});
  level.ShootColourTo(/*Red*/ 1, {3, 1});
  level.ShootColourTo(/*Blue*/ 2, {0, 1});  // far away
  EXPECT_EQ(columnsOfSameColour, std::vector{5});
  EXPECT_EQ(columnsOfOtherColours, std::vector{3});
  EXPECT_EQ(level.Field(4, 1).CurrentBubbleType(), BubbleType::BlockerBubble);
}

TEST(FakeColor, ShowsARandomColourIfItIsGivenNone) {
  const char* const rack = R"(
    1 1 2 2 3 S 4 4 1 1 2
     . . . . 3 . . . . .
    . . . . 4 . . . . . .)";
  PlayedLevel level("def S BlockerBubble FakeColor", rack, blockerWithFakeColour);
  EXPECT_TRUE(BubbleColorExtension::IsColor(FakeColourAt(level, 5, 0).CurrentColor()));

  level.Start("def S BlockerBubble FakeColor c=Blue", rack);
  FakeColourAt(level, 5, 0).ChangeColor(BubbleColor::Random);
  EXPECT_TRUE(BubbleColorExtension::IsColor(FakeColourAt(level, 5, 0).CurrentColor()));
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
