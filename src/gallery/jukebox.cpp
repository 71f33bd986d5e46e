// Buttons that play sounds.
#include "engine/audio/audio.h"
#include "engine/scene/behaviour.h"

namespace Gallery {

// Passes sound events and two switches on to the audio engine. The switches say whether sound is
// on but SetMuted takes the opposite, hence the negation. Disabling it fires "Silence".
class Jukebox : public Engine::Behaviour {
 public:
  static void Describe(Engine::Description<Jukebox>& d) {
    d.Base<Behaviour>().Operations<&Jukebox::Fire, &Jukebox::SetMusic, &Jukebox::SetEffects>();
  }
  void Fire(std::string event) { Engine::Audio::Fire(event); }
  void SetMusic(bool on) { Engine::Audio::SetMuted("Music", !on); }
  void SetEffects(bool on) { Engine::Audio::SetMuted("Action", !on); }
  void Disabled() override { Engine::Audio::Fire("Silence"); }
};

ENGINE_REGISTER(Jukebox);

}  // namespace Gallery
