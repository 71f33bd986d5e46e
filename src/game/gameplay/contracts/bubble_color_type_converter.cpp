/*
 * Maps a level's colours to numbered bubble types and back, and sets up counters with zeros.
 * SetColors builds two tables that mirror each other, and the Convert overloads and both checks
 * read them. Numbers follow the order of the list, so the same type can mean another colour after
 * the next SetColors.
 */
#include "game/gameplay/contracts/bubble_color_type_converter.h"

#include <algorithm>

namespace QIV::Gameplay {

using namespace BubbleTypeExtension;

void BubbleColorTypeConverter::SetColors(std::span<const BubbleColor> colors) {
  // The count lets the first call through even if `colors` is empty and so equals the empty
  // availableColors. Otherwise None and Random would get no entries.
  if (typesByColor.Count() &&
      std::equal(colors.begin(), colors.end(), availableColors.begin(), availableColors.end()))
    return;  // The list hasn't changed.
  colorsByType.Clear();
  typesByColor.Clear();
  auto addPair = [this](BubbleType type, BubbleColor color) {
    colorsByType.Add(type, color);
    typesByColor.Add(color, type);
  };
  addPair(BubbleType::None, BubbleColor::None);
  addPair(BubbleType::RandomColor, BubbleColor::Random);
  int colorNumber = 0;  // the types Color1, Color2 and so on have the numbers 1, 2 and so on
  // A repeated colour is skipped and uses up no number: Blue, Red, Blue, Green gives Blue 1, Red 2
  // and Green 3. None and Random are skipped too, because they already have entries.
  for (BubbleColor color : colors)
    if (!typesByColor.ContainsKey(color)) addPair(static_cast<BubbleType>(++colorNumber), color);
  availableColors.assign(colors.begin(), colors.end());
}

BubbleType BubbleColorTypeConverter::Convert(BubbleColor color) const {
  BubbleType type;
  return typesByColor.TryGetValue(color, type) ? type : BubbleType::None;
}

BubbleColor BubbleColorTypeConverter::Convert(BubbleType type) const {
  BubbleColor color;
  // Without this check, an uncoloured type would get a colour if its unit digit happened to match
  // an entry.
  if (!IsColoredOrRandom(type)) return BubbleColor::None;
  return colorsByType.TryGetValue(static_cast<BubbleType>(UnitDigit(type)), color) ? color
                                                                                   : BubbleColor::None;
}

BubbleType BubbleColorTypeConverter::Convert(BubbleType type, BubbleColor color) const {
  if (!IsColoredOrRandom(type)) return type;
  const BubbleType plainType = Convert(color);
  if (plainType == BubbleType::None) return BubbleType::None;
  // Swaps only the unit digit, so the bubble keeps its variant. For example, type 43 with the
  // colour of Color2 becomes 43 - 3 + 2 = 42.
  return static_cast<BubbleType>(static_cast<int>(type) - UnitDigit(type) + static_cast<int>(plainType));
}

bool BubbleColorTypeConverter::CheckIfBubbleTypeIsValidForThisLevel(BubbleType type,
                                                                    bool typeNoneIsValid) const {
  // Uncoloured types are valid with every list; a coloured one needs an entry for its unit digit.
  if (type == BubbleType::None) return typeNoneIsValid;
  return !IsColoredOrRandom(type) || Convert(type) != BubbleColor::None;
}

bool BubbleColorTypeConverter::CheckIfBubbleTypeIsAColor(BubbleType type, bool randomIsNotAColor,
                                                         bool thisColorShouldBeAllowedInThisLevel) const {
  const bool isColor = randomIsNotAColor ? IsColored(type) : IsColoredOrRandom(type);
  // If the last argument is false, the current list of colours has no influence.
  return isColor && (!thisColorShouldBeAllowedInThisLevel || Convert(type) != BubbleColor::None);
}

/// Adds entries for the most common types in advance. A new type needs no entry here, because it gets one
/// when its first bubble is counted.
BubbleTypeCounter::BubbleTypeCounter() {
  using enum BubbleType;
  AddZeroCounts({None,
                 RandomColor,
                 Color1,
                 Color2,
                 Color3,
                 Color4,
                 Color5,
                 Color6,
                 EtherealRandom,
                 EtherealColor1,
                 EtherealColor2,
                 EtherealColor3,
                 EtherealColor4,
                 EtherealColor5,
                 EtherealColor6,
                 FireBall,
                 PowerupFireBall,
                 SpecialPowerFireBall,
                 ThreeFireBalls,
                 GhostRandom,
                 GhostColor1,
                 GhostColor2,
                 GhostColor3,
                 GhostColor4,
                 GhostColor5,
                 GhostColor6,
                 BlockerBubble,
                 ClusterBombRackVariant1,
                 ClusterBombRackVariant2,
                 ClusterBombRackVariant3});
}

BubbleColorCounter::BubbleColorCounter() {
  using enum BubbleColor;
  // Unlike the types above, these are plain colours, without variants.
  AddZeroCounts({None, Random, Blue, Green, Orange, Red, Yellow, Purple});
}

}  // namespace QIV::Gameplay
