#include <gtest/gtest.h>

#include "game/gameplay/contracts/bubble_color_type_converter.h"

namespace QIV::Gameplay {
namespace {

using namespace BubbleTypeExtension;
using enum BubbleType;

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

// A level lists its colours. Color1 is the first colour of the list, and so on.
TEST(BubbleColorTypeConverter, ConvertsBetweenColoursAndTheirNumbersInTheLevel) {
  using enum BubbleColor;
  BubbleColorTypeConverter c(std::vector{Purple, Red, Purple, Blue});
  EXPECT_EQ(c.AmountOfColorTypesAvailableInThisLevel(), 3);
  EXPECT_EQ(c.AvailableBubbleColorsInThisLevel().size(), 4u);

  // From types to colours
  EXPECT_EQ(c.Convert(Color1), Purple);
  EXPECT_EQ(c.Convert(GhostColor3), Blue);
  EXPECT_EQ(c.Convert(Color4), BubbleColor::None);
  EXPECT_EQ(c.Convert(OilBubbleRandom), Random);
  EXPECT_EQ(c.Convert(FireBall), BubbleColor::None);

  // From colours to types, which can keep the kind of another type
  EXPECT_EQ(c.Convert(Red), Color2);
  EXPECT_EQ(c.Convert(Green), BubbleType::None);
  EXPECT_EQ(c.Convert(OilBubbleColor3, Purple), OilBubbleColor1);
  EXPECT_EQ(c.Convert(GhostColor2, Random), GhostRandom);
  EXPECT_EQ(c.Convert(Color2, Green), BubbleType::None);
  EXPECT_EQ(c.Convert(FireBall, Red), FireBall);

  // Types with a colour that the level lacks are invalid.
  EXPECT_FALSE(c.CheckIfBubbleTypeIsValidForThisLevel(Color5));
  EXPECT_FALSE(c.CheckIfBubbleTypeIsValidForThisLevel(BubbleType::None, false));
  EXPECT_TRUE(c.CheckIfBubbleTypeIsValidForThisLevel(Wheel));
  EXPECT_FALSE(c.CheckIfBubbleTypeIsAColor(RandomColor, true));
  EXPECT_TRUE(BubbleColorTypeConverter::EqualColors(Color2, GhostColor2));
  EXPECT_FALSE(BubbleColorTypeConverter::EqualColors(RandomColor, GhostRandom));
  c.SetColors(std::vector{Red, Purple});
  EXPECT_EQ(c.Convert(Color1), Red);
}

}  // namespace
}  // namespace QIV::Gameplay
