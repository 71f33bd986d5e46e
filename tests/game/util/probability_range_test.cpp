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
  int counts[3] = {};  // how often each of the elements 0, 1 and 2 was drawn
  for (int i = 0; i < 30000; ++i) ++counts[range.GetRandomElement(Random::Gameplay())];
  EXPECT_NEAR(counts[0], 30000 * 100 / 150, 400);
  EXPECT_EQ(counts[1], 0);

  range.ChangeProbabilityForElement(/*probability=*/0, [](int element) { return element != 1; });
  EXPECT_FALSE(range.ElementsAvailable()) << "now all three weights are 0";
  range.AddProbabilityForElement(/*probability=*/1, /*element=*/1);
  constexpr int missing = 7;
  range.ChangeProbabilityForElement(9, missing);  // does nothing
  EXPECT_EQ(range.GetRandomElement(Random::Gameplay(), /*probabilityReduction=*/1), 1);
  range.SwitchActiveStateForElement(/*active=*/false, 1);
  EXPECT_THROW(range.AddProbabilityForElement(1, missing), GCFree::KeyNotFound);

  // With nothing to draw, the result is 0. Two generators with the same seed show what the draw has used.
  Engine::Log::Quiet(true);
  Random::Gameplay().Seed(1), Random::Visuals().Seed(1);
  EXPECT_EQ(range.GetRandomElement(Random::Gameplay()), 0);
  Random::Visuals().Next();
  EXPECT_EQ(Random::Gameplay().Next(), Random::Visuals().Next())
      << "a draw without a result must use one random number, too";
}

TEST(ProbabilityRange, AnElementThatIsInactiveAtFirstIsDrawnOnlyAfterTheNextChange) {
  // The value, its weight, and whether it is active. The value 8 is there twice.
  ProbabilityRange<int> range({{7, 100, true}, {8, 50, false}, {8, 20, true}});
  const auto drawnValues = [&] {
    std::set<int> all;
    for (int i = 0; i < 200; ++i) all.insert(range.GetRandomElement(Random::Gameplay()));
    return all;
  };
  range.Initialize();
  EXPECT_THAT(drawnValues(), ElementsAre(7, 8)) << "a value must be drawn if one of its elements is active";
  range.SwitchActiveStateForElement(/*index=*/2, /*active=*/false);
  range.SwitchActiveStateForElement(/*index=*/1, /*probability=*/0);
  EXPECT_THAT(drawnValues(), ElementsAre(7));
  for (const int missing : {-1, 3}) {
    EXPECT_THROW(range.SwitchActiveStateForElement(missing, false), std::out_of_range);
    EXPECT_THROW(range.SwitchActiveStateForElement(missing, 50), std::out_of_range);
  }

  range.Initialize({{7, 100, true}, {8, 50, false}});
  EXPECT_THAT(drawnValues(), ElementsAre(7));
  range.ChangeProbabilityForElement(/*probability=*/50, /*element=*/7);
  EXPECT_THAT(drawnValues(), ElementsAre(7, 8));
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
