// The sounds of a level.
#pragma once
#include "game/core/audio/audio_action_names.h"
#include "game/core/listeners/event_list.h"
#include "game/gameplay/contracts/bubble_information.h"
#include "game/gameplay/contracts/i_rack.h"

namespace QIV::Gameplay {

class Charger;
class GameplayService;
class Launcher;
class Rack;

/// Plays sounds for what happens in a level. Registered once, for all levels.
class LevelSounds : public Engine::Tracked {
 public:
  void Register(const GameplayService& level, Launcher& launcher, Rack& rack, Charger& charger);

 private:
  void PlayWhenCalled(EventList<>& event, const Audio::AudioActionNames::Play& sound);
  void Play(const Audio::AudioActionNames::Play* sound) { Audio::PlaySound(*sound); }
  void PlayLaunchSound(BubbleInformation bubble);
  void PlayHitSound(BubbleInformation bubble);
  void PlayMatchSound(int count);
  void PlayPostponedMatchSound(const ResolvedTurn& turn);
  void PlayDropSoundAfterWin();

  Engine::Ref<const GameplayService> level;
};

}  // namespace QIV::Gameplay
