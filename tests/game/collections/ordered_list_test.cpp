/*
 * Tests a list that sorts its elements by an order given with each one, and a view that converts
 * elements one by one as a loop reads them. Elements of equal order stay in the order of their
 * addition. Insert goes by position alone and may leave the list unsorted, which then affects
 * where a later Add puts its element.
 */
#include "game/collections/ordered_list.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "game/collections/dictionary.h"

namespace {

using testing::ElementsAre;
using Vexo::GCFree::ListTypeFakeEnumeratable;

TEST(OrderedList, KeepsItsElementsSortedByTheirOrder) {
  OrderedList<int, char> list(/*capacity=*/1);
  const auto elements = [&] {
    std::string text;
    for (const char element : list) text += element;
    return text;
  };
  for (const auto& [order, element] : {std::pair(5, 'A'), {-1, 'B'}, {5, 'C'}, {3, 'D'}})
    list.Add(order, element);
  list.Add('0');  // has the order 0, as none is given
  EXPECT_EQ(elements(), "B0DAC");

  list.Insert(0, 'I');  // at this position, although its order is 0, too
  list.Insert(6, 'L');
  // I, with the order 0, stands first and is already greater than -1, so E lands before it and not
  // behind B, which has the order -1 too.
  list.Add(-1, 'E');
  EXPECT_EQ(elements(), "EIB0DACL") << "Add must insert before the first element with a greater order";
  EXPECT_TRUE(list.Remove('D'));
  EXPECT_FALSE(list.Remove('D'));
  EXPECT_THROW(list.Insert(8, 'X'), std::out_of_range);
  EXPECT_EQ(elements(), "EIB0ACL");
}

TEST(ListTypeFakeEnumeratable, ConvertsEachElementWhileALoopReadsIt) {
  OrderedList<int, std::string> words(/*capacity=*/1);
  words.Add(1, "a"), words.Add(2, "bcd");
  std::vector<std::size_t> lengths;
  for (const std::size_t length : ListTypeFakeEnumeratable(words, &std::string::size)) {
    lengths.push_back(length);
    if (length == 3) words.Add(3, "ef");  // the loop must reach this word, too
  }
  EXPECT_THAT(lengths, ElementsAre(1, 3, 2));

  const Vexo::GCFree::IntByInt pairs{{1, 10}};
  const ListTypeFakeEnumeratable values(pairs, &Vexo::GCFree::IntByInt::Pair::Value);
  static_assert(std::same_as<decltype(values.At(0)), int>,
                "a reference would point into a copy that is gone");
  EXPECT_EQ(values.At(0), 10);
}

}  // namespace
