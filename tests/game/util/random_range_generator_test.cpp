/*
 * Checks random selection from ranges, lists and candidates, and the list, dictionary and circle
 * helpers around it. Many expectations concern how many numbers are taken from the shared
 * generator Random::Gameplay(), because one draw more or less would shift what later code gets
 * from the same seed. The tests therefore seed that generator themselves wherever a count or a
 * repeated choice matters. Selections are compared in ascending order, which the index generator
 * keeps by itself.
 */
#include "game/util/random_range_generator.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "game/util/list_extensions.h"
#include "game/util/random_extension.h"

namespace Vexo {
namespace {

using Engine::Random;
using testing::ElementsAre;

/// Returns how many numbers the call takes from the generator Random::Gameplay().
template <class F>
int RandomNumbersUsed(F call) {
  // Remembers the number that follows the call, then starts again from the same seed and counts
  // the numbers before it. If the call took three, next is the fourth, and the loop passes three
  // until it meets it. This relies on that number not occurring earlier in the sequence. The
  // generator is left in a changed state, so a test that needs a certain seed must set it
  // afterwards.
  Random::Gameplay().Seed(3);
  call();
  const auto next = Random::Gameplay().Next();
  Random::Gameplay().Seed(3);
  int count = 0;
  while (Random::Gameplay().Next() != next) ++count;
  return count;
}

std::vector<int> Selection(const RandomIndexRangeGenerator& generator) {
  std::vector<int> selection;
  for (const int index : generator) selection.push_back(index);
  return selection;
}

TEST(RandomRangeGenerator, UsesOneRandomNumberForEachSelectedElement) {
  RandomIndexRangeGenerator indices;
  const auto selectAllFrom2To4 = [&] {
    // The upper end is exclusive, so the range holds 2, 3 and 4, and the wanted 10 is cut down to
    // 3. A number is drawn for each of them even though there is nothing left to choose.
    indices.GenerateRandomIndices(/*minIndex=*/2, /*maxIndex=*/5, /*amountToChoose=*/10);
  };
  EXPECT_EQ(RandomNumbersUsed(selectAllFrom2To4), 3);
  EXPECT_THAT(Selection(indices), ElementsAre(2, 3, 4));

  // Without a range, the call only adds to the selection until that has the given size.
  const auto fillSelectionUpToTwo = [&] { indices.GenerateRandomIndices(/*amountToChoose=*/2); };
  EXPECT_EQ(RandomNumbersUsed(fillSelectionUpToTwo), 0) << "three elements are selected already";
  EXPECT_THAT(Selection(indices), ElementsAre(2, 3, 4));

  const auto selectFromEmptyRange = [&] {
    // Unlike the call without a range, this one starts a new selection, so the former 2, 3 and 4
    // must be gone although nothing replaces them.
    indices.GenerateRandomIndices(/*minIndex=*/5, /*maxIndex=*/5, /*amountToChoose=*/3);
  };
  EXPECT_EQ(RandomNumbersUsed(selectFromEmptyRange), 0);
  EXPECT_THAT(Selection(indices), ElementsAre());
  EXPECT_THROW(indices.GetOneRandomElement(/*removeReturnedElementFromRange=*/true), std::logic_error);
}

TEST(RandomRangeGenerator, TheSelectionStaysSortedWhenItIsChanged) {
  RandomIndexRangeGenerator indices;
  for (const int index : {2, 3, 4}) indices.Select(index);
  EXPECT_TRUE(indices.Remove(3));
  // After the removal, position 0 holds the 2 and position 1 the 4. The 9 does not stay at
  // position 0 but moves behind the 4.
  indices.Set(/*position=*/0, 9);  // replaces the 2
  EXPECT_THAT(Selection(indices), ElementsAre(4, 9));
}

TEST(RandomRangeGenerator, AnIndexGeneratorSelectsPositionsInAListNotItsElements) {
  RandomIndexRangeGenerator indices;
  indices.GenerateRandomElements(std::array{10, 20, 30}, /*amountToChoose=*/3);
  EXPECT_THAT(Selection(indices), ElementsAre(0, 1, 2));
}

TEST(RandomRangeGenerator, ASeedSelectsTheSameInWhateverOrderTheCandidatesWereAdded) {
  const auto selectWithSameSeed = [](std::initializer_list<int> candidates) {
    // Both runs get the same random numbers, so a different result could come only from the order
    // of the candidates or from the one selected beforehand, which is 7 in one run and 9 in the
    // other.
    Random::Gameplay().Seed(8);
    RandomElementRangeGenerator<int> generator;
    generator.Select(candidates.begin()[0]);  // what is selected already must not influence the random choice
    for (int candidate : candidates) generator.Add(candidate);
    return std::pair(generator.GetOneRandomElement(/*removeReturnedElementFromRange=*/false),
                     generator.GetOneRandomElement(/*removeReturnedElementFromRange=*/true));
  };
  EXPECT_EQ(selectWithSameSeed({7, 3, 5, 9}), selectWithSameSeed({9, 5, 3, 7}));
}

TEST(ListExtensions, TakeARandomElementAndAddOrRemoveSeveral) {
  std::vector<int> list;
  constexpr int defaultValue = 9;
  const auto takeFromEmptyList = [&] {
    EXPECT_EQ(ListExtensions::TakeOneRandomElement(list, Random::Gameplay(), /*removeElementFromList=*/true,
                                                   defaultValue),
              defaultValue);
  };
  EXPECT_EQ(RandomNumbersUsed(takeFromEmptyList), 0);
  list = {4};
  // Without the flag the element stays in the list, so the next call can find the 4 again and then
  // remove it.
  EXPECT_EQ(ListExtensions::TakeOneRandomElement(list, Random::Gameplay()), 4);
  EXPECT_EQ(ListExtensions::TakeOneRandomElement(list, Random::Gameplay(), /*removeElementFromList=*/true),
            4);
  EXPECT_THAT(list, ElementsAre());

  ListExtensions::AddRangeGCFreeUnique(list, std::array{1, 2, 1, 3});
  EXPECT_THAT(list, ElementsAre(1, 2, 3)) << "no element may be added twice";

  list = {1, 2, 1};
  ListExtensions::RemoveRangeGCFree(list, std::array{1, 7});
  EXPECT_THAT(list, ElementsAre(2, 1)) << "only the first 1 must be removed";
}

TEST(RandomExtension, ReturnsThePointOnTheUnitCircleAtAnAngle) {
  // Between 90 and 90 degrees there is only one point to choose.
  const auto point = RandomExtension::OnUnitCircleXZ(Random::Visuals(), 90, 90);
  // The cosine of 90 degrees is not exactly 0 in floating point, so x and z need a tolerance,
  // while y must be exactly 0.
  EXPECT_NEAR(point.x, 0, 1e-6);
  EXPECT_EQ(point.y, 0);
  EXPECT_NEAR(point.z, 1, 1e-6);
}

TEST(ListExtensions, RemoveAllEqualElementsAndConvertKeys) {
  std::vector list{1, 2, 1};
  // Removes both 1s, where RemoveRangeGCFree would take only the first.
  ListExtensions::RemoveAllRangeGCFree(list, std::array{1});
  EXPECT_THAT(list, ElementsAre(2));
  const std::map<int, char> letters{{1, 'a'}, {2, 'b'}};
  EXPECT_EQ(DictionaryExtension::ConvertDictionaryKey(letters, [](int key) { return key * 10; })[20], 'b');
  // Both keys become 0, and such a clash must throw instead of losing a letter.
  EXPECT_ANY_THROW(DictionaryExtension::ConvertDictionaryKey(letters, [](int) { return 0; }));
}

}  // namespace
}  // namespace Vexo
