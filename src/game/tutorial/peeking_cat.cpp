/*
 * Fades the cat's picture out while a shared flag says that somebody speaks, and back in
 * afterwards.
 */
#include "game/tutorial/peeking_cat.h"

#include "engine/base/state.h"

namespace Vexo::FTUE {

ENGINE_REGISTER(SpeakingHead, PeekingCat);

Fresh<bool>& SpeakingHead::IsAnyoneSpeaking() {
  struct Now {
    Fresh<bool> speaks{false};
  };
  return Engine::State::Get<Now>().speaks;
}

void PeekingCat::Describe(Engine::Description<PeekingCat>& d) {
  d.Base<SceneBehaviour>().FieldsFromSameObject<&PeekingCat::picture>();
}

void PeekingCat::Created() {
  SpeakingHead::IsAnyoneSpeaking().Subscribe(this, Engine::Listen<&PeekingCat::SpeakerChanged>(this));
}

void PeekingCat::Fade(bool somebodySpeaks, float seconds) {
  // The tint stays white, so only the alpha changes: 0 while somebody speaks, otherwise 1.
  picture->SetTint({1, 1, 1, somebodySpeaks ? 0.f : 1.f}, seconds);
}

}  // namespace Vexo::FTUE
