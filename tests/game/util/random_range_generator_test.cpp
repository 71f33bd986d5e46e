#include "game/util/random_range_generator.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "game/util/list_extensions.h"
#include "game/util/random_extension.h"

namespace Vexo {
namespace {

using Engine::Random;
using testing::ElementsAre;

/// How many draws the rules' generator makes during the call.
template <class F>
int Draws(F call) {
  Random::Gameplay().Seed(3);
  call();
  const auto next = Random::Gameplay().Next();
  Random::Gameplay().Seed(3);
  int draws = 0;
  while (Random::Gameplay().Next() != next) ++draws;
  return draws;
}

TEST(RandomRangeGenerator, MakesOneDrawForEachElement) {
  RandomIndexRangeGenerator indices;
  EXPECT_EQ(Draws([&] { indices.GenerateRandomIndices(2, 5, 10); }), 3);
  EXPECT_TRUE(std::ranges::equal(indices, std::array{2, 3, 4}));
  EXPECT_EQ(Draws([&] { indices.GenerateRandomIndices(2); }), 0)
      << "nothing may be drawn if there are enough elements";
  EXPECT_TRUE(indices.Remove(3));
  indices.Set(0, 9);
  EXPECT_TRUE(std::ranges::equal(indices, std::array{4, 9}));
  EXPECT_EQ(Draws([&] { indices.GenerateRandomIndices(5, 5, 3); }), 0);
  EXPECT_THROW(indices.GetOneRandomElement(true), std::logic_error);
  indices.GenerateRandomElements(std::array{10, 20, 30}, 3);
  EXPECT_TRUE(std::ranges::equal(indices, std::array{0, 1, 2})) << "the result must be positions, not values";
}

TEST(RandomRangeGenerator, DependsOnTheCandidatesAlone) {
  auto draw = [](std::initializer_list<int> candidates) {
    Random::Gameplay().Seed(8);
    RandomElementRangeGenerator<int> generator;
    generator.Select(candidates.begin()[0]);
    for (int candidate : candidates) generator.Add(candidate);
    return std::pair(generator.GetOneRandomElement(false), generator.GetOneRandomElement(true));
  };
  EXPECT_EQ(draw({7, 3, 5, 9}), draw({9, 5, 3, 7}));
}

TEST(ListExtensions, TakesAndAddsAndRemoves) {
  std::vector<int> list;
  EXPECT_EQ(
      Draws([&] { EXPECT_EQ(ListExtensions::TakeOneRandomElement(list, Random::Gameplay(), true, 9), 9); }),
      0);
  list = {4};
  EXPECT_EQ(ListExtensions::TakeOneRandomElement(list, Random::Gameplay()), 4);
  EXPECT_EQ(ListExtensions::TakeOneRandomElement(list, Random::Gameplay(), true), 4);
  ListExtensions::AddRangeGCFreeUnique(list, std::array{1, 2, 1, 3});
  EXPECT_THAT(list, ElementsAre(1, 2, 3));
  list = {1, 2, 1};
  ListExtensions::RemoveRangeGCFree(list, std::array{1, 7});
  EXPECT_THAT(list, ElementsAre(2, 1));
}

TEST(RandomExtension, GivesPointsOnTheUnitCircle) {
  const auto point = RandomExtension::OnUnitCircleXZ(Random::Visuals(), 90, 90);
  EXPECT_NEAR(point.x, 0, 1e-6);
  EXPECT_EQ(point.y, 0);
  EXPECT_NEAR(point.z, 1, 1e-6);
}

TEST(ListExtensions, RemoveAllEqualElementsAndConvertKeys) {
  std::vector list{1, 2, 1};
  ListExtensions::RemoveAllRangeGCFree(list, std::array{1});
  EXPECT_THAT(list, ElementsAre(2));
  const std::map<int, char> letters{{1, 'a'}, {2, 'b'}};
  EXPECT_EQ(DictionaryExtension::ConvertDictionaryKey(letters, [](int key) { return key * 10; })[20], 'b');
  EXPECT_ANY_THROW(DictionaryExtension::ConvertDictionaryKey(letters, [](int) { return 0; }));
}

}  // namespace
}  // namespace Vexo
