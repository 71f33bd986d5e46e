// The buttons that a tutorial's arrow can point at.
#pragma once
#include <cstdint>

#include "engine/describe/names.h"

namespace QIV::FTUE {

// The numbers are written out, so inserting or reordering a name leaves the others' values
// unchanged. None is 0, so a value-initialized ArrowID points at nothing.
enum class ArrowID : std::int32_t {
  None = 0,
  MetagameUIPetShopButton = 1,
  PetShopFirstPurchaseButton = 2,
  MetagameUIPlayButton = 3,
  GameplayUIAimLineTutorial = 4,
  MetagameUIXPButton = 5,
  PetListUICloseButton = 6,
  PregameBoosterExtendedAim = 7,
  PregameBoosterExtraBubbles = 8,
  PregameBoosterAdditionalSlot = 9,
  GameplayUIPowerUpFireBall = 10,
  GameplayUIPowerUpClusterBomb = 11,
  GameplayUIPowerUpRainbowBlast = 12,
  GameplayUIHopperSwapButton = 13,
  GameplayUIChargeBarButton = 14,
  MetagameUIFeedButton = 15,
  OrderBoardFirstUpgrade = 16,
  DailyChallengeButton = 17,
  CollectionEventButton = 18,
  CustomColorDialog = 19,
  CustomColorDialogApplyButton = 20,
  PetShopSecondPurchaseButton = 21,
  MetagameGemsButton = 22,
  DiamondShopCollectible = 23,
  DiamondShopFreeDailyDiamonds = 24,
  ChargebarActivated = 25,
};
// The two arguments are the lowest and highest enumerators. One added after 25 has to take the
// place of ChargebarActivated here, or it falls outside the range.
Engine::Enum<ArrowID::None, ArrowID::ChargebarActivated> Names(ArrowID);

}  // namespace QIV::FTUE
