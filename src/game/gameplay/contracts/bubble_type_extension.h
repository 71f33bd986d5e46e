// Functions for BubbleType and BubbleColor, for example whether a bubble has a colour.
#pragma once
#include <span>

#include "engine/base/math.h"
#include "game/gameplay/contracts/bubble_type.h"

namespace QIV::Gameplay {

class IBasicBubbleInfo;
enum class HexFieldHighlightTypes : std::int32_t;

namespace BubbleTypeExtension {

constexpr int UnitDigit(BubbleType type) { return static_cast<int>(type) % 10; }
constexpr bool IsInFamily(BubbleType type, int base) {
  return static_cast<int>(type) >= base && static_cast<int>(type) <= base + 6;
}

constexpr bool IsBasicColoredOrRandomType(BubbleType type) { return IsInFamily(type, 0); }
constexpr bool IsBasicColoredType(BubbleType type) {
  return IsBasicColoredOrRandomType(type) && type != BubbleType::RandomColor;
}
constexpr bool IsRandom(BubbleType type) { return UnitDigit(type) == 0; }
constexpr bool IsColored(BubbleType type) { return UnitDigit(type) >= 1 && UnitDigit(type) <= 6; }
constexpr bool IsColoredOrRandom(BubbleType type) { return IsRandom(type) || IsColored(type); }
/// Returns the family of a coloured type, such as GhostRandom for GhostColor2, and any other type unchanged.
constexpr BubbleType GetTemplateBubbleType(BubbleType type) {
  return IsColoredOrRandom(type) ? static_cast<BubbleType>(static_cast<int>(type) / 10 * 10) : type;
}
constexpr bool IsBasicColorOrRandomOilBubble(BubbleType type) { return IsInFamily(type, 260); }
bool IsOilBubble(const IBasicBubbleInfo& bubble);
constexpr bool IsGrumpyGhost(BubbleType type) { return IsInFamily(type, 50); }

/// Returns the shape that the bubble covers on the rack.
HexFieldHighlightTypes GetFootprint(BubbleType type);

std::span<const BubbleType> AnimalRescueTypes();
std::span<const BubbleType> BossBubbleTypes();
bool IsAnimalRescue(BubbleType type);
bool IsBossBubble(BubbleType type);
constexpr bool IsAnchor(BubbleType type) { return IsInFamily(type, 230); }
constexpr bool IsBarrier(BubbleType type) {
  return type == BubbleType::BouncyBarrierBubble || type == BubbleType::DeadlyBarrierBubble;
}
/// Returns true for bubbles that wheels can't move and spawners can't replace: big ones, bosses and barriers.
bool IsFixedInPlace(BubbleType type);
constexpr bool IsPowerUp(BubbleType type) {
  return type == BubbleType::PowerupFireBall || type == BubbleType::ClusterBomb ||
         type == BubbleType::RainbowBlastBubble;
}
constexpr bool IsSpecialPower(BubbleType type) { return type == BubbleType::SpecialPowerFireBall; }
constexpr bool IsSpecialOrPowerUp(BubbleType type) { return IsSpecialPower(type) || IsPowerUp(type); }

}  // namespace BubbleTypeExtension

namespace BubbleColorExtension {

constexpr bool IsColor(BubbleColor color) {
  return color != BubbleColor::Random && color != BubbleColor::None;
}
/// Returns the colour for effects and pop-ups: grey for None and Random.
Engine::Colour ToColor(BubbleColor color);

}  // namespace BubbleColorExtension

}  // namespace QIV::Gameplay
