// Effects that bubbles request by name. An effect without a template shows nothing.
#pragma once
#include <cstdint>

#include "engine/describe/names.h"

namespace QIV::Gameplay {

// Groups of related effects start at multiples of ten. The gaps leave room to add an effect to a
// group without renumbering the others.
enum class SpecialPFX : std::int32_t {
  // As None is -1, a zero-initialised value isn't None and matches no enumerator.
  None = -1,
  SpecialPowerFireBall = 10,
  SpecialPowerFireBallCharge = 11,
  SpecialPowerFireBallFadeIn = 12,
  SpecialPowerFireBallIdle = 13,
  SpecialPowerFireBallTrail = 14,
  SpecialPowerFireBallExplosionRadius1 = 15,
  SpecialPowerFireBallExplosionInRackRadius1 = 16,
  ClusterBomb = 20,
  ClusterBombCharge = 21,
  ClusterBombFadeIn = 22,
  ClusterBombIdle = 23,
  ClusterBombTrail = 24,
  ClusterBombExplosionRadius1 = 25,
  ClusterBombSplinter = 26,
  ClusterBombSplinterExplosionRadius0 = 27,
  RainbowBubble = 30,
  RainbowBubbleCharge = 31,
  RainbowBubbleFadeIn = 32,
  RainbowBubbleIdle = 33,
  RainbowBubbleBeam = 34,
  RainbowBubbleVictumExplosionRadius0 = 35,
  ChargerLink = 40,
  SpawnerOnBubbleSpawn = 50,
  LineBlastBubble = 60,
  LineBlastBubbleExplosionRadius0 = 61,
  TopRowSparkles = 70,
  AnchorBubbleSplashAdding = 80,
  AnchorBubbleSplashRemoval = 81,
  // The offsets in this group mirror those of 10 to 16: the trail is 94 here and 14 there.
  PowerUpFireBall = 90,
  PowerUpFireBallCharge = 91,
  PowerUpFireBallFadeIn = 92,
  PowerUpFireBallIdle = 93,
  PowerUpFireBallTrail = 94,
  PowerUpFireBallExplosionRadius9 = 95,
  PowerUpFireBallExplosionInRackRadius9 = 96,
  OilBubbleSplash = 100,
  CollectionHazardSpawned = 110,
  CollectionHazardHit = 111,
  FreezerHazardShattering = 120,
  FreezerHazardFreezing = 121,
  WoodSplinters = 130,
  ThornPrick = 131,
  ChargeDrain = 132,
};
// The bounds are the lowest and the highest value, -1 and 132. An effect numbered above 132 would
// lie outside them.
Engine::Enum<SpecialPFX::None, SpecialPFX::ChargeDrain> Names(SpecialPFX);

}  // namespace QIV::Gameplay
