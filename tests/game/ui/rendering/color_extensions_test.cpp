/*
 * Tests the conversion of colours to and from hexadecimal text and hue, saturation and brightness,
 * and a generator that hands out a fixed sequence of distinct colours. Most conversions are
 * compared with a small tolerance, because a channel in text has only 256 steps.
 */
#include "game/ui/rendering/color_extensions.h"

#include <gtest/gtest.h>

namespace ColorExtensions {
namespace {

using Engine::Colour;

void ExpectNear(Colour colour, Colour expected) {
  const float all[][2] = {
      {colour.r, expected.r}, {colour.g, expected.g}, {colour.b, expected.b}, {colour.a, expected.a}};
  for (auto& [is, should] : all) EXPECT_NEAR(is, should, 0.001f);
}

TEST(ColorExtensions, ConvertColoursFromAndToHexadecimalText) {
  // 0.5 * 255 is 127.5, and the fraction is dropped, which gives 7F. The alpha of 0.2 does not
  // appear in the text.
  EXPECT_EQ(ToWebString({1, 0.5f, 0, 0.2f}), "#FF7F00");
  // 7F is 127, and 127 / 255 is 0.498, so a colour may come back slightly changed. Without alpha
  // in the text, the colour is opaque.
  ExpectNear(FromWebString("#FF7F00"), {1, 0.498f, 0, 1});
  for (const char* text : {"80FF00", "#80ff00", "0x80FF00"}) ExpectNear(HexToColor(text), {0.502f, 1, 0, 1});
  ExpectNear(HexToColor("80FF0040"), {0.502f, 1, 0, 0.251f});
  // The last text has the right length of six, and a parser that accepts signs would read it as
  // three numbers.
  for (const char* text : {"", "#", "80FF", "#80FF0", "80FFxy", "-1-1-1"}) {
    EXPECT_THROW(HexToColor(text), std::invalid_argument) << text;
    EXPECT_THROW(FromWebString(text), std::invalid_argument) << text;
  }
}

TEST(ColorExtensions, ConvertColoursToHueSaturationAndBrightnessAndBack) {
  // For the dark green, the largest channel 0.5 is the brightness, and (0.5 - 0.25) / 0.5 gives
  // the saturation 0.5. Greys have no hue and get 0, which differs from red at 360.
  const struct {
    Colour colour;
    Engine::Vec3 hsv;  // the hue in degrees, with red at 360. Saturation and brightness: up to 1
  } cases[] = {{{1, 0, 0}, {360, 1, 1}},           {{1, 1, 0}, {60, 1, 1}},
               {{0, 1, 1}, {180, 1, 1}},           {{0.5f, 0, 1}, {270, 1, 1}},
               {{1, 0.5f, 0}, {30, 1, 1}},         {{0.25f, 0.5f, 0.25f}, {120, 0.5f, 0.5f}},
               {{0.5f, 0.5f, 0.5f}, {0, 0, 0.5f}}, {{0, 0, 0}, {0, 0, 0}}};
  for (auto& c : cases) {
    const Engine::Vec3 hsv = ToHSV(c.colour);
    SCOPED_TRACE(hsv.x);
    EXPECT_NEAR(hsv.x, c.hsv.x, 0.01f);
    EXPECT_NEAR(hsv.y, c.hsv.y, 0.001f);
    EXPECT_NEAR(hsv.z, c.hsv.z, 0.001f);
    ExpectNear(FromHSV(hsv.x, hsv.y, hsv.z), c.colour);
  }
  // Hues wrap around: -90 + 360 is 270.
  ExpectNear(ColorFromHue(-90), ColorFromHue(270));
  ExpectNear(ColorFromHue(-90), {0.5f, 0, 1, 1});
}

TEST(ColourGenerator, Gives896DifferentColoursTheMostDifferentFirst) {
  Vexo::Colors::ColourGenerator generator;
  std::vector<std::string> all;
  for (int i = 0; i < 896; ++i) all.push_back(ToWebString(generator.NextColour()));
  EXPECT_THROW(generator.NextColour(), std::out_of_range);
  // Seven mixes of red, green and blue at full brightness, then the same seven at half of it, at a quarter,
  // at three quarters, and so on.
  const std::pair<int, const char*> known[] = {
      {0, "#FF0000"},  {1, "#00FF00"},  {2, "#0000FF"},  {3, "#FFFF00"},  {4, "#FF00FF"},
      {5, "#00FFFF"},  {6, "#FFFFFF"},  {7, "#800000"},  {14, "#400000"}, {21, "#C00000"},
      {28, "#200000"}, {49, "#E00000"}, {56, "#100000"}, {895, "#FEFEFE"}};
  // Colour i is mix i % 7 at brightness step i / 7. So the last one, 895 = 127 * 7 + 6, is the
  // white mix at step 127.
  for (auto& [i, colour] : known) EXPECT_EQ(all[static_cast<std::size_t>(i)], colour) << i;
  // Sorting puts equal texts next to each other, as adjacent_find needs. It must come after the
  // checks by index.
  std::sort(all.begin(), all.end());
  EXPECT_EQ(std::adjacent_find(all.begin(), all.end()), all.end()) << "no colour may come twice";
}

}  // namespace
}  // namespace ColorExtensions
