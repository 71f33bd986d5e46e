// Mistakes in content files are reported all at once, each with its place.
#include "engine/scene/content_check.h"

#include <gtest/gtest.h>

#include "engine/assets/bundle.h"
#include "engine/render/graphics.h"
#include "engine/render/shader.h"

namespace Engine {
namespace {

// Runs the check over a bundle made of the given files, as path and text, and returns the mistakes
// in the order in which they were reported. The bundle is closed before returning, because the
// tests reuse names such as a.tree.
std::vector<std::string> Mistakes(const std::map<std::string, std::string>& files) {
  Bundle& bundle = Assets::AddText(files);
  std::vector<std::string> mistakes;
  ContentCheck::Run(bundle, [&](const std::string& mistake) { mistakes.push_back(mistake); });
  bundle.Close();
  return mistakes;
}

TEST(ContentCheck, ReportsEachMistakeWithItsFileAndLine) {
  const char* terms = "Key,English,German\nA/B,{0} of {1},\"{0}\nvon\"\nA/C,x,\nA/D,{0 of {1},{0}\nA/C,x,y\n";
  // Each row stands for exactly one mistake. The text in mistake need only be its beginning, so
  // "2: " checks the line and leaves the wording open.
  struct {
    const char *file, *text, *mistake;
  } cases[] = {
      {"indent.tree", "A +Canvas\n   B\n", "2: wrong indent"},
      {"quote.tree", "A +Canvas\n  B +Text text=\"Hello\n", "2: missing \""},
      {"class.tree", "A +Canvas\n  B +Imgae\n",
       "2: unknown component \"Imgae\": misspelt, or missing in ENGINE_REGISTER"},
      {"field.tree", "A +Canvas\n  B +Image typ=Sliced\n", "2: Image has no field \"typ\""},
      {"value.tree", "A +Canvas\n  B +Image type=Slized\n",
       "2: expected one of Sliced, Simple, Filled, Covering, got \"Slized\""},
      {"number.tree", "A +Canvas\n  B size=10,wide\n", "2: "},
      {"twice.tree", "A +Canvas\n  B +Text size=30\n    size=40\n", "3: duplicate field \"size\""},
      {"sprite.tree", "A +Canvas\n  B +Image sprite=ui/nothing\n",
       "2: there is no picture or file \"ui/nothing\""},
      {"from.tree", "A +Canvas\n  B from=ui/Nothing\n    Label off\n",
       "2: there is no picture or file \"ui/Nothing\""},
      {"child.tree", "A +Canvas\n  B from=good\n    Lable off\n",
       "3: B has no child \"Lable\"; to add a child, begin the line with \"new\""},
      {"path.tree", "A +Canvas\n  B +ScrollView content=Content\n    Contents\n",
       "2: B has no child \"Content\""},
      {"call.tree", "A +Canvas\n  B +Button OnClick=/:Open\n", "2: A has no operation \"Open\""},
      {"given.tree", "A +Canvas\n  B +Button OnClick=:Click(3)\n", "2: Click takes no value"},
      {"asset.tree", "+Machin\n  state A\n", "1: unknown asset class \"Machin\""},
      {"scene.tree", "A +Canvas\nB +ScrollView content=/C\n", "2: the scene has no top object \"C\""},
      {"circle.tree", "A from=circle\n", "1: circle depends on itself"},
      {"layers.tree", "Walls number=40\n", "1: expected a number from 0 to 31, as in number=8"},
      {"Localization/terms.csv", terms, "2: A/B has the placeholders {0} in German, but {0} {1} in English"},
      {"Localization/terms.csv", terms, "4: A/C has no text in German"},
      {"Localization/terms.csv", terms, "5: A/D has a stray brace in English"},
      {"Localization/terms.csv", terms, "6: duplicate term \"A/C\", already in line 4"},
      {"machine.tree", "+Machine\n  state A clip=None\n", "2: "},
      {"material.tree", "+Material shader=none\n", "1: "},
  };
  // Besides the cases, two files without a mistake.
  std::map<std::string, std::string> files{{"good.tree", "Good +Image\n  Label +Text\n"},
                                           {"good.glsl", "stage outline\r\n"}};
  // Rows that share a file name store their text under the same key, so the four rows of terms.csv
  // make one file. Two different texts under one name would lose the first, and its mistakes with
  // it.
  for (auto& c : cases) files[c.file] = c.text;
  const auto mistakes = Mistakes(files);
  for (auto& c : cases) {
    const std::string expected = std::string(c.file) + ':' + c.mistake;
    EXPECT_TRUE(std::any_of(mistakes.begin(), mistakes.end(), [&](auto& m) {
      return m.starts_with(expected);
    })) << expected;
  }
  // Rules out extra reports, such as a second one for the same fault or one about good.tree or
  // good.glsl.
  EXPECT_EQ(mistakes.size(), std::size(cases));
  if (HasFailure())
    for (auto& m : mistakes) puts(m.c_str());
}

TEST(ContentCheck, ReportsShadersThatTheDriverCannotCompileOrLink) {
  const OffscreenGraphics graphics(8, 8);
  const auto mistakes = Mistakes({{"compiled.glsl", "vec4 Shade() {\n  return nothing;\n}\n"},
                                  {"linked.glsl", "vec4 Other();\nvec4 Shade() { return Other(); }\n"}});
  for (const char* place : {"compiled.glsl:2: ", "linked.glsl: "})
    EXPECT_TRUE(std::ranges::any_of(mistakes, [&](auto& m) { return m.starts_with(place); })) << place;
}

TEST(ContentCheck, FindsTheLineInTheShaderErrorsOfEveryDriver) {
  // The first four faults begin with a place, two of them after "ERROR: ", and its line number
  // moves behind the file name. The last two don't begin with one, so they are kept whole, even
  // where 0:2 occurs later in the text.
  const struct {
    const char *fault, *mistake;
  } cases[] = {{"0:2(9): error: `x' undeclared", "a.glsl:2: error: `x' undeclared"},
               {"ERROR: 0:12: 'x' : undeclared identifier", "a.glsl:12: 'x' : undeclared identifier"},
               {"ERROR: 0:2:'x' : undeclared identifier", "a.glsl:2: 'x' : undeclared identifier"},
               {"0(2) : error C1008: undefined \"x\"", "a.glsl:2: error C1008: undefined \"x\""},
               {"ERROR: 1 compilation errors.", "a.glsl: ERROR: 1 compilation errors."},
               {"can't be linked: ERROR: 0:2: x", "a.glsl: can't be linked: ERROR: 0:2: x"}};
  for (const auto& c : cases) EXPECT_EQ(Shader::FormatError("a.glsl", c.fault), c.mistake);
}

TEST(ContentCheck, ReportsLabelsWhoseTermIsMissing) {
  // Comparing the whole list also proves that the key A/Name, which has a term, isn't reported.
  EXPECT_EQ(Mistakes({{"a.tree", "A +Canvas\n  Name +Text key=A/Name\n  Age +Text key=A/Age\n"},
                      {"Localization/terms.csv", "Key,English\nA/Name,Tilly\n"}}),
            std::vector<std::string>{"a.tree:3: A/Age Text: there is no term \"A/Age\""});
}

TEST(ContentCheck, ReportsAllMistakesOfAFileButNoneThatOnlyFollowFromThem) {
  // The last line isn't reported: Shine may be a part of the template Buton, which is misspelt.
  EXPECT_EQ(Mistakes({{"a.tree",
                       "A +Canvas\n"
                       "  Title +Txt size=3 +Image typ=1 sprite=2\n"
                       "  Ok from=Buton pos=1\n"
                       "    Label +Text size=big\n"
                       "  +Button\n"
                       "  List +ScrollView content=../Ok/Label/Shine\n"}}),
            (std::vector<std::string>{
                "a.tree:2: unknown component \"Txt\": misspelt, or missing in ENGINE_REGISTER",
                "a.tree:3: there is no picture or file \"Buton\"",
                "a.tree:3: expected 2 values separated by commas",
                "a.tree:5: components and fields must be above the child objects",
                "a.tree:2: Image has no field \"typ\"", "a.tree:2: there is no picture or file \"2\"",
                "a.tree:4: expected a number, got \"big\""}));
}

}  // namespace
}  // namespace Engine
