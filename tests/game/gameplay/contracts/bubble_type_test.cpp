/*
 * Checks how bubble types, colours and a level's list of colours fit together. Free functions sort
 * a type by its kind and tell whether its colour is random or fixed; they need no level. A
 * BubbleColorTypeConverter is built from a list of colours and translates between types and
 * colours. Which colour a numbered type gets depends on the order of that list, so the answers
 * change when the list does.
 */
#include <gtest/gtest.h>

#include "game/gameplay/contracts/bubble_color_type_converter.h"

namespace QIV::Gameplay {
namespace {

using namespace BubbleTypeExtension;
using enum BubbleType;

// A type with a fixed colour has the random type of its kind as its template, so Color5 leads to
// RandomColor. The types with neither flag are their own template.
TEST(BubbleTypes, KnowTheirTemplateAndWhetherTheirColourIsRandom) {
  struct {
    BubbleType type, expectedTemplate;
    bool random, colored;
  } cases[] = {{None, None, false, false},
               {RandomColor, RandomColor, true, false},
               {Color5, RandomColor, false, true},
               {EtherealColor1, EtherealRandom, false, true},
               {CoverBubbleR2Random, CoverBubbleR2Random, true, false},
               {CoverBubbleR3Color6, CoverBubbleR3Random, false, true},
               {TriangleBubbleFlatTop, TriangleBubbleFlatTop, false, false},
               {WoodBubbleLevel4, WoodBubbleLevel4, false, false}};
  for (auto& c : cases) {
    SCOPED_TRACE(Engine::NamesOf<BubbleType>::Name(c.type));
    EXPECT_EQ(GetTemplateBubbleType(c.type), c.expectedTemplate);
    EXPECT_EQ(IsRandom(c.type), c.random);
    EXPECT_EQ(IsColored(c.type), c.colored);
  }
}

// A level lists its colours. The type Color1 stands for the first one, and so on. Repeated colours don't
// count.
TEST(BubbleColorTypeConverter, ConvertsBetweenColoursAndTheirNumbersInTheLevel) {
  using enum BubbleColor;
  // Purple stands here twice but gets one number: Purple is 1, Red 2 and Blue 3, although Blue is
  // fourth in the list.
  const std::vector coloursOfLevel{Purple, Red, Purple, Blue};
  BubbleColorTypeConverter converter(coloursOfLevel);
  EXPECT_EQ(converter.AmountOfColorTypesAvailableInThisLevel(), 3);
  EXPECT_EQ(converter.AvailableBubbleColorsInThisLevel(), coloursOfLevel);

  // From types to colours
  EXPECT_EQ(converter.Convert(Color1), Purple);
  EXPECT_EQ(converter.Convert(GhostColor3), Blue);
  EXPECT_EQ(converter.Convert(Color4), BubbleColor::None);
  EXPECT_EQ(converter.Convert(OilBubbleRandom), Random);
  EXPECT_EQ(converter.Convert(FireBall), BubbleColor::None);

  // From colours to types
  EXPECT_EQ(converter.Convert(Red), Color2);
  EXPECT_EQ(converter.Convert(Green), BubbleType::None);

  // From a bubble's type to the same kind of bubble in another colour
  EXPECT_EQ(converter.Convert(OilBubbleColor3, Purple), OilBubbleColor1);
  EXPECT_EQ(converter.Convert(GhostColor2, Random), GhostRandom);
  // Green isn't in the level, so there is no such bubble. The fireball below has no colour to
  // change and stays as it is.
  EXPECT_EQ(converter.Convert(Color2, Green), BubbleType::None);
  EXPECT_EQ(converter.Convert(FireBall, Red), FireBall);

  // New colours replace the old ones and are numbered afresh: Red was 2 and is now 1.
  converter.SetColors(std::vector{Red, Purple});
  EXPECT_EQ(converter.Convert(Color1), Red);
}

TEST(BubbleColorTypeConverter, KnowsWhichTypesAreColoursAndValidInTheLevel) {
  const BubbleColorTypeConverter converter(std::vector{BubbleColor::Red, BubbleColor::Blue});
  EXPECT_TRUE(converter.CheckIfBubbleTypeIsValidForThisLevel(Color2));
  EXPECT_FALSE(converter.CheckIfBubbleTypeIsValidForThisLevel(Color3)) << "the level has only two colours";
  EXPECT_TRUE(converter.CheckIfBubbleTypeIsValidForThisLevel(Wheel));
  EXPECT_FALSE(converter.CheckIfBubbleTypeIsValidForThisLevel(None, /*typeNoneIsValid=*/false));
  EXPECT_FALSE(converter.CheckIfBubbleTypeIsAColor(RandomColor, /*randomIsNotAColor=*/true));

  // The kinds differ, but the number is the same, which is enough for equal colours.
  EXPECT_TRUE(BubbleColorTypeConverter::EqualColors(Color2, GhostColor2));
  EXPECT_FALSE(BubbleColorTypeConverter::EqualColors(RandomColor, GhostRandom))
      << "two random bubbles may get different colours";
}

}  // namespace
}  // namespace QIV::Gameplay
