/*
 * Answers questions about bubble types from fixed tables and switches, and keeps no changing
 * state. GetFootprint reduces a coloured type to its family before it picks a shape.
 * IsFixedInPlace combines that shape with the boss table and the barrier test.
 */
#include "game/gameplay/contracts/bubble_type_extension.h"

#include <algorithm>

#include "game/gameplay/contracts/i_bubble.h"

namespace QIV::Gameplay {

namespace BubbleTypeExtension {

namespace {
// AnimalRescueTypes and BossBubbleTypes return views of these arrays, which exist as long as the
// program runs, so callers can keep the spans.
constexpr BubbleType animals[] = {BubbleType::AnimalBubbleR1, BubbleType::AnimalBubbleR2,
                                  BubbleType::AnimalBubbleR3, BubbleType::TriangleBubblePointyTop,
                                  BubbleType::TriangleBubbleFlatTop};
constexpr BubbleType bosses[] = {BubbleType::BossBubbleR1,        BubbleType::BossBubbleR2,
                                 BubbleType::BossBubbleR3,        BubbleType::BossSpawnerBubbleR1,
                                 BubbleType::BossSpawnerBubbleR2, BubbleType::BossSpawnerBubbleR3};
}  // namespace

bool IsOilBubble(const IBasicBubbleInfo& bubble) { return IsBasicColorOrRandomOilBubble(bubble.Type()); }

/// R1 is a single field. R2 and R3 are hexagons: the centre with one or two rings of fields around it.
HexFieldHighlightTypes GetFootprint(BubbleType type) {
  // One case serves a whole family: CoverBubbleR2Color3 is 113, and 113 / 10 * 10 = 110, which is
  // CoverBubbleR2Random. AnimalBubbleR2 (78) has no colour digit and stays as it is.
  switch (GetTemplateBubbleType(type)) {
    case BubbleType::AnimalBubbleR2:
    case BubbleType::CoverBubbleR2Random:
    case BubbleType::BossBubbleR2:
    case BubbleType::BossSpawnerBubbleR2: return HexFieldHighlightTypes::R2;
    case BubbleType::AnimalBubbleR3:
    case BubbleType::CoverBubbleR3Random:
    case BubbleType::BossBubbleR3:
    case BubbleType::BossSpawnerBubbleR3: return HexFieldHighlightTypes::R3;
    case BubbleType::TriangleBubblePointyTop: return HexFieldHighlightTypes::TrianglePointyTop;
    case BubbleType::TriangleBubbleFlatTop: return HexFieldHighlightTypes::TriangleFlatTop;
    default: return HexFieldHighlightTypes::R1;
  }
}

std::span<const BubbleType> AnimalRescueTypes() { return animals; }
std::span<const BubbleType> BossBubbleTypes() { return bosses; }
bool IsAnimalRescue(BubbleType type) {
  return std::find(std::begin(animals), std::end(animals), type) != std::end(animals);
}
bool IsBossBubble(BubbleType type) {
  return std::find(std::begin(bosses), std::end(bosses), type) != std::end(bosses);
}
// The footprint only finds shapes larger than one field. BossBubbleR1, BossSpawnerBubbleR1 and the
// barriers are R1, so they need tests of their own.
bool IsFixedInPlace(BubbleType type) {
  return GetFootprint(type) != HexFieldHighlightTypes::R1 || IsBossBubble(type) || IsBarrier(type);
}

}  // namespace BubbleTypeExtension

Engine::Colour BubbleColorExtension::ToColor(BubbleColor color) {
  switch (color) {
    case BubbleColor::Red: return Engine::Colour::Hex(0xff3c00);
    case BubbleColor::Blue: return Engine::Colour::Hex(0x0f8afe);
    case BubbleColor::Green: return Engine::Colour::Hex(0x16ac1a);
    case BubbleColor::Yellow: return Engine::Colour::Hex(0xffe114);
    case BubbleColor::Purple: return Engine::Colour::Hex(0xe32ce2);
    case BubbleColor::Orange: return Engine::Colour::Hex(0xff7f50);
    case BubbleColor::None:
    case BubbleColor::Random: break;
  }
  // Values outside the enum get this grey too, because the switch has no default.
  return {0.5f, 0.5f, 0.5f, 1};
}

}  // namespace QIV::Gameplay
