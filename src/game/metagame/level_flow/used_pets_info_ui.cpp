/*
 * Opens a notice that pauses gestures and starts a timer, which Update polls. The timer's end or a
 * tap leads to Leave, and Closed undoes what Show set up.
 */
#include "game/metagame/level_flow/used_pets_info_ui.h"

#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"
#include "game/player/user_service/user_service.h"
#include "game/util/script_localization.h"

namespace QIV::Gameplay::UI {

ENGINE_REGISTER(UsedPetsInfoUI);

void UsedPetsInfoUI::Describe(Engine::Description<UsedPetsInfoUI>& d) {
  using U = UsedPetsInfoUI;
  d.Base<UIContainer>()
      .Fields<&U::animator, &U::caption, &U::timeTillAutoDisappearance>()
      .Operations<&U::Leave>();
}

void UsedPetsInfoUI::Show() {
  // Set on opening, so the notice counts as shown however the screen gets closed.
  Backend::UserService::Instance().exhaustedPets.noticeShown = true;
  caption->Set(Loc::ScriptLocalization::PetList::AllPetsExhausted());
  UIContainer::Show();
  timeTillAutoDisappearance.Restart();
  ServiceLocator::GetInputService()->Pause(this, {.gestures = true});
}

/// Plays the "UIClosed" animation, which closes the screen at its end.
void UsedPetsInfoUI::Leave() {
  // After a tap before the 3.5 seconds are over, a running timer would make Update call Leave
  // again during the animation.
  timeTillAutoDisappearance.Reset(/*restartDirectly=*/false);
  animator->SetTrigger("UIClosed");
}

void UsedPetsInfoUI::Update() {
  if (timeTillAutoDisappearance.JustEnded()) Leave();
}

void UsedPetsInfoUI::Closed() {
  UIContainer::Closed();
  // Also covers a close that didn't go through Leave.
  timeTillAutoDisappearance.Reset(/*restartDirectly=*/false);
  // Must pass the same object as Pause in Show. Gestures stay paused during the closing animation,
  // as Leave doesn't lift the pause.
  ServiceLocator::GetInputService()->UnPause(this);
}

}  // namespace QIV::Gameplay::UI
