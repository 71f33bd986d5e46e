#include "game/util/probability_range.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "engine/base/memory.h"
#include "engine/describe/description.h"

namespace Vexo {
namespace {

using Engine::Random;
using testing::ElementsAre;

/// Elements 0, 1, 2 … with these weights.
ProbabilityRange<int> RangeWithWeights(std::initializer_list<int> weights) {
  std::vector<ProbabilityRangeElement<int>> elements;
  for (int weight : weights) elements.push_back({static_cast<int>(elements.size()), weight, true});
  return ProbabilityRange<int>(std::move(elements));
}
std::vector<int> Weights(const ProbabilityRange<int>& range) {
  std::vector<int> weights;
  for (auto& element : range.RangeElements()) weights.push_back(element.CurrentProbability());
  return weights;
}

TEST(ProbabilityRange, WeightTakenFromOneElementIsSharedAmongTheOthers) {
  struct {
    std::initializer_list<int> weights;
    int reduction;  // what to take from the first element
    std::vector<int> after;
  } cases[] = {
      {{100, 100, 100}, 30, {70, 115, 115}},
      {{100, 100, 100, 100}, 50, {50, 116, 116, 116}},
      {{25, 25, 25, 25}, 300, {1, 33, 33, 33}},  // at least 1 must remain
      {{50, 10, 0}, -30, {80, 0, 0}},            // takes from the others, but not below 0
      {{0, 5, 5}, 300, {1, 5, 5}},               // gets the 1 that must remain, and has nothing to share
      {{100}, 30, {70}},                         // there are no others
  };
  for (auto& c : cases) {
    SCOPED_TRACE(c.reduction);
    auto range = RangeWithWeights(c.weights);
    range.ChangeProbabilityForElementsInRelation(/*element=*/0, c.reduction);
    EXPECT_EQ(Weights(range), c.after);
  }
}

TEST(ProbabilityRange, DrawsEachElementAsOftenAsItsWeightSays) {
  auto range = RangeWithWeights({100, 0, 50});
  constexpr int draws = 30'000, totalWeight = 100 + 50;
  int timesDrawn[3] = {};
  for (int i = 0; i < draws; ++i) ++timesDrawn[range.GetRandomElement(Random::Gameplay())];
  EXPECT_NEAR(timesDrawn[0], draws * 100 / totalWeight, 400);
  EXPECT_EQ(timesDrawn[1], 0);
}

TEST(ProbabilityRange, OnlyElementsWithAWeightAreAvailable) {
  auto range = RangeWithWeights({100, 0, 50});
  range.ChangeProbabilityForElement(/*probability=*/0, [](int element) { return element != 1; });
  EXPECT_FALSE(range.ElementsAvailable()) << "now all three weights are 0";
  range.AddProbabilityForElement(/*probability=*/1, /*element=*/1);
  EXPECT_TRUE(range.ElementsAvailable());
  EXPECT_EQ(range.GetRandomElement(Random::Gameplay()), 1);
}

TEST(ProbabilityRange, OnlyAddingWeightToAMissingElementThrows) {
  auto range = RangeWithWeights({100});
  constexpr int missingElement = 7;
  EXPECT_THROW(range.AddProbabilityForElement(/*probability=*/1, missingElement), GCFree::KeyNotFound);
  range.ChangeProbabilityForElement(/*probability=*/1, missingElement);
  EXPECT_THAT(Weights(range), ElementsAre(100));
}

TEST(ProbabilityRange, ADrawUsesOneRandomNumberEvenIfThereIsNothingToDraw) {
  Random random, sameSeed;
  random.Seed(1), sameSeed.Seed(1);
  Engine::Log::Quiet(true);
  ProbabilityRange<int> range({{/*element=*/7, /*probability=*/0}});
  EXPECT_EQ(range.GetRandomElement(random), 0) << "without a result, a draw must return 0";
  sameSeed.Next();
  EXPECT_EQ(random.Next(), sameSeed.Next());
}

/// Returns all elements that the range can draw.
std::set<int> DrawnElements(ProbabilityRange<int>& range) {
  std::set<int> drawn;
  for (int i = 0; i < 200; ++i) drawn.insert(range.GetRandomElement(Random::Gameplay()));
  return drawn;
}

TEST(ProbabilityRange, AnElementThatIsInactiveAtFirstIsDrawnOnlyAfterTheNextChange) {
  ProbabilityRange<int> range({{/*element=*/7, /*probability=*/100, /*active=*/true},
                               {/*element=*/8, /*probability=*/50, /*active=*/false}});
  EXPECT_THAT(DrawnElements(range), ElementsAre(7));
  // The first use activates all elements. But the range computes its total only when something changes, and
  // the old total leaves no room for element 8.
  range.ChangeProbabilityForElement(/*probability=*/50, /*element=*/7);
  EXPECT_THAT(DrawnElements(range), ElementsAre(7, 8));
}

TEST(ProbabilityRange, EqualElementsCanBeSwitchedOffOneByOne) {
  ProbabilityRange<int> range({{/*element=*/7}, {/*element=*/8}, {/*element=*/8}});
  // The elements are named by their index. Both overloads can switch one off: by its state, or with the
  // probability 0.
  range.SwitchActiveStateForElement(/*index=*/2, /*active=*/false);
  EXPECT_THAT(DrawnElements(range), ElementsAre(7, 8)) << "the other 8 must still be drawn";
  range.SwitchActiveStateForElement(/*index=*/1, /*probability=*/0);
  EXPECT_THAT(DrawnElements(range), ElementsAre(7));

  for (const int missingIndex : {-1, 3}) {
    EXPECT_THROW(range.SwitchActiveStateForElement(missingIndex, /*active=*/false), std::out_of_range);
    EXPECT_THROW(range.SwitchActiveStateForElement(missingIndex, /*probability=*/50), std::out_of_range);
  }
}

// Levels are tuned by seed: neither compiler nor options may change a single one of these draws.
TEST(ProbabilityRange, ASeedGivesTheSameDrawsWithEveryCompiler) {
  std::uint32_t digest = 0;
  for (int seed = 0; seed < 400; ++seed) {
    Random::Gameplay().Seed(seed * 7919 - 200000);  // negative seeds and positive ones, far apart
    auto range = RangeWithWeights({16, 16, 16, 16, 16, 16});
    for (int i = 0; i < 100; ++i) {
      if (i == 50) range.ChangeProbabilityForElement(0, seed % 6);
      const int drawn = range.GetRandomElement(Random::Gameplay(), /*probabilityReduction=*/10);
      digest = digest * 31 + static_cast<std::uint32_t>(drawn);
    }
  }
  EXPECT_EQ(digest, 431094506u) << "40,000 draws must be the same as when the levels were tuned";
}

TEST(ProbabilityRange, DrawingAllocatesNothing) {
  auto range = RangeWithWeights({25, 25, 25, 25});
  range.GetRandomElement(Random::Gameplay());
  const auto before = Engine::Memory::Allocations();
  for (int i = 0; i < 100; ++i) range.GetRandomElement(Random::Gameplay(), /*probabilityReduction=*/15);
  EXPECT_EQ(Engine::Memory::Allocations(), before);
}

TEST(ProbabilityRange, IsReadFromContentWithItsDefaults) {
  ProbabilityRange<int> range;
  const Engine::Tree tree("pet", "rangeElements\n  - element=3\n  - element=4 probability=5 active=no\n");
  Engine::ReadFields(&range, Engine::ClassOf<ProbabilityRange<int>>(), {}, tree.Lines(), {tree});
  EXPECT_THAT(Weights(range), ElementsAre(100, 0))
      << "an element must weigh 100 by default, and 0 while it is inactive";
}

TEST(ProbabilityRange, AChangeOfASharedElementReachesTheOtherRange) {
  // Elements 1 and 2, with the weights 100 and 50. The second range shares element 2.
  ProbabilityRange<int> first({{1, 100, true}, {2, 50, true}}), second;
  second.AddSharedElement(first, 2);
  first.ChangeProbabilityForElement(/*probability=*/0, /*element=*/2);
  EXPECT_FALSE(second.ElementsAvailable());
  second.ChangeProbabilityForElement(/*probability=*/30, /*element=*/2);
  EXPECT_EQ(first.ToString(), "1: 100%, 2: 30%, ");

  first.SwitchActiveStateForElement(/*active=*/false, /*element=*/2);
  ProbabilityRange<int> third;
  third.AddSharedElement(first, 2);
  third.RecalculateAllProbabilities();
  EXPECT_TRUE(third.ElementsAvailable()) << "adding a shared element must switch it on";
}

}  // namespace
}  // namespace Vexo
