// Letters in lines, labels on a canvas, and the language they speak.
#include "engine/ui/text.h"
#include "engine/render/draw_list.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "engine/assets/bundle.h"
#include "engine/assets/packed_page.h"
#include "engine/base/memory.h"
#include "engine/text/terms.h"
#include "engine/ui/canvas.h"

namespace Engine {
namespace {

/// Has a font whose letters are half as wide as high; 1 is narrower, and A and V are kerned.
class Texts : public testing::Test {
 protected:
  void SetUp() override {
    std::vector<PackedGlyph> glyphs;
    for (std::uint32_t c : {0, 32}) glyphs.push_back({c, 0, 0, 0, 0, 0, {}, 0.5f, 0, 0});
    for (std::uint32_t c = 33; c < 127; ++c)
      glyphs.push_back({c, 0, 1, 1, 8, 16, {0, 0, 0.5f, 1}, c == '1' ? 0.3f : 0.5f, 0, c == 'A'});
    const PackedPair pair{'V', -0.1f};
    const auto font = PackedFont::Write({0.14f, 1, 0.2f, 1.2f, 0.7f, 0, 0}, glyphs, std::span(&pair, 1));
    const std::vector<std::byte> pixels(32 * 32);
    const auto page = PackedPage::Write({32, 32, PageFormat::Distance, pixels});
    BundleWriter writer;
    writer.Add(Font::standard, "", AssetKind::Font, font);
    writer.Add(PackedPage::Path(Font::standard, 0), "", AssetKind::Page, page);
    Assets::Add("game", BundleFile::Open(writer.Pack()));
  }
  SceneObject& Put(const char* text) {
    SceneObject& root = world.Place(text);
    world.Step();
    return root;
  }
  /// Draws the canvas, and returns the left and right end of all that it shows.
  Vec2 DrawAndGetEnds(SceneObject& root) {
    list.Begin(View::InPixels(1080, 1920), nullptr);
    root.Get<Canvas>()->Draw(list);
    list.Finish();
    Vec2 ends(1e9f, -1e9f);
    for (const Vertex& v : list.Vertices()) ends = {std::min(ends.x, v.at.x), std::max(ends.y, v.at.x)};
    return ends;
  }
  TestWorld world;
  DrawList list;
};

TEST_F(Texts, TypesetterBreaksLinesAndMeasuresThemWithoutTrailingBlanks) {
  const Asset<Font> font = Font::Standard();
  ASSERT_TRUE(font);
  // The text size is 10 and every letter is half as wide, so a line of 4 letters has a width of 20.
  // Exception: the letters of the pair AV are 1 closer together.
  struct {
    const char *name, *text;
    float maxWidth;  // 0: no limit
    std::vector<float> lineWidths;
  } cases[] = {{"plain", "abcd", 0, {20}},
               {"trailing blanks", "ab  ", 0, {10}},
               {"line breaks in the text", "ab \ncd\n", 0, {10, 10, 0}},
               {"words", "aaa bbb cc", 35, {35, 10}},
               {"words, slightly too wide", "aaa bbb cc", 34.9f, {15, 30}},
               {"a long word", "aaaaaaaa b", 20, {40, 5}},
               {"after a hyphen", "aaa-bbb", 20, {20, 15}},
               {"a kerned pair", "AV", 0, {9}}};
  Typesetter typesetter;
  for (auto& c : cases) {
    SCOPED_TRACE(c.name);
    typesetter.Set(c.text, {.font = font.Get(), .size = 10, .width = c.maxWidth});
    ASSERT_EQ(typesetter.Lines().size(), c.lineWidths.size());
    for (std::size_t i = 0; i < c.lineWidths.size(); ++i)
      EXPECT_NEAR(typesetter.Lines()[i].width, c.lineWidths[i], 1e-3f);
  }

  // the pen of the fourth letter, the first b, is at the start of the second line
  typesetter.Set("aaa bbb cc", {.font = font.Get(), .size = 10, .width = 34.9f});
  EXPECT_NEAR(typesetter.Letters()[3].pen.x, 0, 1e-3f);
  EXPECT_NEAR(typesetter.Letters()[3].pen.y, -12, 1e-3f) << "lines are 1.2 text sizes apart";
}

TEST_F(Texts, TypesetterFollowsKnownTagsInRichTextOnly) {
  const Asset<Font> font = Font::Standard();
  Typesetter typesetter;
  typesetter.Set("<color=#ff0000>b</color>c", {.font = font.Get(), .rich = true});
  ASSERT_EQ(typesetter.Letters().size(), 2u);
  EXPECT_EQ(typesetter.Letters()[0].colour, Colour::Hex(0xff0000));
  EXPECT_FALSE(typesetter.Letters()[1].colour);

  constexpr float letterWidth = 5;  // half the text size
  const std::string_view text = "a<color=#ff0000>b</color> <sprite name=none> <b";
  const std::string_view withoutKnownTags = "ab <sprite name=none> <b";
  typesetter.Set(text, {.font = font.Get(), .size = 10, .rich = true});
  EXPECT_NEAR(typesetter.Width(), letterWidth * float(withoutKnownTags.size()), 1e-3f);
  typesetter.Set(text, {.font = font.Get(), .size = 10, .rich = false});
  EXPECT_NEAR(typesetter.Width(), letterWidth * float(text.size()), 1e-3f);
}

TEST_F(Texts, TypesetterShowsInvalidBytesAsBoxesAndCanMakeDigitsEquallyWide) {
  const Asset<Font> font = Font::Standard();
  Typesetter typesetter;
  constexpr float digitWidth = 5, widthOfDigit1 = 3, boxWidth = 5;  // in this font, at size 10
  typesetter.Set("21", {.font = font.Get(), .size = 10});
  EXPECT_NEAR(typesetter.Width(), digitWidth + widthOfDigit1, 1e-3f);
  typesetter.Set("21", {.font = font.Get(), .size = 10, .evenDigits = true});
  EXPECT_NEAR(typesetter.Width(), 2 * digitWidth, 1e-3f);
  typesetter.Set("\xff\xc3", {.font = font.Get(), .size = 10});
  EXPECT_NEAR(typesetter.Width(), 2 * boxWidth, 1e-3f)
      << "invalid UTF-8 must be shown, one box for each byte";
}

TEST_F(Texts, LabelsArrangeTheirTextInTheirRectangle) {
  // Letters are half as wide as the text size, so "abcd" has a width of 80. The canvas has its middle at 540.
  SceneObject& page = Put("Page at=fill +Canvas\n  Label size=400,100 +Text text=abcd size=40");
  Text& label = *page.Find("Label")->Get<Text>();
  EXPECT_EQ(DrawAndGetEnds(page), Vec2(500, 580));
  label.Set("abcd   ");
  EXPECT_EQ(DrawAndGetEnds(page), Vec2(500, 580)) << "trailing blanks must not move the text";

  // A long text shrinks until it fits into the rectangle, from 340 to 740.
  label.Set("abcdabcdabcdabcdabcdabcdabcdabcd");
  const Vec2 ends = DrawAndGetEnds(page);
  EXPECT_GE(ends.x, 340);
  EXPECT_LE(ends.y, 740);
  EXPECT_GE(ends.y - ends.x, 380) << "the text must not shrink much more than it has to";

  // Lines of centred text get similar lengths (9 and 7 letters), but left-aligned ones fill up (14 and 2).
  // Each letter is 25 wide, so the longest lines have a width of 225 and 350.
  const std::string words =
      "Page at=fill +Canvas\n  Label size=400,200 +Text text=\"aaaa aaaa aaaa aa\" size=50";
  EXPECT_EQ(DrawAndGetEnds(Put(words.c_str())), Vec2(427.5f, 652.5f));
  EXPECT_EQ(DrawAndGetEnds(Put((words + " align=left").c_str())), Vec2(340, 690));

  // Without a size, a label is as wide as its text, so that a row can put it beside others.
  SceneObject& row =
      Put("Page at=fill +Canvas\n  Price size=0,80 +Row spacing=10\n    Icon size=50,50\n    Label +Text "
          "size=40 text=123");
  EXPECT_NEAR(Rect::Of(*row.Find("Price"))->Width(), 60 + 52, 0.01f)
      << "icon, spacing and digits, of which the 1 is narrower";
  row.Find("Price/Label")->Get<Text>()->Set("222222");
  EXPECT_NEAR(Rect::Of(*row.Find("Price"))->Width(), 60 + 120, 0.01f);
}

TEST_F(Texts, LabelsThatNameEachOtherInSameSizeAsShrinkTogether) {
  SceneObject& page = Put(R"(Page at=fill +Canvas
  Wide size=400,100 +Text text=abcd size=40 wrap=no sameSizeAs=/Narrow
  Narrow size=40,100 +Text text=ab size=40 wrap=no sameSizeAs=/Wide
)");
  Text& narrow = *page.Find("Narrow")->Get<Text>();
  // The text of Wide is never shorter than that of Narrow, so it sets the width of the whole picture.
  const auto widthOfWideText = [&] {
    const Vec2 ends = DrawAndGetEnds(page);
    return ends.y - ends.x;
  };
  const float fullWidth = 4 * 20;  // a letter is half as wide as high
  EXPECT_EQ(widthOfWideText(), fullWidth) << "labels that fit must keep their size";

  narrow.Set("abcd");  // twice as long as fits
  EXPECT_NEAR(widthOfWideText(), fullWidth / 2, 2) << "both labels must shrink";

  narrow.Object().SetActive(false);
  EXPECT_EQ(widthOfWideText(), fullWidth) << "an inactive label must not shrink the other one";
}

TEST_F(Texts, ACounterRewrittenEveryFrameAllocatesNothing) {
  SceneObject& page = Put("Page at=fill +Canvas\n  Score size=400,100 +Text evenDigits=yes edge=#4a2340");
  Text& score = *page.Find("Score")->Get<Text>();
  char digits[32];
  auto frame = [&](int i) {
    std::snprintf(digits, sizeof digits, "%d / 1200", 1000 + i);
    score.Set(digits);
    DrawAndGetEnds(page);
  };
  frame(0);
  const auto before = Memory::Allocations();
  for (int i = 1; i < 100; ++i) frame(i);
  EXPECT_EQ(Memory::Allocations(), before);
}

TEST_F(Texts, SwitchingTheLanguageChangesTermsAndLabels) {
  Terms::Import(
      "Key,English,German\r\nMisc/Cancel,Cancel,Abbrechen\r\n\"Rate Us/Text\",\"a, "
      "\"\"b\"\"\nc\",\r\nMisc/Ok,Ok,Gut");
  EXPECT_TRUE(Terms::SetLanguage("English", "en", /*remember=*/false));
  EXPECT_EQ(Terms::Get("Rate Us/Text"), "a, \"b\"\nc")
      << "a quoted term may have commas, quotes and line breaks";
  EXPECT_EQ(Terms::Get("Misc/None"), "");
  SceneObject& page = Put("Page at=fill +Canvas\n  Label size=900,100 +Text key=Misc/Cancel size=40");
  const Text& label = *page.Find("Label")->Get<Text>();
  // Each letter is 20 wide, and the middle of the canvas is at 540.
  EXPECT_EQ(DrawAndGetEnds(page), Vec2(480, 600)) << "the 6 letters of Cancel";
  EXPECT_FALSE(Terms::HasStoredChoice()) << "English was set with remember=false";
  EXPECT_TRUE(Terms::SetLanguage("German", "de"));
  EXPECT_TRUE(Terms::HasStoredChoice());
  EXPECT_EQ(DrawAndGetEnds(page), Vec2(450, 630)) << "the 9 letters of Abbrechen";
  EXPECT_EQ(label.Value(), "Abbrechen");
  EXPECT_EQ(Terms::Get("Rate Us/Text"), "") << "a missing translation must be empty";
  EXPECT_FALSE(Terms::SetLanguage("Klingon", "tlh"));
  EXPECT_EQ(Terms::Code(), "de");
  Terms::Import("Key;German;French\nMisc/Cancel;Nein, zurück;Annuler");
  EXPECT_EQ(label.Value(), "Nein, zurück")
      << "Import must read files with semicolons, as German spreadsheets write them";
  EXPECT_EQ(Terms::Get("Misc/Ok"), "Gut") << "Import must keep the terms that the new file lacks";
}

}  // namespace
}  // namespace Engine
