#include "game/collections/ordered_list.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "game/collections/dictionary.h"

namespace {

using testing::ElementsAre;
using Vexo::GCFree::ListTypeFakeEnumeratable;

TEST(OrderedList, PutsAnElementWithoutAnOrderAmongTheOthers) {
  OrderedList<int, char> list(1);
  const auto all = [&] {
    std::string text;
    for (const char element : list) text += element;
    return text;
  };
  for (const auto& [order, element] : {std::pair(5, 'A'), {-1, 'B'}, {5, 'C'}, {3, 'D'}})
    list.Add(order, element);
  list.Add('0');
  EXPECT_EQ(all(), "B0DAC");
  list.Insert(0, 'I');
  list.Insert(6, 'L');
  list.Add(-1, 'E');
  EXPECT_EQ(all(), "EIB0DACL") << "Add must insert before the first element with a greater order";
  EXPECT_TRUE(list.Remove('D'));
  EXPECT_FALSE(list.Remove('D'));
  EXPECT_THROW(list.Insert(8, 'X'), std::out_of_range);
  EXPECT_EQ(all(), "EIB0ACL");
}

TEST(ListTypeFakeEnumeratable, ConvertsWhatALiveListHolds) {
  OrderedList<int, std::string> words(1);
  words.Add(1, "a"), words.Add(2, "bcd");
  std::vector<std::size_t> lengths;
  for (const std::size_t length : ListTypeFakeEnumeratable(words, &std::string::size)) {
    lengths.push_back(length);
    if (length == 3) words.Add(3, "ef");
  }
  EXPECT_THAT(lengths, ElementsAre(1, 3, 2));

  const Vexo::GCFree::IntByInt pairs{{1, 10}};
  const ListTypeFakeEnumeratable values(pairs, &Vexo::GCFree::IntByInt::Pair::Value);
  static_assert(std::same_as<decltype(values.At(0)), int>,
                "a reference would point into a copy that is gone");
  EXPECT_EQ(values.At(0), 10);
}

}  // namespace
