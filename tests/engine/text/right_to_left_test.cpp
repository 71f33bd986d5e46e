#include "engine/text/right_to_left.h"

#include <gtest/gtest.h>

#include "engine/text/terms.h"

namespace Engine {
namespace {

TEST(RightToLeft, TurnsEachLineAndKeepsNumbersAndPlaceholders) {
  const struct {
    const char* written;
    RightToLeftFix fix;
    const char* drawn;
  } cases[] = {
      {"", {}, ""},
      // Hebrew letters are only reversed
      {"\u05d0\u05d1 12 {0}", {}, "{0} 12 \u05d1\u05d0"},
      {"\u05d0\u05d1 \u05d2\u05d3", {.maxLineLength = 3}, "\u05d1\u05d0\n\u05d3\u05d2"},
      // Arabic letters also get their joined forms, and the digits among them become Arabic ones
      {"\u0628\u0628 1", {}, "\u0661 \ufe90\ufe91"},
      {"\u0628\u0628 1", {.ignoreNumbers = true}, "1 \ufe90\ufe91"},
  };
  for (auto& c : cases) EXPECT_EQ(FixRightToLeft(c.written, c.fix), c.drawn);
}

TEST(RightToLeft, IsAppliedToTheTermsOfSuchALanguageAlone) {
  Terms::Import("Key,English,Hebrew\nMisc/Ok,Ok!,\u05d0\u05d1!\n");
  Terms::SetLanguage("Hebrew", "he");
  EXPECT_EQ(Terms::Get("Misc/Ok"), "!\u05d1\u05d0");
  Terms::SetLanguage("English", "en");
  EXPECT_EQ(Terms::Get("Misc/Ok"), "Ok!");
}

}  // namespace
}  // namespace Engine
