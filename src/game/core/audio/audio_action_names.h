// The names of the game's sound and music events, as content defines them.
//
//   Audio::PlaySound(Audio::AudioActionNames::PlaySwipeSound);
#pragma once
#include "game/core/audio/audio_service.h"

namespace QIV::Audio {

using Vexo::Audio::PlaySound;

// Pairs each name that C++ code uses with the string that Engine::Audio::Fire receives. The two
// can differ, so a constant may be renamed freely, while a string must change together with the
// content that defines the event. The type decides what an action depends on: the service fires a
// Play action only while sound effects or music are enabled, but a Stop action in any case.
struct AudioActionNames {
  using Play = Vexo::Audio::PlayAudioAction;
  using Stop = Vexo::Audio::StopAudioAction;

  // A Stop action, although the string doesn't mention stopping. StopSound checks no flag, so the
  // request goes out even while sound effects and music are switched off.
  static constexpr Stop StopAllSounds = "Silence";
  static constexpr Play InitializeMusic = "InitializeMusic";
  // Music has the same type as sounds, so the compiler can't tell them apart. The caller chooses
  // the switch: PlayMusic checks the one for music, whereas PlaySound, including the free function
  // imported above, leads to the one for sound effects.
  static constexpr Play PlayMetagameBackgroundMusic = "MetagameBackgroundMusic";
  // The string says Stop where the constant says Pause. The code merely fires the event, so its
  // definition in the content decides whether the music can resume.
  static constexpr Stop PauseMetagameBackgroundMusic = "StopMetagameBackgroundMusic";

  // ---- islands
  static constexpr Play PlayDooberingCoinsSound = "DooberingCoins";
  static constexpr Play PlayDooberingXPSound = "DooberingXP";
  static constexpr Play PlayDooberingBoostersSound = "DooberingBoosters";
  static constexpr Play PlayTapPetReactionSound = "PetReaction";
  static constexpr Play PlayFeedPetReactionSound = "FeedPetReaction";
  // This string ends in Stop, as GameWonFireworksStop does, while the events that stop music begin
  // with it. So the name of a stop event can't be derived from its play event by a single rule.
  static constexpr Stop StopFeedPetReactionSound = "FeedPetReactionStop";
  static constexpr Play PlayTreasureChestOpenSound = "TreasureChestOpen";
  static constexpr Play PlayPaintSound = "Paint";

  // ---- screens and purchases
  static constexpr Play PlayUISelectionSound = "UISelect";
  static constexpr Play PlaySwipeSound = "Swipe";
  static constexpr Play PlayGenericPopupSound = "GenericPopup";
  static constexpr Play PlayDesperateBuySound = "DesperateBuyPurchase";
  static constexpr Play PlayDesperateBuyCounterSound = "DesperateBuyCounter";
  static constexpr Play PlayPreGameBoosterSound = "PreGameBoosterPurchase";
  static constexpr Play PlayBuyPetSound = "BuyPet";
  static constexpr Play PlayPetUnlock = "PetUnlock";
  static constexpr Play PlayPetGiftAppear = "PetGiftAppear";
  static constexpr Play PlayPetGiftActivate = "PetGiftActivate";
  static constexpr Play PlayIslandUpgrade = "IslandUpgrade";

  // ---- a level begins and ends
  static constexpr Play PlayGameStartSound = "GameStart";
  static constexpr Play PlayCelebrationSound = "Celebration";
  static constexpr Play PlayGameWonSound = "GameWon";
  static constexpr Play PlayGameWonFireworksSound = "GameWonFireworks";
  static constexpr Stop StopGameWonFireworksSound = "GameWonFireworksStop";
  static constexpr Play PlayGameLostSound = "GameLost";
  // Here the suffix Sound is part of the event's name, unlike in the other strings. Dropping it to
  // match them would ask for a different event.
  static constexpr Play PlayRewardSound = "RewardSound";
  static constexpr Play PlayPowerUpPurchaseSound = "PowerUpPurchase";
  static constexpr Play PlayBubbleShooterBackgroundMusic = "BubbleShooterBackgroundMusic";
  static constexpr Stop PauseBubbleShooterBackgroundMusic = "StopBubbleShooterBackgroundMusic";

  // ---- shots and powers
  static constexpr Play PlayBubbleLaunchedSound = "BubbleLaunched";
  static constexpr Play PlayPowerUpActivatedSound = "PowerUpActivated";
  static constexpr Play PlaySpecialPowerAddedToLauncherSound = "SpecialPowerAddedToLauncher";
  static constexpr Play PlaySpecialPowerPowerUpLaunchedSound = "SpecialPowerPowerUpLaunched";
  static constexpr Play PlaySpecialPowerExplosionSound = "SpecialPowerExplosion";
  static constexpr Play PlayPowerUpClusterBombSpliterExplosionSound = "ClusterBombSpliterExplosion";
  static constexpr Play PlayPowerUpRainbowExplosionSound = "RainbowExplosion";
  static constexpr Play PlayPowerUpFireBallExplosionSound = "FireBallExplosion";
  static constexpr Play PlayPowerUpClusterBombExplosionSound = "ClusterBombExplosion";

  // ---- the rack
  static constexpr Play PlayBubbleHitRackSound = "BubbleHitRack";
  static constexpr Play PlayBubbleHitRackNegativeSound = "BubbleHitRackNegative";
  static constexpr Play PlayBubblePop3Sound = "BubblePop3";
  static constexpr Play PlayBubblePop4Sound = "BubblePop4";
  static constexpr Play PlayBubblePop5Sound = "BubblePop5";
  // The last of four steps by size: pops of 3, 4 and 5 have their own events, while a pop of 7,
  // for example, shares this one with a pop of 6. There is no constant for fewer than 3.
  static constexpr Play PlayBubblePop6OrMoreSound = "BubblePop6OrMore";
  static constexpr Play PlayBubbleHitStaticBlockerSound = "BubbleHitStaticBlocker";
  static constexpr Play PlayDropAllRemainingBubblesAfterWinSound = "DropAllRemainingBubblesAfterWin";
  static constexpr Play PlayBubbleGotConvertedToEnergySound = "BubbleGotConvertedToEnergy";
  static constexpr Play PlayEnergyLevelChangedSound = "EnergyLevelChanged";
  static constexpr Play PlayEnergyFullSound = "EnergyFull";
  static constexpr Play PlayBubbleBouncedOffWallSound = "BubbleBouncedOffWall";
  static constexpr Play PlaySwapBubblesSound = "SwapBubbles";
  static constexpr Play PlayRackMovesSound = "RackMoves";
  static constexpr Play PlayPetRescuedSound = "PetRescued";

  // ---- special bubbles
  static constexpr Play PlayBigBubblePoppedSound = "BigBubblePopped";
  static constexpr Play PlayWheelTurnsSound = "WheelTurns";
  static constexpr Play PlayAnchorTakesHoldSound = "AnchorTakesHold";
  static constexpr Play PlayBarrierBreaksSound = "BarrierBreaks";
  static constexpr Play PlayBubbleCracksSound = "BubbleCracks";
  static constexpr Play PlayBubbleBreaksSound = "BubbleBreaks";
  static constexpr Play PlaySpikesPrickSound = "SpikesPrick";
  static constexpr Play PlayBubbleIsSwallowedSound = "BubbleIsSwallowed";
  static constexpr Play PlayColorCopiedSound = "ColorCopied";
  static constexpr Play PlayGhostFadesSound = "GhostFades";
  static constexpr Play PlayGhostAppearsSound = "GhostAppears";
  static constexpr Play PlayGrumpyGhostNodsOffSound = "GrumpyGhostNodsOff";
  static constexpr Play PlayGrumpyGhostGrumblesSound = "GrumpyGhostGrumbles";
  // Closing and opening are two Play actions, as with the ghost and the blowfish. Neither is a
  // Stop action, so both depend on the switch for sound effects when sent through PlaySound.
  static constexpr Play PlayShellClosesSound = "ShellCloses";
  static constexpr Play PlayShellOpensSound = "ShellOpens";
  static constexpr Play PlayBlowfishPuffsUpSound = "BlowfishPuffsUp";
  static constexpr Play PlayBlowfishCalmsDownSound = "BlowfishCalmsDown";
  static constexpr Play PlayChargeIsDrainedSound = "ChargeIsDrained";
  static constexpr Play PlayBubbleFreezesSound = "BubbleFreezes";
  static constexpr Play PlayIceBreaksSound = "IceBreaks";

  // ---- the boss
  static constexpr Play BossStageClearedSound = "BossStageCleared";
  // The boss constants lack the prefix Play, but have the type Play, so they are passed to
  // PlaySound like the others.
  static constexpr Play BossSpawnBubblesSound = "BossSpawnBubbles";
  static constexpr Play BossColorChangedSound = "BossColorChanged";
  static constexpr Play BossDefeatedSound = "BossDefeated";
};

}  // namespace QIV::Audio
