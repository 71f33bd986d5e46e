#include "game/ui/array_iterator.h"

#include <gtest/gtest.h>

#include "engine/scene/world.h"

namespace Vexo {
namespace {

struct Pages : ArrayIterator<int> {
  static void Describe(Engine::Description<Pages>& d) { d.Base<ArrayIterator>(); }
};

TEST(ArrayIterator, GoesRoundBothWays) {
  auto& pages = Engine::World::Current().Make("pages").Add<Pages>();
  EXPECT_TRUE(pages.CurrentElementIsLast());
  pages.Initialize({1, 2, 3});
  auto seen = [&] {
    std::string text;
    for (int i = 0; i < 4; ++i, pages.IterateToNextElement())
      text += std::to_string(pages.CurrentElement()) + (pages.CurrentElementIsLast() ? "!" : "");
    return text;
  };
  EXPECT_EQ(seen(), "123!1");
  pages.traverseInversed = true;
  pages.Rewind();
  EXPECT_EQ(seen(), "321!3");
  pages.Clear();
  EXPECT_FALSE(pages.traverseInversed);
}

}  // namespace
}  // namespace Vexo
