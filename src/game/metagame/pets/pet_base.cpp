/*
 * Plays a random idle motion from the current table when the timer finds that the last one has
 * ended, and tells from the clip being played whether a tap has to be ignored.
 */
#include "game/metagame/pets/pet_base.h"

namespace QIV {

ENGINE_REGISTER(PetBase);

void PetBase::Describe(Engine::Description<PetBase>& d) {
  d.Base<ScenePoolItem>().Fields<&PetBase::settings, &PetBase::ignoreTappedAnimationWhileInThisAnimation>();
}

void PetBase::Update() {
  // The timer comes before the table in this condition, so it keeps following the animator while
  // no table is set.
  if (animator && idleTimer.Due(animator->State()) && randomAnimationProbabilities)
    PlayRandomAnimation(*randomAnimationProbabilities);
}

// Needs an animator; Update checks for one before it calls this.
void PetBase::PlayRandomAnimation(Metagame::PetAnimationSettings::PetAnimationProbabilityRange& table) {
  Metagame::AnimationParameterExtension::TriggerRandomAnimation(table, *animator,
                                                                /*onBack=*/petIsPlayingOnBackAnimations);
}

bool PetBase::IgnoresTappedAnimation() const {
  const auto& clips = ignoreTappedAnimationWhileInThisAnimation;
  return animator && std::find(clips.begin(), clips.end(), animator->State().clip) != clips.end();
}

}  // namespace QIV
