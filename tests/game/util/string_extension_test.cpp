/*
 * Checks conversions between texts and values, and helpers for paths, URLs, checksums and random
 * ids. Convert reports a failure only through the log and a zero value, so the test for it listens
 * to the log as well as comparing results. Paint and Brush exist for these tests: one is an enum
 * with known names, the other a type that cannot be written as text.
 */
#include "game/util/string_extension.h"

#include <gtest/gtest.h>

#include <set>

#include "engine/base/listener.h"
#include "engine/base/log.h"
#include "game/util/key_value_pair.h"
#include "game/util/math_extensions.h"
#include "game/util/string_helper.h"

namespace Vexo::StringExtension {

// None is -1, so Paint{}, which is 0, equals neither name. A failed conversion can thus be told
// from both real values.
enum class Paint { None = -1, Red = 1 };
Engine::Enum<Paint::None, Paint::Red> Names(Paint);

namespace {

using namespace QIV::StringHelper;

TEST(StringExtension, ReadsNumbersWithAPointAndNamesInUpperOrLowerCase) {
  EXPECT_EQ(Convert<int>(" -12 "), -12);
  EXPECT_EQ(Convert<float>("1.5"), 1.5f);
  EXPECT_EQ(Convert<Paint>("RED"), Paint::Red);
  EXPECT_TRUE(Convert<bool>("True"));
  // Blanks are ignored around a number, but a string must come back unchanged.
  EXPECT_EQ(Convert<std::string>(" a "), " a ");
}

TEST(StringExtension, ATextThatCannotBeConvertedIsLoggedAndGivesZero) {
  struct LogListener : Engine::Tracked {
    void Hear(const Engine::LogLine& line) { lines += line.text + '\n'; }
    std::string lines;
  } listener;
  // Quiet must not keep lines from listeners, or the comparison below would find no text.
  Engine::Log::Quiet(true);
  Engine::Log::OnLine().Add(Engine::Listen<&LogListener::Hear>(&listener));
  EXPECT_EQ(Convert<std::int8_t>("300"), 0);   // the greatest one is 127
  EXPECT_EQ(Convert<float>("1,5"), 0);         // needs a point
  EXPECT_EQ(Convert<Paint>("Blue"), Paint{});  // no such value. Names are read, and logged, in lower case
  EXPECT_EQ(listener.lines,
            "value '300' can't be converted to type signed char\n"
            "value '1,5' can't be converted to type float\n"
            "value 'blue' can't be converted to type Paint\n");
}

struct Brush {
  int width;
};

TEST(StringExtension, WritesPairsAndListsAsText) {
  EXPECT_EQ(ToText(Data::KeyValuePair<Paint, int>{Paint::Red, 5}), "(Red, 5)");
  EXPECT_EQ(ToText(Data::KeyValuePair<Paint, Engine::Ref<Engine::Tracked>>{Paint::Red}), "(Red, )")
      << "a reference to nothing must be written as nothing";
  EXPECT_EQ(ToText(Data::KeyValuePair<Paint, Brush>{Paint::Red}), "(Red, Brush)")
      << "an object without a text of its own must be written as its type's name";
  // Each element is followed by a line break, including the last.
  EXPECT_EQ(EnumerableToString(std::vector{IntVector2(3, -4), IntVector2(0, 1)}), "(3, -4)\n(0, 1)\n");
}

TEST(StringExtension, WritesAnMd5SumInHexadecimal) {
  EXPECT_EQ(Md5Sum(""), "d41d8cd98f00b204e9800998ecf8427e");
  // MD5 works on bytes, so this sum also depends on how the ü is encoded.
  EXPECT_EQ(Md5Sum("über"), "860828352d2d9e23a47335120b84fd9c");
}

TEST(StringHelper, JoinsPathsAndUrlsAndRemovesTheApplicationsId) {
  EXPECT_EQ(MultiUrlCombine({"a", "b/", "c"}), "a/b//c")
      << "a URL must get a slash between its parts even if there is one";
  EXPECT_EQ(MultiUrlCombine({}), "");
  // Here an empty part is skipped and "b/" gets no second slash, unlike in a URL.
  EXPECT_EQ(MultiPathCombine({"a", "", "b/", "c"}), "a/b/c");
  EXPECT_EQ(MultiPathCombine({"a", "/b"}), "/b") << "an absolute part must replace all before it";
  EXPECT_EQ(TruncateApplicationBundleIdentifier("app.id.Shop to app.id.Pets app.id", "app.id"),
            "Shop to Pets app.id")
      << "an id without a dot after it must stay";
}

TEST(StringHelper, MakesIdsFromAllLettersAndDigits) {
  const std::string id = GenerateRandomAlphaNumericStringOfLength(5000);
  EXPECT_EQ(id.size(), 5000u);
  // If the 62 characters are equally likely, each comes about 80 times in 5000, so a missing one
  // means that it cannot be drawn.
  EXPECT_EQ(std::set(id.begin(), id.end()).size(), 26u + 26u + 10u);
  // A negative length must give an empty text and not throw.
  EXPECT_EQ(GenerateRandomAlphaNumericStringOfLength(-1), "");
}

}  // namespace
}  // namespace Vexo::StringExtension
