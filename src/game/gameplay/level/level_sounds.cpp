#include "game/gameplay/level/level_sounds.h"

#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/gameplay/powers/charger.h"

namespace QIV::Gameplay {

using Engine::Listen;
using Sounds = Audio::AudioActionNames;

void LevelSounds::Add(EventList<>& event, const Sounds::Play& sound) {
  event.RegisterListener(Listen<&LevelSounds::Play>(this, &sound));
}

void LevelSounds::Register(const GameplayService& service, Launcher& launcher, Rack& rack, Charger& charger) {
  level = &service;
  Add(launcher.OnBubbleExchanged(), Sounds::PlaySwapBubblesSound);
  Add(launcher.OnSacrifice(), Sounds::PlayBubbleGotConvertedToEnergySound);
  Add(rack.OnRackMoves, Sounds::PlayRackMovesSound);
  Add(charger.OnGotCharged, Sounds::PlayEnergyLevelChangedSound);
  launcher.OnLaunchedWithInfo().RegisterListener(Listen<&LevelSounds::BubbleLaunched>(this));
  rack.OnBubbleHitRack().RegisterListener(Listen<&LevelSounds::BubbleHitRack>(this));
  rack.OnBubblesMatchedSound.RegisterListener(Listen<&LevelSounds::BubblesMatched>(this));
  rack.OnBubblesMatchedAndTurnResolved().RegisterListener(Listen<&LevelSounds::TurnResolved>(this));
  rack.OnBubblesDroppedAfterWinGame.RegisterListener(Listen<&LevelSounds::BubblesDropped>(this));
}

void LevelSounds::BubbleLaunched(BubbleInformation bubble) {
  const bool power = bubble.Type == BubbleType::FireBall || bubble.Type == BubbleType::ThreeFireBalls ||
                     BubbleTypeExtension::IsSpecialOrPowerUp(bubble.Type);
  Audio::PlaySound(power ? Sounds::PlaySpecialPowerPowerUpLaunchedSound : Sounds::PlayBubbleLaunchedSound);
}

void LevelSounds::BubbleHitRack(BubbleInformation) { Audio::PlaySound(Sounds::PlayBubbleHitRackSound); }

void LevelSounds::BubblesMatched(int count) {
  Audio::PlaySound(count <= 3   ? Sounds::PlayBubblePop3Sound
                   : count == 4 ? Sounds::PlayBubblePop4Sound
                   : count == 5 ? Sounds::PlayBubblePop5Sound
                                : Sounds::PlayBubblePop6OrMoreSound);
}

void LevelSounds::TurnResolved(const ResolvedTurn& turn) {
  // If the shot has revealed a hidden bubble, the match sound is played only now, at the end of the turn.
  if (turn.soundWasPostponed && !turn.matched.empty()) BubblesMatched(static_cast<int>(turn.matched.size()));
}

/// The rack calls this at the end of lost levels, too.
void LevelSounds::BubblesDropped() {
  if (level->State() == GameplayService::States::Won)
    Audio::PlaySound(Sounds::PlayDropAllRemainingBubblesAfterWinSound);
}

}  // namespace QIV::Gameplay
