// Plays sound events by name, unless the player has switched music or effects off.
#pragma once
#include "game/core/scene_behaviour.h"

namespace Vexo::Audio {

/// The name of a sound event; content defines what the event does. AudioActionNames lists all names.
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
  /// Works even while music or effects are switched off.
  virtual void StopSound(StopAudioAction action) = 0;
};

/// Silent until EnableMusic and EnableSFX are called with the player's settings.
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

/// Plays the sound through the process's audio service. Does nothing if there is none yet.
void PlaySound(PlayAudioAction action);

}  // namespace Vexo::Audio
