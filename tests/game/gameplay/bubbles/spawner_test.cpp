#include "game/gameplay/bubbles/components/spawner.h"

#include "game/debug/rack_judge.h"
#include "game/gameplay/played_level.h"

namespace QIV::Gameplay::BubbleComponents {
namespace {

/// Writes every plain bubble as "o", as new ones have random colours.
std::string WithoutColours(std::string rack) {
  std::string shape;
  for (std::istringstream text(rack); std::getline(text, rack); shape += '\n') {
    std::istringstream fields(rack);
    for (std::string field; fields >> field;)
      shape += (field.size() == 1 && std::isdigit(field[0]) ? "o" : field) + ' ';
  }
  return shape;
}

/// The game's own spawner with other settings.
std::map<std::string, std::string> SpawnerWith(const std::string& settings) {
  return {{"gameplay/bubbles/Spawner.tree",
           "Spawner from=gameplay/Bubble\n  +Bubble\n  +BubbleComponentSpawner " + settings + "\n"}};
}

TEST(Spawner, SpawnsThreeBubblesEveryThirdTurn) {
  int spawnings = 0;
  PlayedLevel level("def S Spawner", R"(
    1 1 2 2 3 3 4 4 1 1 2
     3 3 4 4 1 1 2 2 3 3
    . . . . . S . . . . .)");
  auto& spawner = *level.Field(5, 2).CurrentBubble()->GetBubbleComponent<BubbleComponentSpawner>();
  spawner.OnNeedsAnimation.RegisterListener([&](AnimationRequest request) {
    if (request.event == BubbleEvent::OnSpawnerSpawns) ++spawnings;
  });
  const auto countPlainBubbles = [&] { return std::ranges::count(WithoutColours(level.DrawRack()), 'o'); };
  const auto bubblesAtStart = countPlainBubbles();

  // These shots match nothing.
  const std::pair<int, PlayedLevel::Place> shots[] = {{1, {0, 2}}, {4, {10, 2}}, {1, {1, 2}},
                                                      {4, {9, 2}}, {1, {0, 3}},  {4, {9, 3}}};
  for (int turn = 1; turn <= 6; ++turn) {
    SCOPED_TRACE(turn);
    const auto& [colour, place] = shots[turn - 1];
    level.ShootColourTo(colour, place);
    EXPECT_EQ(spawnings, turn / 3);
    // Later, shots may pop spawned bubbles, which have random colours.
    if (turn <= 3) {
      const int spawnedBubbles = turn == 3 ? 3 : 0;
      EXPECT_EQ(countPlainBubbles(), bubblesAtStart + turn + spawnedBubbles) << level.DrawRack();
    }
    EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  }
}

// In the drawings of the result, "o" is a plain bubble of any colour. Those at the left and right edges,
// below the top row, are the shots.
TEST(Spawner, SpawnsBubblesBesideItselfWhereTheyAreHeld) {
  struct Case {
    const char *name, *settings, *before, *after;
    int turns = 1;
  };
  const Case cases[] = {
      {"spawns beside itself, where other bubbles hold the new ones",
       "spawnerTurnAmount=1 spawnerSpawnRadius=2 spawnerAmountOfBubblesToSpawn=3",
       R"(
        1 1 2 2 3 3 4 4 1 1 2
         . . . . 1 2 . . . .
        . . . . 1 S 2 . . . .
         . . . . . 3 . . . .)",
       // Only one field beside the spawner was free. The other two new bubbles have replaced plain ones,
       // which the drawing can't show.
       R"(
        o o o o o o o o o o o
         o . . . o o . . . .
        . . . . o S o . . . .
         . . . . o o . . . .)"},
      {"never spawns", "spawnerTurnAmount=0",
       R"(
        1 1 2 2 3 3 4 4 1 1 2
         . . . . 1 2 . . . .
        . . . . . S . . . . .)",
       R"(
        o o o o o o o o o o o
         o . . . o o . . . o
        o . . . . S . . . . .)",
       3},
      {"spawns as many bubbles as the settings say, after a delay",
       "spawnerTurnAmount=1 spawnerSpawnRadius=2 spawnerAmountOfBubblesToSpawn=4 delayBeforeSpawning=0.5",
       R"(
        1 1 2 2 3 3 4 4 1 1 2
         . . . . 1 2 . . . .
        . . . . . S . . . . .
         . . . . . . . . . .)",
       R"(
        o o o o o o o o o o o
         o . . . o o . . . .
        . . . . o S o . . . .
         . . . . o o . . . .)"},
  };
  const PlayedLevel::Place shots[] = {{0, 1}, {9, 1}, {0, 2}};
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level("def S Spawner", c.before, SpawnerWith(c.settings));
    for (int turn = 0; turn < c.turns; ++turn) level.ShootColourTo(4, shots[turn]);
    level.world.Play(60);  // nothing may be spawned later
    EXPECT_EQ(WithoutColours(level.DrawRack()), WithoutColours(Rows(c.after)));
    EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  }
}

TEST(Spawner, HoldsTheNextShotDuringDelayBeforeSpawning) {
  const auto secondsOfTurn = [](const std::string& delay) {
    PlayedLevel level("def S Spawner", R"(
      1 1 2 2 3 3 4 4 1 1 2
       . . . . 1 2 . . . .
      . . . . . S . . . . .)",
                      SpawnerWith("spawnerTurnAmount=1 delayBeforeSpawning=" + delay));
    double seconds = 0;
    level.EachFrame = [&] { seconds += level.frame; };
    level.ShootColourTo(4, {0, 1});
    return seconds;
  };
  EXPECT_NEAR(secondsOfTurn("2") - secondsOfTurn("0"), 2, 0.1);
}

TEST(Spawner, SpawnsNothingAfterItWasDestroyed) {
  PlayedLevel level("def S Spawner", R"(
    1 1 2 2 3 3 4 4 1 1 2
     . . . . 1 2 . . . .
    . . . . . S . . . . .)",
                    SpawnerWith("spawnerTurnAmount=1 timeBetweenAnimationAndSpawn=5"));
  level.ShootColourTo(4, {0, 1});
  EXPECT_TRUE(level.Field(5, 2).DestroyBubble(/*triggerMatchedParticles=*/false));
  level.world.Play(400);  // far longer than the five seconds until it would have spawned
  EXPECT_EQ(Rows(level.DrawRack()), Rows(R"(
    1 1 2 2 3 3 4 4 1 1 2
     4 . . . 1 2 . . . .)"));
}

// The spawner hangs so low that its new bubbles need more rows.
TEST(Spawner, TheRackGrowsAndScrollsForSpawnedBubbles) {
  std::string rack;
  for (int i = 0; i < 7; ++i) rack += "1 1 2 2 3 3 4 4 1 1 2\n 3 3 4 4 1 1 2 2 3 3\n";
  PlayedLevel level("def S Spawner", rack + ". . . . . S . . . . .\n",
                    SpawnerWith("spawnerTurnAmount=1 spawnerSpawnRadius=3 spawnerAmountOfBubblesToSpawn=8"));
  const std::size_t fieldsAtStart = level.Service().Rack().Fields().size();
  const float heightAtStart = level.Field(0, 0).GetTransform().Position().y;
  for (int turn = 0; turn < 16; ++turn) level.ShootSomewhere(/*number=*/turn);
  EXPECT_GT(level.Service().Rack().Fields().size(), fieldsAtStart);
  EXPECT_GT(level.Field(0, 0).GetTransform().Position().y, heightAtStart) << "the rack must have scrolled up";
  EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
}

// C is the cover. In the drawings of the result, "o" is a plain bubble of any colour.
TEST(SpawnerUnderCover, FillsTheFieldsOfItsCoverWhenTheCoverIsDestroyed) {
  struct Case {
    const char *name, *cover, *before, *after;
    std::vector<PlayedLevel::Place> shots;  // if empty, the cover is blown up instead
    int colour = 3;
  };
  const Case cases[] = {
      {"popped by a match at its edge",
       "CoverBubbleR2Color3",
       R"(
        1 1 2 2 4 4 4 2 1 1 2
         . . . . 1 1 . . . 3
        . . . . . . . . . . .
         . . . . . C . . . .
        . . . . . . . . . . .
         . . . . 1 . . . . .)",
       R"(
        o o o o o o o o o o o
         . . . . o o . . . o
        . . . . . o o . . . .
         . . . . o o o . . .
        . . . . . o o . . . .
         . . . . o . . . . .)",
       {{3, 3}, {7, 3}}},
      {"a cover of nineteen fields",
       "CoverBubbleR3Color3",
       R"(
        1 1 2 2 4 4 4 2 1 1 2
         . . . . 1 1 . . . 3
        . . . . . . . . . . .
         . . . . . . . . . .
        . . . . . C . . . . .
         . . . . . . . . . .
        . . . . . . . . . . .)",
       R"(
        o o o o o o o o o o o
         . . . . o o . . . o
        . . . . o o o . . . .
         . . . o o o o . . .
        . . . o o o o o . . .
         . . . o o o o . . .
        . . . . o o o . . . .)",
       {{2, 4}, {8, 4}}},
      {"blown up",
       "CoverBubbleR2Color3",
       R"(
        1 1 2 2 4 4 4 2 1 1 2
         . . . . 1 1 . . . 3
        . . . . . . . . . . .
         . . . . . C . . . .
        . . . . . . . . . . .)",
       R"(
        o o o o o o o o o o o
         . . . . o o . . . o
        . . . . . o o . . . .
         . . . . o o o . . .
        . . . . . o o . . . .)",
       {}},
      {"falls with the bubbles that held it",
       "CoverBubbleR2Color3",
       R"(
        1 1 2 2 4 4 4 2 1 1 2
         . . . . 1 1 . . . 3
        . . . . . . . . . . .
         . . . . . C . . . .
        . . . . . . . . . . .)",
       R"(
        o o o o o o o o o o o
         . . . . . . . . . o)",
       {{3, 1}},
       1},
  };
  for (const Case& c : cases) {
    SCOPED_TRACE(c.name);
    PlayedLevel level(std::string("def C ") + c.cover, c.before);
    for (PlayedLevel::Place shot : c.shots) level.ShootColourTo(c.colour, shot);
    if (c.shots.empty()) {
      EXPECT_TRUE(level.Field(4, 3).DestroyBubble(/*triggerMatchedParticles=*/false));
      level.world.Step();
      level.EndTurnWithoutShot();
    }
    EXPECT_EQ(WithoutColours(level.DrawRack()), WithoutColours(Rows(c.after))) << level.DrawRack();
    EXPECT_TRUE(Debug::AllBubblesAreHeld(level.Service().Rack()));
  }
}

// The shot destroys the cover (D). Then new bubbles replace it and the plain ones in the six fields around it
// (coverRadius=2). But the animals must stay: a small one (N) at its right, and a big one (B) below it, which
// covers the fields with a "+". In the result, "o" is a plain bubble of any colour.
TEST(SpawnerUnderCover, ReplacesNoAnimalsBesideItsCover) {
  PlayedLevel level("def D WoodBubbleLevel1\ndef N AnimalBubbleR1\ndef B AnimalBubbleR2", R"(
    1 1 2 2 4 4 4 2 1 1 2
     . . . . 1 1 . . . 3
    . . . . . D N . . . .
     . . . . . . . . . .
    . . . . . B . . . . .
     . . . . . . . . . .)",
                    {{"gameplay/bubbles/WoodBubbleLevel1.tree", R"(Wood from=gameplay/bubbles/WoodBubbleLevel4
  +BubbleComponentFragileNeighbour maxHealth=1
  +BubbleComponentSpawnerUnderCover coverRadius=2
)"}});
  level.ShootColourTo(3, /*left of the cover*/ {4, 2});
  EXPECT_EQ(WithoutColours(level.DrawRack()), WithoutColours(Rows(R"(
    o o o o o o o o o o o
     . . . . o o . . . o
    . . . . o o N . . . .
     . . . . + + . . . .
    . . . . + B + . . . .
     . . . . + + . . . .)")));
}

}  // namespace
}  // namespace QIV::Gameplay::BubbleComponents
