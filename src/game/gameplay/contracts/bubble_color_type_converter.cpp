#include "game/gameplay/contracts/bubble_color_type_converter.h"

#include <algorithm>

namespace QIV::Gameplay {

using namespace BubbleTypeExtension;

void BubbleColorTypeConverter::SetColors(std::span<const BubbleColor> colors) {
  if (typesByColor.Count() && std::equal(colors.begin(), colors.end(), available.begin(), available.end()))
    return;
  colorsByType.Clear();
  typesByColor.Clear();
  auto pair = [this](BubbleType type, BubbleColor color) {
    colorsByType.Add(type, color);
    typesByColor.Add(color, type);
  };
  pair(BubbleType::None, BubbleColor::None);
  pair(BubbleType::RandomColor, BubbleColor::Random);
  int place = 0;
  for (BubbleColor color : colors)
    if (!typesByColor.ContainsKey(color)) pair(static_cast<BubbleType>(++place), color);
  available.assign(colors.begin(), colors.end());
}

BubbleType BubbleColorTypeConverter::Convert(BubbleColor color) const {
  BubbleType type;
  return typesByColor.TryGetValue(color, type) ? type : BubbleType::None;
}

BubbleColor BubbleColorTypeConverter::Convert(BubbleType type) const {
  BubbleColor color;
  if (!IsColoredOrRandom(type)) return BubbleColor::None;
  return colorsByType.TryGetValue(static_cast<BubbleType>(UnitDigit(type)), color) ? color
                                                                                   : BubbleColor::None;
}

BubbleType BubbleColorTypeConverter::Convert(BubbleType type, BubbleColor color) const {
  if (!IsColoredOrRandom(type)) return type;
  const BubbleType place = Convert(color);
  if (place == BubbleType::None) return BubbleType::None;
  return static_cast<BubbleType>(static_cast<int>(type) - UnitDigit(type) + static_cast<int>(place));
}

bool BubbleColorTypeConverter::CheckIfBubbleTypeIsValidForThisLevel(BubbleType type,
                                                                    bool typeNoneIsValid) const {
  if (type == BubbleType::None) return typeNoneIsValid;
  return !IsColoredOrRandom(type) || Convert(type) != BubbleColor::None;
}

bool BubbleColorTypeConverter::CheckIfBubbleTypeIsAColor(BubbleType type, bool randomIsNotAColor,
                                                         bool thisColorShouldBeAllowedInThisLevel) const {
  const bool isColor = randomIsNotAColor ? IsColored(type) : IsColoredOrRandom(type);
  return isColor && (!thisColorShouldBeAllowedInThisLevel || Convert(type) != BubbleColor::None);
}

BubbleTypeCounter::BubbleTypeCounter() {
  using enum BubbleType;
  BeginWith({None,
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
  BeginWith({None, Random, Blue, Green, Orange, Red, Yellow, Purple});
}

}  // namespace QIV::Gameplay
