/*
 * Tests a set that keeps its elements in ascending order in a list. The first test follows one
 * small set through its changes. The second applies 20000 random changes to the list and to a
 * std::set, and expects the same answers on the way and the same order at the end.
 */
#include "game/collections/fast_list_of_uniques.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>
#include <set>

namespace Vexo::GCFree {
namespace {

TEST(FastListOfUniques, KeepsEachElementOnceInAscendingOrder) {
  FastListOfUniques<int> set;
  constexpr int defaultIfEmpty = -1;
  EXPECT_EQ(set.GetOneElementAndRemoveItFromList(defaultIfEmpty), defaultIfEmpty);
  for (int element : {5, 1, 3, 3}) set.Add(element);
  EXPECT_TRUE(std::ranges::equal(set, std::array{1, 3, 5}));
  EXPECT_EQ(set.IndexOf(4), 2) << "for a missing element, IndexOf must return where it would be inserted";
  set.RemoveAt(3);  // no such position: does nothing
  set.Set(0, 2);
  EXPECT_TRUE(std::ranges::equal(set, std::array{2, 3, 5}));
  EXPECT_EQ(set.GetOneElementAndRemoveItFromList(defaultIfEmpty), 5)
      << "the greatest element must come first";
  // Taking out 5 left 2 and 3, so position 2 is now one beyond the end.
  EXPECT_THROW(set[2], std::out_of_range);
}

TEST(FastListOfUniques, BehavesLikeAStandardSetAfterRandomChanges) {
  std::mt19937 random(2);
  FastListOfUniques<int> set;
  std::set<int> model;
  for (int step = 0; step < 20000; ++step) {
    const int element = static_cast<int>(random() % 300);
    if (random() % 2)
      set.Add(element), model.insert(element);
    else
      ASSERT_EQ(set.Remove(element), model.erase(element) > 0);
    ASSERT_EQ(set.Contains(element), model.contains(element));
  }
  EXPECT_TRUE(std::ranges::equal(set, model));
}

}  // namespace
}  // namespace Vexo::GCFree
