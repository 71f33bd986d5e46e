/*
 * Checks the text that the string builder produces, and how it handles its memory. A builder is
 * meant to be used again and again: each Overwrite call replaces the former text, and Append adds
 * to it. Once builder and label are large enough, writing and drawing must not allocate. The last
 * two tests cover the blanks that can fill up the capacity, and the comparison that has to
 * tolerate them.
 */
#include "game/util/string_builder.h"

#include <gtest/gtest.h>

#include <limits>

#include "engine/base/memory.h"
#include "engine/scene/world.h"
#include "engine/ui/text.h"

namespace Vexo::GCFree::Strings {
namespace {

TEST(StringBuilder, FormatsNumbersAndTexts) {
  constexpr float infinity = std::numeric_limits<float>::infinity();
  // Zeros in a format pad the digits without counting the sign, so -7 becomes -007. Decimals are
  // rounded with halves away from zero: -0.25 gives -0.3, and 0.999 carries over to 1.00. A result
  // that rounds to zero loses its sign, as -0.001 shows.
  struct {
    std::string_view format;
    StringBuilder::Argument argument;  // {0} in the format. {1} is always 12
    std::string_view text;
  } cases[] = {
      {"{0} / {1}", 3, "3 / 12"},
      {"{1}{0} {0}", "ab", "12ab ab"},
      {"{0:000}", 7, "007"},
      {"{0:000}", -7, "-007"},
      {"{0:000}", 1234, "1234"},
      {"{0}", std::numeric_limits<int>::min(), "-2147483648"},
      {"{0}", 4294967295u, "4294967295"},
      {"{0:X}", 255, "FF"},
      {"{0:X4}", 255, "00FF"},
      {"{0:X}", -255, "-FF"},
      {"{0}", 2.5f, "2.50000"},
      {"{0:.00}", 3.14159f, "3.14"},
      {"{0:.0}", -0.25f, "-0.3"},
      {"{0:.00}", 1.05f, "1.05"},
      {"{0:.00}", 0.999f, "1.00"},
      {"{0:.00}", -0.001f, "0.00"},
      {"{0:00.0}", 7.25f, "07.3"},
      {"{0:.}", 2.5f, "3"},
      {"{0}", 16777216.f, "16777216.00000"},
      {"{0:.0}", -infinity, "-4294967040.0"},  // the greatest float that fits into 32 bits
      {"{0:.0}", std::numeric_limits<float>::quiet_NaN(), "0.0"},
      {"{0:N2}", 5, "5"},                 // an unknown format is ignored
      {"{{0}} {5}{}{0}", 'x', "{0}} x"},  // "{{" writes one brace, an unknown number nothing
      {"", 1, ""},
  };
  // Some of the texts are longer than 10 characters, so the builder also has to grow. It is shared
  // by the cases, so remains of a longer text would show up in the next one.
  StringBuilder builder(10);
  for (auto& c : cases) EXPECT_EQ(builder.OverwriteWithFormat(c.format, c.argument, 12).ToString(), c.text);
  // A brace that is never closed throws, after the text before it was written.
  for (auto format : {"ab{", "ab{0", "ab{0:", "ab{0:X", "ab{0:.0"}) {
    EXPECT_THROW(builder.OverwriteWithFormat(format, 1), std::out_of_range) << format;
    EXPECT_EQ(builder.ToString(), "ab");
  }
}

TEST(StringBuilder, WritingAndDrawingAllocatesNothing) {
  StringBuilder builder(40);
  auto& label = Engine::World::Current().Make("label").Add<Engine::Text>();
  label.Set("something longer than all that comes");  // reserves the memory
  // Counted only after the set-up, which may allocate.
  const auto before = Engine::Memory::Allocations();
  for (int i = 0; i < 1000; ++i) {
    builder.Overwrite(i).Append(" of ").Append(1000u, 5, ' ').Append(' ').Append(0.5f, 1);
    builder.OverwriteWithFormat("{0:000} {1:.00} {2}", i, 0.1f * i, "ready");
    builder.Draw(label);
  }
  EXPECT_EQ(Engine::Memory::Allocations(), before);
  // From the last round, where i is 999 and 0.1 * 999 is written as 99.90. The text with " of "
  // was overwritten before drawing.
  EXPECT_EQ(label.Value(), "999 99.90 ready");
}

TEST(StringBuilder, DoublesItsCapacityAndFillsTheRestWithBlanks) {
  StringBuilder text(/*capacity=*/2);
  text.SetText("abc", /*fillOverflow=*/true);
  // Three characters do not fit into 2, so the capacity doubles once, and one blank fills the
  // fourth place.
  EXPECT_EQ(text.Capacity(), 2 * 2);
  EXPECT_EQ(text.ToString(), "abc ");
}

TEST(StringBuilder, StringEqualsComparesOnlyTheBeginningAsTheRestMayBeBlanks) {
  StringBuilder text(/*capacity=*/4);
  text.SetText("abc", /*fillOverflow=*/true);
  EXPECT_TRUE(text.StringEquals("abc"));
  EXPECT_TRUE(text.StringEquals("ab"));
  // The d meets the blank in the fourth place.
  EXPECT_FALSE(text.StringEquals("abcd"));
  EXPECT_FALSE(text.StringEquals("abc  ")) << "this is longer than the text with its blank";
}

}  // namespace
}  // namespace Vexo::GCFree::Strings
