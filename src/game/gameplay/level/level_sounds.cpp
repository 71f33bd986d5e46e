/*
 * Connects the events of a level to their sounds. Register subscribes to the launcher, the rack
 * and the charger, and from then on their events drive everything here. Some events lead straight
 * to one fixed sound through PlayWhenCalled. The others reach a handler that may first look at the
 * bubble, the size of the match or the state of the level.
 */
#include "game/gameplay/level/level_sounds.h"

#include "game/gameplay/contracts/bubble_type_extension.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/gameplay/powers/charger.h"

namespace QIV::Gameplay {

using Engine::Listen;
using Sounds = Audio::AudioActionNames;

/// Plays the sound each time the event is called.
void LevelSounds::PlayWhenCalled(EventList<>& event, const Sounds::Play& sound) {
  // The listener gets the address of the sound, not a copy, so `sound` must outlive the
  // registration. A temporary would leave a dangling pointer.
  event.RegisterListener(Listen<&LevelSounds::Play>(this, &sound));
}

void LevelSounds::Register(const GameplayService& service, Launcher& launcher, Rack& rack, Charger& charger) {
  level = &service;
  PlayWhenCalled(launcher.OnBubbleExchanged(), Sounds::PlaySwapBubblesSound);
  PlayWhenCalled(launcher.OnSacrifice(), Sounds::PlayBubbleGotConvertedToEnergySound);
  PlayWhenCalled(rack.OnRackMoves, Sounds::PlayRackMovesSound);
  PlayWhenCalled(charger.OnGotCharged, Sounds::PlayEnergyLevelChangedSound);
  launcher.OnLaunchedWithInfo().RegisterListener(Listen<&LevelSounds::PlayLaunchSound>(this));
  rack.OnBubbleHitRack().RegisterListener(Listen<&LevelSounds::PlayHitSound>(this));
  rack.OnBubblesMatchedSound.RegisterListener(Listen<&LevelSounds::PlayMatchSound>(this));
  rack.OnBubblesMatchedAndTurnResolved().RegisterListener(
      Listen<&LevelSounds::PlayPostponedMatchSound>(this));
  rack.OnBubblesDroppedAfterWinGame.RegisterListener(Listen<&LevelSounds::PlayDropSoundAfterWin>(this));
}

void LevelSounds::PlayLaunchSound(BubbleInformation bubble) {
  // Fireballs are tested by name, so they get the special sound whatever IsSpecialOrPowerUp
  // returns for them.
  const bool isSpecial = bubble.Type == BubbleType::FireBall || bubble.Type == BubbleType::ThreeFireBalls ||
                         BubbleTypeExtension::IsSpecialOrPowerUp(bubble.Type);
  Audio::PlaySound(isSpecial ? Sounds::PlaySpecialPowerPowerUpLaunchedSound
                             : Sounds::PlayBubbleLaunchedSound);
}

void LevelSounds::PlayHitSound(BubbleInformation) { Audio::PlaySound(Sounds::PlayBubbleHitRackSound); }

// Counts below 3 share the sound for 3, and a match of 7 gets the same sound as one of 6.
void LevelSounds::PlayMatchSound(int count) {
  Audio::PlaySound(count <= 3   ? Sounds::PlayBubblePop3Sound
                   : count == 4 ? Sounds::PlayBubblePop4Sound
                   : count == 5 ? Sounds::PlayBubblePop5Sound
                                : Sounds::PlayBubblePop6OrMoreSound);
}

// Turns that only destroyed bubbles have no match. They must be skipped, as PlayMatchSound would
// play the sound for 3 even for a count of 0.
void LevelSounds::PlayPostponedMatchSound(const ResolvedTurn& turn) {
  // If the shot has revealed a hidden bubble, the match sound is played only now, at the end of the turn.
  if (turn.soundWasPostponed && !turn.matched.empty()) PlayMatchSound(static_cast<int>(turn.matched.size()));
}

/// The rack calls this at the end of lost levels, too.
void LevelSounds::PlayDropSoundAfterWin() {
  if (level->State() == GameplayService::States::Won)
    Audio::PlaySound(Sounds::PlayDropAllRemainingBubblesAfterWinSound);
}

}  // namespace QIV::Gameplay
