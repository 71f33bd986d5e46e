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

// A bubble has six sides, each 60 degrees wide. Clockwise from straight up, Right ends at 120 degrees,
// DownRight at 180, and DownLeft at 240. A shot that touches the bubble near such a corner goes to the side
// that it flies to.
TEST(Rack, PlacesAShotOnTheSideThatItTouchesButNearACornerOnTheSideThatItFliesTo) {
  LevelForTests level;
  level.Start({"11111111111", " ....1....."});
  const RackHexField& hit = *level.rack->Item(4, 1);
  const auto directionOf = [](float degrees) {
    return Engine::Vec2(std::sin(glm::radians(degrees)), std::cos(glm::radians(degrees)));
  };
  const struct {
    const char* name;
    float touch, flight;  // degrees clockwise from straight up; the touch as seen from the bubble that is hit
    Direction expectedSide;
  } cases[] = {{"well within DownLeft", 200, 40, Direction::DownLeft},
               {"near the lowest corner, flying to the left", 185, -40, Direction::DownLeft},
               {"near the lowest corner, flying to the right", 185, 40, Direction::DownRight},
               {"on the other side of the lowest corner, flying to the left", 175, -40, Direction::DownLeft},
               {"well within DownRight, flying up", 135, 0, Direction::DownRight},
               {"near the corner between DownRight and Right, flying up", 125, 0, Direction::Right}};
  for (const auto& c : cases) {
    const Engine::Vec3 from = hit.GetTransform().Position() + Engine::Vec3(directionOf(c.touch), 0) * 0.9f;
    EXPECT_EQ(FieldForShot(*level.rack, from, &hit, directionOf(c.flight)), hit.Neighbour(c.expectedSide))
        << c.name;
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

TEST(Rack, AlreadyMovesWhenItReportsThat) {
  LevelForTests level;
  struct Listener : Engine::Tracked {
    const Rack* rack = nullptr;
    std::vector<bool> answers;
    void AskRack() { answers.push_back(rack->RackIsMoving()); }
  } listener;
  listener.rack = level.rack;
  level.rack->OnRackMoves.RegisterListener(Engine::Listen<&Listener::AskRack>(&listener));
  level.Start(std::vector<std::string>(15, "2........."));
  EXPECT_EQ(listener.answers, std::vector{true});
}

// Plays 40 racks of random bubbles (?) and a blocker (#) with shots and blasts. After each turn,
// ExpectConsistentRack checks that no bubble hangs on nothing, and that the rack knows all groups of equal
// bubbles. DropJudge counts the bubbles that have dropped by mistake.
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

// Ring 1 is only the centre field, ring 2 its six neighbours, and ring 3 the twelve fields around these. The
// fields have numbers: 0 is the centre, 1 to 6 are its neighbours, clockwise from the left, and 7 to 18 are
// ring 3 in the same way. The order of the visits must stay, as it decides how wheels turn.
TEST(HexCircle, VisitsRingAfterRingButOnlyFieldsOfTheRack) {
  LevelForTests level;
  level.Start({"11111111111", " 1111111111", "11111111111", " 1111111111", "11111111111"});
  const auto visitedNumbers = [](HexCircle circle) {
    std::vector<int> numbers;
    while (circle.MoveToNextField()) numbers.push_back(circle.IndexOfCurrent());
    return numbers;
  };
  RackHexField &middle = *level.rack->Item(5, 4), &upperLeftCorner = *level.rack->Item(0, 0);
  const std::vector centreAndNeighbours{0, 1, 2, 3, 4, 5, 6};
  // Ring 3 is a hexagon with sides of three fields. First comes every second side, then what is left between.
  const std::vector ring3{7, 8, 9, 11, 12, 13, 15, 16, 17, /*between the sides:*/ 18, 10, 14};
  std::vector<int> expected = centreAndNeighbours;
  expected.insert(expected.end(), ring3.begin(), ring3.end());
  EXPECT_EQ(visitedNumbers(HexCircle::Filled(middle, 3)), expected);

  constexpr int right = 4, lowerRight = 5;
  EXPECT_EQ(visitedNumbers(HexCircle::Ring(upperLeftCorner, 2)), (std::vector{right, lowerRight}));
}

// A circle can select random fields, which it then visits in its usual order: clockwise from the left. A
// second circle around the same field must not visit them.
TEST(HexCircle, OnlyTheCircleThatHasSelectedRandomFieldsVisitsThem) {
  LevelForTests level;
  level.Start({"11111111111", " 1111111111", "11111111111", " 111....111", "11111111111"});
  // Of the centre's neighbours, only the left and the right one are occupied.
  RackHexField& centre = *level.rack->Item(5, 4);
  const std::vector occupiedNeighbours{level.rack->Item(4, 4), level.rack->Item(6, 4)};
  constexpr int ringOfNeighbours = 2;
  HexCircle circle = HexCircle::Ring(centre, ringOfNeighbours),
            other = HexCircle::Ring(centre, ringOfNeighbours);

  EXPECT_EQ(circle.SelectRandomFieldsInRange(/*amountOfFields=*/3, /*occupiedField=*/true), 2)
      << "only two neighbours are occupied";
  EXPECT_FALSE(other.MoveToNextSelectedRandomField());
  std::vector<RackHexField*> selected;
  while (circle.MoveToNextSelectedRandomField()) selected.push_back(&circle.Current());
  EXPECT_EQ(selected, occupiedNeighbours);
}

// A flood fill from the centre finds the fields that are 1, 2, 3 and 4 steps away. Ring 1 is the centre
// itself, so the fields one step away are ring 2.
TEST(HexCircle, VisitsTheFieldsOfEachRingOnceAroundAnyCentre) {
  LevelForTests level;
  level.Start({"11111111111", " 1111111111", "11111111111", " 1111111111"});
  for (RackHexField* centre : level.rack->Fields()) {
    std::vector<RackHexField*> reached{centre};
    std::size_t startOfLastStep = 0;  // in `reached`
    for (int steps = 1; steps <= 4; ++steps) {
      const std::size_t end = reached.size();
      for (std::size_t i = startOfLastStep; i < end; ++i)
        for (Direction d : AllDirections)
          if (RackHexField* n = reached[i]->Neighbour(d);
              n && std::find(reached.begin(), reached.end(), n) == reached.end())
            reached.push_back(n);
      startOfLastStep = end;
      const std::set<RackHexField*> expected(reached.begin() + static_cast<std::ptrdiff_t>(end),
                                             reached.end());

      std::multiset<RackHexField*> visited;
      for (RackHexField& field : HexCircle::Ring(*centre, /*radius=*/steps + 1)) visited.insert(&field);
      EXPECT_TRUE(std::ranges::equal(visited, expected))
          << steps << " steps from column " << centre->Column() << " of row " << centre->Row();
    }
  }
}

// The first circle is far larger than the rack. Circles reuse the memory of earlier ones, so the second one
// must not disturb it.
TEST(HexCircle, VisitsEachFieldOnceEvenWithASecondCircleInItsLoop) {
  LevelForTests level;
  level.Start({"11111111111", " 1111111111", "11111111111", " 1111111111"});
  for (RackHexField* centre : level.rack->Fields()) {
    std::size_t visits = 0, visitsOfSecondCircle = 0;
    for (RackHexField& field : HexCircle::Filled(*centre, /*radius=*/1'000'000)) {
      ++visits;
      for (RackHexField& onlyField : HexCircle::Filled(field, /*radius=*/1)) {  // only its centre
        ++visitsOfSecondCircle;
        EXPECT_EQ(&onlyField, &field);
      }
    }
    EXPECT_EQ(visits, level.rack->Fields().size());
    EXPECT_EQ(visitsOfSecondCircle, visits);
  }
}

// A red bubble (1) settles above the 4s, and touches nothing else. When the 4s pop, it must drop, although
// the rack treats its row like the top row: the three 3s there are held from above.
TEST(Rack, DropsABubbleThatHungOnlyOnPoppedOnesBelowIt) {
  LevelForTests level;
  level.Start({"22222222222", " ....33....", "....333....", " ..444.2..."});
  ASSERT_EQ(level.rack->UpWardsAnchorProxyRow(), 2) << "the row of the three 3s must count like the top row";
  RackHexField& leftmost4 = *level.rack->Item(2, 3);
  level.ShootAtField(BubbleType::Color1, leftmost4, Beside(leftmost4, Direction::UpLeft));
  ASSERT_EQ(level.DrawRack(), "22222222222/....33..../..1.333..../..444.2");
  level.ShootAtField(BubbleType::Color4, leftmost4, Beside(leftmost4, Direction::DownRight));  // pops the 4s
  EXPECT_EQ(level.DrawRack(), "22222222222/....33..../....333..../......2");
}

}  // namespace
}  // namespace QIV::Gameplay
