// Tutorial milestones. Their numbers are stored in the player's record.
#pragma once
#include <cstdint>

#include "engine/describe/names.h"

namespace QIV::FTUE {

/// The milestones of the first session; each is reported once for a player.
enum class DataCortexFTUEEvent : std::int32_t {
  None = 0,
  IntroDialogue1 = 1,
  IntroDialogue2 = 2,
  PetshopPrompt = 3,
  PetPurchase1 = 4,
  PetUnlockMoment1 = 5,
  CompletionDialogueAfterLevel1 = 9,
  RewardGrantedAfterLevel2 = 12,
  PetshoPromptAfterLevel3 = 15,
  FTUECompleted = 21,
  StartScreenReached = 22,
  LoadingScreenPassed = 23,
  PlayButton1 = 24,
  AnimatedFTUE1 = 25,
  OrderBoardButton = 27,
  OrderBoardUpgrade = 28,
  IslandUpgrade = 29,
  DiamondMessage = 30,
  PlayButton2 = 31,
  AnimatedFTUE2 = 32,
  PostGameContinue2 = 33,
  ColorCustomization1 = 34,
  ColorCustomization2 = 35,
  ColorCustomization3 = 36,
  ColorCustomization4 = 37,
  ColorCustomization5 = 38,
  PlayButton3 = 39,
  AnimatedFTUE3 = 40,
  IngameFTUE3 = 41,
  PostGameContinue3 = 42,
  PetPurchase2 = 43,
  PetUnlockMoment2 = 44,
  PlayButton4 = 45,
  AnimatedFTUE4 = 46,
  ChargeBarFull = 47,
  PostGameContinue4 = 48,
  PlayButton5 = 49,
  AnimatedFTUE5 = 50,
  IngameFTUE5 = 51,
  PostGameContinue5 = 52,
  PostGameContinue1 = 53,
};
Engine::Enum<DataCortexFTUEEvent::None, DataCortexFTUEEvent::PostGameContinue1> Names(DataCortexFTUEEvent);

}  // namespace QIV::FTUE
