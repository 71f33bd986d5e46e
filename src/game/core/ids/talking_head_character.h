// The characters that speak in toasters.
#pragma once
#include <cstdint>

#include "engine/describe/names.h"

namespace QIV::FTUE {

// None is -1 because 0 is already a character: a value-initialized variable means HeroCharacter,
// so "nobody" must be set explicitly.
enum class TalkingHeadCharacter : std::int32_t {
  None = -1,
  HeroCharacter = 0,
  PowerupFireBallBubble = 1,
  PowerupClusterBombBubble = 2,
  PowerupRainbowBlastBubble = 3,
  PreGameBoostExtendedAim = 4,
  PreGameBoostExtraBubble = 5,
  PreGameBoostAdditionalSlot = 6,
  SpecialPowerFireBallBubble = 7,
  SecondCharacter = 8,
  ThirdCharacter = 9,
  HeroStatic = 10,
};
// The range starts at -1, so None is included.
Engine::Enum<TalkingHeadCharacter::None, TalkingHeadCharacter::HeroStatic> Names(TalkingHeadCharacter);

}  // namespace QIV::FTUE
