// How the pet shop darkens the pets that the player does not own.
#pragma once
#include "engine/base/math.h"
#include "engine/describe/description.h"

namespace QIV {

enum class PetShadowing { None, LockedShadowing, UnlockedShadowing };

/// Inner colours are for what faces the player, outer ones for rim and outline.
struct PetShadowingColors {
  static void Describe(Engine::Description<PetShadowingColors>& d) {
    using C = PetShadowingColors;
    d.Fields<&C::lockedSectionInnerShadowColor, &C::lockedSectionOuterShadowColor,
             &C::unlockedSectionInnerShadowColor, &C::unlockedSectionOuterShadowColor>();
  }
  /// Returns transparent colours, for screens that don't darken pets.
  static PetShadowingColors Default() {
    constexpr Engine::Colour none{0, 0, 0, 0};
    return {none, none, none, none};
  }

  Engine::Colour lockedSectionInnerShadowColor = Engine::Colour::Hex(0x2a2050);
  Engine::Colour lockedSectionOuterShadowColor = Engine::Colour::Hex(0x4d4088);
  Engine::Colour unlockedSectionInnerShadowColor = Engine::Colour::Hex(0x54388c);
  Engine::Colour unlockedSectionOuterShadowColor = Engine::Colour::Hex(0x9a6bc0);
};

}  // namespace QIV
