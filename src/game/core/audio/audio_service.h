// The game's sound: events by name, under the player's two switches.
#pragma once
#include "game/core/scene_behaviour.h"

namespace Vexo::Audio {

/// Names of sound events; content says how each sounds. AudioActionNames lists them all.
struct PlayAudioAction {
  constexpr PlayAudioAction(std::string_view name) : name(name) {}
  constexpr PlayAudioAction(const char* name) : name(name) {}
  constexpr operator std::string_view() const { return name; }
  std::string_view name;
};
struct StopAudioAction {
  constexpr StopAudioAction(std::string_view name) : name(name) {}
  constexpr StopAudioAction(const char* name) : name(name) {}
  constexpr operator std::string_view() const { return name; }
  std::string_view name;
};

class IAudioService {
 public:
  virtual ~IAudioService() = default;
  virtual void PlaySound(PlayAudioAction action) = 0;
  virtual void PlayMusic(PlayAudioAction action) = 0;
  virtual void EnableMusic(bool enabled) = 0;
  virtual void EnableSFX(bool enabled) = 0;
  /// Works whatever the switches say.
  virtual void StopSound(StopAudioAction action) = 0;
};

/// Silent until both switches have been set from the player's record.
class AudioService : public SceneBehaviour, public IAudioService {
 public:
  static constexpr std::string_view MusicBus = "Music", UIBus = "UI", ActionBus = "Action";
  static void Describe(Engine::Description<AudioService>& d) { d.Base<SceneBehaviour>(); }

  void PlaySound(PlayAudioAction action) override;
  void PlayMusic(PlayAudioAction action) override;
  void EnableMusic(bool enabled) override;
  void EnableSFX(bool enabled) override;
  void StopSound(StopAudioAction action) override;

 private:
  bool musicIsEnabled = false, sfxIsEnabled = false;
};

/// Through the service of the process; nothing before there is one.
void PlaySound(PlayAudioAction action);

}  // namespace Vexo::Audio
