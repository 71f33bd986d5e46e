// What kinds of bubble there are. The numbers are part of the level format and never change.
#pragma once
#include <cstdint>

#include "engine/describe/names.h"

namespace QIV::Gameplay {

/// The last digit of a number is the bubble's colour: 0 is random, 1 to 6 are the colours of the level, and 7
/// to 9 mean no colour. Bubbles with R1, R2 or R3 in their names cover 1, 7 or 19 fields.
enum class BubbleType : std::int32_t {
  None = -1,
  RandomColor = 0,
  Color1 = 1,
  Color2 = 2,
  Color3 = 3,
  Color4 = 4,
  Color5 = 5,
  Color6 = 6,
  EtherealRandom = 20,
  EtherealColor1 = 21,
  EtherealColor2 = 22,
  EtherealColor3 = 23,
  EtherealColor4 = 24,
  EtherealColor5 = 25,
  EtherealColor6 = 26,
  FireBall = 37,
  SpecialPowerFireBall = 38,
  PowerupFireBall = 39,
  ThreeFireBalls = 47,
  GhostRandom = 50,
  GhostColor1 = 51,
  GhostColor2 = 52,
  GhostColor3 = 53,
  GhostColor4 = 54,
  GhostColor5 = 55,
  GhostColor6 = 56,
  BlockerBubble = 67,
  AnimalBubbleR1 = 77,
  AnimalBubbleR2 = 78,
  AnimalBubbleR3 = 79,
  ClusterBomb = 87,
  Spawner = 97,
  ActiveBlockerRandom = 100,
  ActiveBlockerColor1 = 101,
  ActiveBlockerColor2 = 102,
  ActiveBlockerColor3 = 103,
  ActiveBlockerColor4 = 104,
  ActiveBlockerColor5 = 105,
  ActiveBlockerColor6 = 106,
  CoverBubbleR2Random = 110,
  CoverBubbleR2Color1 = 111,
  CoverBubbleR2Color2 = 112,
  CoverBubbleR2Color3 = 113,
  CoverBubbleR2Color4 = 114,
  CoverBubbleR2Color5 = 115,
  CoverBubbleR2Color6 = 116,
  CoverBubbleR3Random = 120,
  CoverBubbleR3Color1 = 121,
  CoverBubbleR3Color2 = 122,
  CoverBubbleR3Color3 = 123,
  CoverBubbleR3Color4 = 124,
  CoverBubbleR3Color5 = 125,
  CoverBubbleR3Color6 = 126,
  Wheel = 137,
  BossBubbleR1 = 147,
  BossBubbleR2 = 148,
  BossBubbleR3 = 149,
  TriangleBubblePointyTop = 157,
  TriangleBubbleFlatTop = 158,
  RainbowBlastBubble = 167,
  SpikeBubble = 177,
  BadBubble = 187,
  WoodBubbleLevel1 = 197,
  WoodBubbleLevel2 = 198,
  WoodBubbleLevel3 = 199,
  WoodBubbleLevel4 = 207,
  LineBlast = 217,
  ColorCopyRandom = 220,
  ColorCopyColor1 = 221,
  ColorCopyColor2 = 222,
  ColorCopyColor3 = 223,
  ColorCopyColor4 = 224,
  ColorCopyColor5 = 225,
  ColorCopyColor6 = 226,
  ColoredAnchorRandom = 230,
  ColoredAnchorColor1 = 231,
  ColoredAnchorColor2 = 232,
  ColoredAnchorColor3 = 233,
  ColoredAnchorColor4 = 234,
  ColoredAnchorColor5 = 235,
  ColoredAnchorColor6 = 236,
  BossSpawnerBubbleR1 = 247,
  BossSpawnerBubbleR2 = 248,
  BossSpawnerBubbleR3 = 249,
  BouncyBarrierBubble = 257,
  DeadlyBarrierBubble = 258,
  OilBubbleRandom = 260,
  OilBubbleColor1 = 261,
  OilBubbleColor2 = 262,
  OilBubbleColor3 = 263,
  OilBubbleColor4 = 264,
  OilBubbleColor5 = 265,
  OilBubbleColor6 = 266,
  BlowfishBubble = 277,
  CollectibleBubble = 287,
  FreezerBubble = 289,
  ClusterBombRackVariant1 = 297,
  ClusterBombRackVariant2 = 307,
  ClusterBombRackVariant3 = 317,
};
Engine::Enum<BubbleType::None, BubbleType::ClusterBombRackVariant3> Names(BubbleType);

enum class BubbleColor : std::int32_t {
  None = -1,
  Random = 0,
  Red = 1,
  Blue = 2,
  Green = 3,
  Yellow = 4,
  Purple = 5,
  Orange = 6
};
Engine::Enum<BubbleColor::None, BubbleColor::Orange> Names(BubbleColor);

/// A bubble's temporary state on the rack. Only bubbles of equal status form a cluster.
enum class BubbleStatus : std::int32_t {
  Default = 0,
  FadedOut = 20,
  Ghosting = 30,  // see-through: a shot can take its place, and solid bubbles can't hang from it
  Blocker = 40,
  Frozen = 50
};
Engine::Enum<BubbleStatus::Default, BubbleStatus::Frozen> Names(BubbleStatus);

}  // namespace QIV::Gameplay
