#include "game/gameplay/bubbles/components/big_bubble.h"

#include "engine/scene/content_check.h"
#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

/// Blows up what lies in a field, as an effect of a shot does, and plays the turn.
void Blast(PlayedLevel& level, int column, int row) {
  EXPECT_TRUE(level.Field(column, row).DestroyBubble(/*triggerMatchedParticles=*/false));
  level.Service().Rack().EndTurnAfterSacrifice();
  level.PlayUntilReady();
}

TEST(BigBubble, LeavesAllItsFieldsWhateverTakesItAway) {
  struct Case {
    const char *name, *definition, *before, *after;
    PlayedLevel::Place shot;
    PlayedLevel::Place blast{-1, -1};
  };
  const Case cases[] = {
      {"a bubble of seven fields falls with the bubbles that held it",
       "def A AnimalBubbleR2",
       R"(
        1 1 2 2 4 4 4 3 1 1 2
         . . . . 3 3 . . . .
        . . . . . . . . . . .
         . . . . . A . . . .
        . . . . . . . . . . .)",
       R"(
        1 1 2 2 4 4 4 3 1 1 2)",
       {3, 1}},
      {"a bubble of nineteen fields",
       "def A AnimalBubbleR3",
       R"(
        1 1 2 2 4 4 4 3 1 1 2
         . . . . 3 3 . . . .
        . . . . . . . . . . .
         . . . . . . . . . .
        . . . . . A . . . . .
         . . . . . . . . . .
        . . . . . . . . . . .)",
       R"(
        1 1 2 2 4 4 4 3 1 1 2)",
       {3, 1}},
      {"a triangle, tip up",
       "def A TriangleBubblePointyTop",
       R"(
        1 1 2 2 4 4 4 3 1 1 2
         . . . . 3 3 . . . .
        . . . . . A . . . . .
         . . . . . . . . . .)",
       R"(
        1 1 2 2 4 4 4 3 1 1 2)",
       {3, 1}},
      {"a triangle, tip down",
       "def A TriangleBubbleFlatTop",
       R"(
        1 1 2 2 4 4 4 3 1 1 2
         . . . . 3 3 . . . .
        . . . . . . . . . . .
         . . . . . A . . . .)",
       R"(
        1 1 2 2 4 4 4 3 1 1 2)",
       {3, 1}},
      {"blown up through one of its parts",
       "def A AnimalBubbleR2",
       R"(
        1 1 2 2 4 4 4 3 1 1 2
         . . . . 3 3 . . . .
        . . . . . . . . . . .
         . . . . . A . . . .
        . . . . . . . . . . .
         . . . . 1 . . . . .)",
       R"(
        1 1 2 2 4 4 4 3 1 1 2
        . . . . 3 3 . . . .)",
       {},
       {4, 3}},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(c.definition, c.before);
    if (c.blast.row < 0)
      level.ShootColourTo(3, c.shot);
    else
      Blast(level, c.blast.column, c.blast.row);
    EXPECT_EQ(level.DrawRack(), Rows(c.after));
    EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  }
}

// The drawing shows "+" for each field that a big bubble covers, apart from the one where it was placed.
TEST(BigBubble, CoversTheFieldsOfItsShape) {
  PlayedLevel level("def A AnimalBubbleR2\ndef B TriangleBubblePointyTop\ndef C TriangleBubbleFlatTop", R"(
    1 1 2 2 4 4 4 3 1 1 2
     . . . . 1 . . 1 . 1
    . A . . B . . . . . .
     . . . . . . . . C .)");
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    1 1 2 2 4 4 4 3 1 1 2
    + + . . 1 . . 1 . 1
    + A + . B . . . + + .
    + + . + + . . . C .)"));
}

// The game's cover hides bubbles. This one hides none, so that the fields show what has left.
const std::pair<const std::string, std::string> coverWithoutContent{
    "gameplay/bubbles/CoverBubbleR2Random.tree",
    R"(Cover from=gameplay/Bubble
  +ColoredBubble highlightType=R2 graphics=Graphics
  +BubbleComponentBigBubble bubbleRadius=2
  Graphics
    +BubbleGraphics
      graphicsPerColor Random=. Red=. Blue=. Green=. Yellow=.
)"};

// The big green bubble is drawn as C, with a "+" in each other field that it covers.
TEST(BigBubble, CountsAsOneBubbleInAMatchHoweverManyFieldsItCovers) {
  PlayedLevel level("def C CoverBubbleR2Color3", R"(
    1 1 2 2 4 4 4 2 1 1 2
     . . . . 1 1 . . . 3
    . . . . . . . . . . .
     . . . . . C . . . .
    . . . . . . . . . . .
     . . . . 1 . . . . .)",
                    {coverWithoutContent});
  auto* coveredField = dynamic_cast<IColoredBubble*>(level.Field(4, 3).CurrentBubble());
  ASSERT_TRUE(coveredField) << "each covered field must have the big bubble's colour";
  EXPECT_EQ(coveredField->Color(), BubbleColor::Green);

  // With a first green bubble (3) there are only two, with a second one on the other side there are three.
  level.ShootColourTo(3, {3, 3});
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    1 1 2 2 4 4 4 2 1 1 2
    . . . . 1 1 . . . 3
    . . . . . + + . . . .
    . . . 3 + C + . . .
    . . . . . + + . . . .
    . . . . 1 . . . . .)"));
  level.ShootColourTo(3, {7, 3});  // all three pop, and the red bubble (1) that hung on the big one drops
  EXPECT_EQ(level.DrawRack(), Rows(R"(
    1 1 2 2 4 4 4 2 1 1 2
    . . . . 1 1 . . . 3)"));
}
TEST(FootprintCheck, RefusesATemplateWithAnotherSizeThanItsKindOfBubble) {
  Engine::TestWorld world;
  Engine::Bundle& bundle = Engine::Assets::AddText(
      {{"AnimalBubbleR2.tree",
        "AnimalBubbleR2 +Bubble highlightType=R2 +BubbleComponentBigBubble bubbleRadius=2\n"},
       {"AnimalBubbleR3.tree",
        "AnimalBubbleR3 +Bubble highlightType=R2 +BubbleComponentBigBubble bubbleRadius=2\n"}});
  std::vector<std::string> mistakes;
  Engine::ContentCheck::Run(bundle, [&](const std::string& mistake) { mistakes.push_back(mistake); });
  EXPECT_EQ(mistakes,
            (std::vector<std::string>{
                "AnimalBubbleR3.tree:1: AnimalBubbleR3: highlightType must be R3 for this kind of bubble",
                "AnimalBubbleR3.tree:1: AnimalBubbleR3: bubbleRadius must be 3 for this kind of bubble"}));
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
