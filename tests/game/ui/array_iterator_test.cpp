/*
 * Walks through a small list forwards and backwards, checking that it wraps around, that the last
 * element is reported in the direction of travel, and that clearing resets it.
 */
#include "game/ui/array_iterator.h"

#include <gtest/gtest.h>

#include "engine/scene/world.h"

namespace Vexo {
namespace {

struct Pages : ArrayIterator<int> {
  static void Describe(Engine::Description<Pages>& d) { d.Base<ArrayIterator>(); }
};

TEST(ArrayIterator, StartsAgainAfterTheLastElementInBothDirections) {
  auto& pages = Engine::World::Current().Make("pages").Add<Pages>();
  EXPECT_TRUE(pages.CurrentElementIsLast()) << "an empty list must count as finished";
  pages.Initialize({1, 2, 3});
  // Returns the next four elements, with a "!" after the one that is reported as the last.
  const auto nextFour = [&] {
    std::string text;
    for (int i = 0; i < 4; ++i, pages.IterateToNextElement())
      text += std::to_string(pages.CurrentElement()) + (pages.CurrentElementIsLast() ? "!" : "");
    return text;
  };
  EXPECT_EQ(nextFour(), "123!1");
  pages.traverseInversed = true;
  // The last call has left the iterator on 2. Rewind moves it to the start for the new direction,
  // which is 3.
  pages.Rewind();
  EXPECT_EQ(nextFour(), "321!3");
  pages.Clear();
  EXPECT_FALSE(pages.traverseInversed) << "Clear must reset the direction, too";
}

}  // namespace
}  // namespace Vexo
