/*
 * Switches a bubble between two natures in two stages, so that an exit clip can play before the
 * change. Initialize activates the start state; later, ResolveBubbleComponents only starts the
 * exit clip and the effect. currentBubbleState stays the same until
 * OnStateExitAnimationCompletedCallback runs, which activates the opposite state and so starts its
 * entry clip.
 */
#include "game/gameplay/bubbles/components/state_switcher.h"

#include "game/core/audio/audio_action_names.h"
#include "game/gameplay/rack/rack_hex_field.h"

namespace QIV::Gameplay::BubbleComponents {

ENGINE_REGISTER(BubbleComponentStateSwitcherData, BubbleComponentStateSwitcher);

void BubbleComponentStateSwitcher::Describe(Engine::Description<BubbleComponentStateSwitcher>& d) {
  using Self = BubbleComponentStateSwitcher;
  d.Base<BubbleComponent>()
      .FieldsFromSameObject<&Self::stateSwitchAnimator>()
      .Fields<&Self::dictBubbleStates, &Self::stateSwitchEffect>()
      .Operations<&Self::OnStateExitAnimationCompletedCallback>();
}

void BubbleComponentStateSwitcher::Created() {
  BubbleComponent::Created();
  bubble->OnResolveBubbleComponents().RegisterListener(
      Engine::Listen<&BubbleComponentStateSwitcher::ResolveBubbleComponents>(this));
}

void BubbleComponentStateSwitcher::Initialize() { ActivateBubbleState(Data().StartState); }

/// Shows the object of the new state, and activates its component. Deactivates those of the other state.
void BubbleComponentStateSwitcher::ActivateBubbleState(Nature newState) {
  // Must be set before PlayClip, which picks the clip from it: with Hazardous stored,
  // hazardous_entry plays below.
  currentBubbleState = newState;
  for (const auto& [state, object] : dictBubbleStates) {
    const bool isCurrent = state == newState;
    object->SetActive(isCurrent);
    if (auto* component = object->Get<IBubbleComponentMarker>()) component->SetIsComponentActive(isCurrent);
  }
  PlayClip(/*ofStatic=*/"static_entry", /*ofHazardous=*/"hazardous_entry");
}

void BubbleComponentStateSwitcher::PlayClip(std::string_view ofStatic, std::string_view ofHazardous) {
  // Any nature other than Static, even None, gets the hazardous clip.
  if (stateSwitchAnimator)
    stateSwitchAnimator->Play(currentBubbleState == Nature::Static ? ofStatic : ofHazardous);
  else
    Engine::Log::Info("State Switch Animator is Null");
}

/// Called at the end of a turn. The state changes when the clip has ended.
void BubbleComponentStateSwitcher::ResolveBubbleComponents(RackHexField* field) {
  // Off the screen, no exit clip starts, so this call leads to no change of state.
  if (!field->IsVisibleOnScreen()) return;
  PlayClip(/*ofStatic=*/"static_exit", /*ofHazardous=*/"hazardous_exit");
  if (stateSwitchEffect) stateSwitchEffect->Play();
}

void BubbleComponentStateSwitcher::OnStateExitAnimationCompletedCallback() {
  // Read before ActivateBubbleState overwrites the state, because the sound depends on the old
  // one: a Static bubble becomes Hazardous and puffs up.
  const bool wasStatic = currentBubbleState == Nature::Static;
  ActivateBubbleState(wasStatic ? Nature::Hazardous : Nature::Static);
  Audio::PlaySound(wasStatic ? Audio::AudioActionNames::PlayBlowfishPuffsUpSound
                             : Audio::AudioActionNames::PlayBlowfishCalmsDownSound);
}

}  // namespace QIV::Gameplay::BubbleComponents
