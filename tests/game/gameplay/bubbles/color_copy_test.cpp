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

TEST(ColorCopy, SeveralTakeTheirColourOneAfterAnother) {
  PlayedLevel level("def C ColorCopyRandom", R"(
    2 2 1 1 3 3 4 4 2 2 1
     . . . C . C . . . .
    . . . . C . . . . . .)");
  std::vector<BubbleComponentColorCopy*> copies;
  for (auto [column, row] : {PlayedLevel::Place{3, 1}, {5, 1}, {4, 2}})
    copies.push_back(
        level.Field(column, row).CurrentBubble()->GetBubbleComponent<BubbleComponentColorCopy>());
  std::vector<double> opened, coloured;  // when each of them began and ended to change
  level.EachFrame = [&] {
    using States = BubbleComponentColorCopy::States;
    auto count = [&](auto&& fits) {
      return static_cast<std::size_t>(std::count_if(copies.begin(), copies.end(), fits));
    };
    while (opened.size() < count([](auto* c) { return c->CurrentState() >= States::ColorTransition; }))
      opened.push_back(Vexo::Time::GamePlay::Now());
    while (coloured.size() < count([](auto* c) { return c->CurrentState() == States::Colored; }))
      coloured.push_back(Vexo::Time::GamePlay::Now());
  };
  level.ShootColourTo(1, {4, 1});
  ASSERT_EQ(opened.size(), 3u);
  constexpr double delay = 0.15;  // seconds from one to the next
  EXPECT_NEAR(opened[1] - opened[0], delay, 0.02);
  EXPECT_NEAR(opened[2] - opened[0], 2 * delay, 0.02);
  // All three take the colour of the shot (1), and are removed with it and the two 1s above.
  EXPECT_EQ(level.DrawRack(), Rows("2 2 . . 3 3 4 4 2 2 1"))
      << "the turn must wait until all have opened, and then match them";
}

// A colour copy (C) sleeps without a colour until a shot settles beside it. Here, other code colours it red
// (1) before that, and later lets it sleep again.
TEST(ColorCopy, OtherCodeCanGiveItAColourAndTakeItAway) {
  const std::string top = "2 2 1 1 3 3 4 4 2 2 1\n";
  const std::string end = " . . . . 3 .\n. . . . . . . . 4 . .";
  PlayedLevel level("def C ColorCopyRandom", top + " . . . C" + end);
  auto& copy = *level.Field(3, 1).CurrentBubble()->GetBubbleComponent<BubbleComponentColorCopy>();
  copy.ChangeColor(BubbleColor::Red);
  level.ShootColourTo(4, {0, 1});
  EXPECT_EQ(copy.CurrentState(), BubbleComponentColorCopy::States::Colored);
  EXPECT_EQ(level.DrawRack(), Rows(top + "4 . . ColorCopyColor1" + end));
  copy.ChangeColor(BubbleColor::Random);
  EXPECT_EQ(level.DrawRack(), Rows(top + "4 . . C" + end));
  EXPECT_EQ(level.Field(3, 1).CurrentBubbleStatus(), BubbleStatus::Blocker);
  level.ShootColourTo(3, {4, 1});
  EXPECT_EQ(level.DrawRack(), Rows("2 2 1 1 . . 4 4 2 2 1\n4 . ." + (" ." + end)))
      << "a bubble that sleeps again must be able to open again";
}

// FakeColor shows the colour `c` on a bubble that may have none of its own, like this blocker (S).
TEST(FakeColor, TellsWhetherANewNeighbourHasTheColourThatItShows) {
  const std::string rack = R"(
    1 1 2 2 3 3 4 4 1 1 2
     . . . . S . . . . .
    . . . . 4 . . . . . .)";
  PlayedLevel level("def S BlockerBubble FakeColor c=Blue", rack,
                    {{"gameplay/bubbles/BlockerBubble.tree",
                      "BlockerBubble from=gameplay/Bubble\n  +Bubble\n  +BubbleComponentFakeColor\n"}});
  struct Listener : Engine::Tracked {
    void SameColour(RackHexField* field) {
      neighbours += "same colour in column " + std::to_string(field->Column()) + ' ';
    }
    void OtherColour(RackHexField* field) {
      neighbours += "other colour in column " + std::to_string(field->Column()) + ' ';
    }
    std::string neighbours;
  } listener;
  auto component = [&level]() -> BubbleComponentFakeColor& {
    return *level.Field(4, 1).CurrentBubble()->GetBubbleComponent<BubbleComponentFakeColor>();
  };
  component().OnNewNeighbourWithMatchingColorWasAdded().RegisterListener(
      Engine::Listen<&Listener::SameColour>(&listener));
  component().OnNewNeighbourWithNonMatchingColorWasAdded().RegisterListener(
      Engine::Listen<&Listener::OtherColour>(&listener));
  EXPECT_EQ(component().CurrentColor(), BubbleColor::Blue);
  level.ShootColourTo(2, {5, 1});
  level.ShootColourTo(1, {3, 1});
  level.ShootColourTo(2, {0, 1});  // far away
  EXPECT_EQ(listener.neighbours, "same colour in column 5 other colour in column 3 ");
  EXPECT_EQ(level.Field(4, 1).CurrentBubbleType(), BubbleType::BlockerBubble);

  component().ChangeColor(BubbleColor::Random);
  EXPECT_TRUE(BubbleColorExtension::IsColor(component().CurrentColor()));
  level.Start("def S BlockerBubble FakeColor", rack);
  EXPECT_TRUE(BubbleColorExtension::IsColor(component().CurrentColor()))
      << "without a colour in the level, a random one must be used";
}
}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
