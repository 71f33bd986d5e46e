#include "game/gameplay/rack/rack.h"

#include <set>

#include "engine/base/memory.h"
#include "engine/base/random.h"
#include "game/debug/rack_judge.h"
#include "game/gameplay/level_for_tests.h"
#include "game/gameplay/played_level.h"
#include "game/gameplay/rack/hex_circle.h"
#include "game/gameplay/rack/placement.h"

namespace QIV::Gameplay {
namespace {

using HexOrientation::AllDirections, HexOrientation::Direction;

/// Expects that nothing hangs in the air, and that each group has the size that a flood fill finds.
void ExpectConsistentRack(const LevelForTests& level) {
  ASSERT_TRUE(Debug::AllBubblesAreHeld(*level.rack)) << level.DrawRack();
  for (const RackHexField* start : level.rack->Fields()) {
    if (!start->CurrentBubble()) continue;
    std::vector<const RackHexField*> group{start};
    for (std::size_t i = 0; i < group.size(); ++i)
      for (Direction d : AllDirections)
        if (const RackHexField* n = group[i]->Neighbour(d);
            n && n->CurrentBubble() && n->CurrentBubbleType() == start->CurrentBubbleType() &&
            std::find(group.begin(), group.end(), n) == group.end())
          group.push_back(n);
    ASSERT_EQ(level.rack->Clusters().GetClusterSize(start->ClusterID()), static_cast<int>(group.size()))
        << start->Column() << "," << start->Row() << ": " << level.DrawRack();
  }
}

Engine::Vec3 Beside(const RackHexField& f, Direction d) {
  return f.GetTransform().Position() + Engine::Vec3(HexOrientation::ToVector2(d), 0) * 0.9f;
}

// DrawRack separates the rows by "/".
TEST(Rack, PopsThreeMatchingBubblesAndDropsThoseThatHungOnThem) {
  LevelForTests level;
  level.Start({"22222222222", " 3311332222", "4......4444", " 4.......4."});
  struct MatchListener : Engine::Tracked {
    int matchedBubbles = 0;
    void Matched(BubbleType, int size) { matchedBubbles = size; }
  } listener;
  level.rack->OnBubblesMatched().RegisterListener(Engine::Listen<&MatchListener::Matched>(&listener));
  RackHexField& hit = *level.rack->Item(2, 1);
  level.ShootAtField(BubbleType::Color1, hit, Beside(hit, Direction::DownRight));
  EXPECT_EQ(level.DrawRack(), "22222222222/33..332222/4......4444/4.......4");
  EXPECT_EQ(listener.matchedBubbles, 3);
  EXPECT_EQ(level.combo, 1);
  EXPECT_EQ(level.turn, 1);
  // The 3s carry the 4s on the left: popping them lets these fall.
  RackHexField& left = *level.rack->Item(1, 1);
  level.ShootAtField(BubbleType::Color3, left, Beside(left, Direction::DownRight));
  EXPECT_EQ(level.DrawRack(), "22222222222/....332222/.......4444/........4");
  RackHexField& far = *level.rack->Item(8, 3);
  level.ShootAtField(BubbleType::Color1, far, Beside(far, Direction::DownLeft));
  EXPECT_EQ(level.combo, 0) << "a miss must reset the combo";
  ExpectConsistentRack(level);
}

TEST(Rack, PlacesAShotOnTheSideThatItTouchesOrBetweenTwoSidesWhereItFlies) {
  LevelForTests level;
  level.Start({"11111111111", " ....1....."});
  const RackHexField& hit = *level.rack->Item(4, 1);
  const auto directionOf = [](float degrees) {
    return Engine::Vec2(std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees)));
  };
  const struct {
    const char* name;
    float touch, flight;  // degrees clockwise from up; the touch as seen from the bubble that is hit
    Direction place;
  } cases[] = {{"low on the left", 200, 40, Direction::DownLeft},
               {"just left of its lowest point, to the left", 185, -40, Direction::DownLeft},
               {"just left of its lowest point, to the right", 185, 40, Direction::DownRight},
               {"just right of its lowest point, to the left", 175, -40, Direction::DownLeft},
               {"below its right side", 135, 0, Direction::DownRight},
               {"below its right side, but nearly past it", 125, 0, Direction::Right}};
  for (const auto& c : cases) {
    const Engine::Vec3 from = hit.GetTransform().Position() + Engine::Vec3(directionOf(c.touch), 0) * 0.9f;
    EXPECT_EQ(FieldForShot(*level.rack, from, &hit, directionOf(c.flight)), hit.Neighbour(c.place)) << c.name;
  }
}

// The lowest bubble is destroyed, so the rack scrolls. Then a new one appears in the same field.
TEST(Rack, EndsTheTurnEvenIfABubbleIsSpawnedWhileItBeginsToScroll) {
  LevelForTests level;
  std::vector<std::string> rows;
  for (int row = 0; row < 15; ++row) rows.push_back(row % 2 ? "2........." : "3..........");
  level.Start(rows);
  RackHexField& lowest = *level.rack->Item(0, 14);
  lowest.DestroyBubble(/*triggerMatchedParticles=*/false);
  level.rack->EndTurnAfterSacrifice();
  for (int frame = 0; frame < 60 && !level.rack->RackIsMoving(); ++frame) level.world.Step();
  ASSERT_TRUE(level.rack->RackIsMoving());
  const Engine::Vec3 place = lowest.GetTransform().Position();
  level.rack->AssignNewBubble(&lowest, level.pool->GetBubble(BubbleType::Color1, place).bubble,
                              SpawningState::Spawned);
  level.world.Play(1);
  EXPECT_TRUE(level.rack->IsReadyForNextMove()) << level.rack->DescribeWaits();
}

// Plays 40 random racks with shots and blasts. After each turn, a flood fill checks which bubbles the rack
// should hold, and which groups of equal bubbles it should know.
TEST(Rack, DropsExactlyTheBubblesThatNothingHolds) {
  LevelForTests level;
  Engine::Random& random = Engine::Random::Visuals();
  random.Seed(7);
  Debug::DropJudge judge;
  for (int seed = 0; seed < 40; ++seed) {
    Engine::Random::Gameplay().Seed(seed);
    level.Start({"???????????", " ??????????", "???????????", " ????#?????", "???????????", " ??????????",
                 "?????.?????", " ??????????", "??.????.???", " ??..???.??", "??...??...?", " ?.........?"});
    ExpectConsistentRack(level);
    for (int turn = 0; turn < 60; ++turn) {
      judge.Watch(*level.rack);
      std::vector<RackHexField*> occupied;
      for (RackHexField* f : level.rack->Fields())
        if (f->CurrentBubble()) occupied.push_back(f);
      if (occupied.size() < 5) break;
      RackHexField& f = *occupied[static_cast<std::size_t>(random.Int(0, static_cast<int>(occupied.size())))];
      if (turn % 3 == 2) {  // a blast in the middle of a turn
        for (RackHexField& g : HexCircle::Filled(f, 2)) g.DestroyBubble(/*triggerMatchedParticles=*/false);
        level.rack->EndTurnAfterSacrifice();
        level.PlayUntilReady();
      } else {
        const auto d = AllDirections[static_cast<std::size_t>(random.Int(0, 6))];
        level.ShootAtField(static_cast<BubbleType>(random.Int(1, 5)), f, Beside(f, d));
      }
      ASSERT_NO_FATAL_FAILURE(ExpectConsistentRack(level)) << "seed " << seed << " turn " << turn;
      ASSERT_EQ(judge.WrongDrops(), 0) << "seed " << seed << " turn " << turn;
    }
    level.End();
  }
}

TEST(Rack, OffersRandomColoursFromItsBubblesButNotTheExcludedOne) {
  LevelForTests level;
  level.Start({"11122233344"});
  std::set<BubbleType> offered;
  for (int draw = 0; draw < 200; ++draw)
    offered.insert(level.rack->GetRandomAvailableBubbleType(/*exclude=*/BubbleColor::Blue));
  EXPECT_EQ(offered, (std::set{BubbleType::Color1, BubbleType::Color3, BubbleType::Color4}));
}

// DropJudge is a check for robots that play the game.
TEST(DropJudge, CountsABubbleThatDropsAlthoughItIsHeld) {
  LevelForTests level;
  level.Start({"22222222222", " 3311332222", "4......4444"});
  Debug::DropJudge judge;
  judge.Watch(*level.rack);
  level.rack->Item(0, 2)->Drop(ExecutedTurnAction::Match);
  EXPECT_EQ(judge.WrongDrops(), 1);
}

// "?" is a bubble of a random colour, and "o" one in oil.
TEST(Rack, DrawsRandomColoursByTheSeedAndWithoutGroupsOfSeven) {
  LevelForTests level;
  for (const std::string row : {"???????????", "?o??oo?o??o"}) {
    SCOPED_TRACE(row);
    std::vector<std::string> rows;
    for (int i = 0; i < 12; ++i) rows.push_back(i % 2 ? row.substr(1) : row);
    std::string first;
    for (int seed : {1, 2, 3, 4, 1}) {
      Engine::Random::Gameplay().Seed(seed);
      level.Start(rows);
      for (RackHexField* f : level.rack->Fields())
        if (f->CurrentBubble()) {
          ASSERT_LT(level.rack->Clusters().GetClusterSize(f->ClusterID()), 7);
        }
      if (first.empty()) first = level.DrawRack();
      EXPECT_EQ(level.DrawRack() == first, seed == 1);
      level.End();
    }
  }
}

// The level has 84 bubbles (?) of random colours. A chain is a group of equal neighbours.
// `chainProbabilities` gives the weight of each size, and `maxChainCounts` the most groups of a size.
TEST(Rack, MakesOnlyGroupsOfTheSizesThatTheLevelAllows) {
  const std::string row = "? ? ? ? ? ? ? ? ? ? ?\n ? ? ? ? ? ? ? ? ? ?\n", rack = row + row + row + row;
  struct {
    const char* statements;
    int largestGroup, maxGroupsOfThatSize;
  } cases[] = {{"chainProbabilities 1=1", 1, 84},
               {"chainProbabilities 1=1 2=1000", 2, 42},
               {"chainProbabilities 1=1 2=1000\nmaxChainCounts 2=5", 2, 5}};
  PlayedLevel level("", rack);
  for (auto& c : cases) {
    SCOPED_TRACE(c.statements);
    level.Start(c.statements, rack);
    std::map<int, int> bubblesByGroupSize;
    for (const RackHexField* f : level.Service().Rack().Fields())
      if (f->CurrentBubble())
        ++bubblesByGroupSize[level.Service().Rack().Clusters().GetClusterSize(f->ClusterID())];
    EXPECT_EQ(bubblesByGroupSize.rbegin()->first, c.largestGroup);
    EXPECT_LE(bubblesByGroupSize[c.largestGroup] / c.largestGroup, c.maxGroupsOfThatSize);
  }
}

TEST(Rack, PlaysWithoutAllocating) {
  LevelForTests level;
  const auto countAllocationsInLevel = [&] {
    Engine::Random::Gameplay().Seed(3);
    Engine::Random::Visuals().Seed(3);  // decides how long bubbles fall
    level.Start({"11223344112", " 2233441122", "33441122334", " 4411223344"});
    const auto before = Engine::Memory::Allocations();
    for (int i = 0; i < 20; ++i) {
      RackHexField& f = *level.rack->Item(i % 10, level.rack->LowestNotEmptyRow());
      RackHexField& hit = f.CurrentBubble() ? f : *level.rack->Item(5, 0);
      level.ShootAtField(static_cast<BubbleType>(1 + i % 4), hit, Beside(hit, Direction::DownLeft));
    }
    const auto allocated = Engine::Memory::Allocations() - before;
    level.End();
    return allocated;
  };
  countAllocationsInLevel(), countAllocationsInLevel();  // fills the pools
  EXPECT_EQ(std::min({countAllocationsInLevel(), countAllocationsInLevel(), countAllocationsInLevel()}), 0u)
      << "at least one of three levels must allocate nothing; in the others, threads of other tests may";
}

// Each place has an index: 0 for the centre, 1 to 6 clockwise around it from the left, then the next ring.
// Places outside the rack are skipped.
TEST(HexCircle, VisitsTheFieldsClockwiseAndCanSelectRandomOnes) {
  LevelForTests level;
  level.Start({"11111111111", " 1111111111", "11111111111", " ..11......", "11111111111"});
  auto visitedIndices = [&](HexCircle circle) {
    std::vector<int> indices;
    while (circle.MoveToNextField()) indices.push_back(circle.IndexOfCurrent());
    return indices;
  };
  RackHexField &middle = *level.rack->Item(5, 4), &corner = *level.rack->Item(0, 0);
  // Of the outer ring (7 to 18), every second side comes first, and then the fields between them.
  EXPECT_EQ(visitedIndices(HexCircle::Filled(middle, 3)),
            (std::vector{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 11, 12, 13, 15, 16, 17, 18, 10, 14}));
  EXPECT_EQ(visitedIndices(HexCircle::Ring(corner, 2)), (std::vector{4, 5}))
      << "the upper left corner has neighbours only on the right and the lower right";
  // Two neighbours are occupied, both in the middle's own row.
  EXPECT_EQ(HexCircle::Ring(middle, 2).SelectRandomFieldsInRange(3, /*occupiedField=*/true), 2);
  HexCircle around = HexCircle::Ring(middle, 2);
  EXPECT_FALSE(around.MoveToNextSelectedRandomField())
      << "fields that another HexCircle has selected must not be visited";
  ASSERT_EQ(around.SelectRandomFieldsInRange(3, /*occupiedField=*/true), 2);
  std::vector<int> selected;
  while (around.MoveToNextSelectedRandomField()) selected.push_back(around.IndexOfCurrent());
  EXPECT_EQ(selected, (std::vector{1, 4})) << "the occupied fields are on the left (1) and the right (4)";
}

// Compares each ring with the fields that a flood fill finds in the same number of steps.
TEST(HexCircle, VisitsEachFieldAtItsDistanceOnceAroundAnyCentre) {
  LevelForTests level;
  level.Start({"11111111111", " 1111111111", "11111111111", " 1111111111"});
  for (RackHexField* center : level.rack->Fields()) {
    std::vector<RackHexField*> reached{center};  // by the flood fill, ring by ring
    std::size_t ringStart = 0;
    for (int radius = 2; radius <= 5; ++radius) {
      const std::size_t end = reached.size();
      for (std::size_t i = ringStart; i < end; ++i)
        for (Direction d : AllDirections)
          if (RackHexField* n = reached[i]->Neighbour(d);
              n && std::find(reached.begin(), reached.end(), n) == reached.end())
            reached.push_back(n);
      ringStart = end;
      std::vector<RackHexField*> walked;
      for (RackHexField& field : HexCircle::Ring(*center, radius)) walked.push_back(&field);
      EXPECT_TRUE(std::is_permutation(walked.begin(), walked.end(),
                                      reached.begin() + static_cast<std::ptrdiff_t>(ringStart),
                                      reached.end()))
          << "radius " << radius << " around column " << center->Column() << " of row " << center->Row();
    }
    // The inner loop uses a second circle, which must not disturb the outer one.
    std::size_t visits = 0;
    for (RackHexField& field : HexCircle::Filled(*center, 1'000'000))
      for (RackHexField& same : HexCircle::Filled(field, 1)) visits += &same == &field;
    EXPECT_EQ(visits, level.rack->Fields().size())
        << "a circle larger than the rack must visit each field once";
  }
}

// Searches for a connection to the top end at a row whose bubbles are usually all connected to it already.
// The first shot settles in this row, but hangs only on the yellow bubbles (4) below it. The second one pops
// these.
TEST(Rack, DropsABubbleInTheRowConnectedToTopWhenItsOnlyNeighboursPop) {
  LevelForTests level;
  level.Start({"22222222222", " ....33....", "....333....", " ..444.1..."});
  RackHexField& leftmostYellow = *level.rack->Item(2, 3);
  level.ShootAtField(BubbleType::Color1, leftmostYellow, Beside(leftmostYellow, Direction::UpLeft));
  ASSERT_EQ(level.DrawRack(), "22222222222/....33..../..1.333..../..444.1");
  level.ShootAtField(BubbleType::Color4, leftmostYellow, Beside(leftmostYellow, Direction::DownRight));
  EXPECT_EQ(level.DrawRack(), "22222222222/....33..../....333..../......1");
}

}  // namespace
}  // namespace QIV::Gameplay
