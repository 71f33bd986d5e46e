/*
 * Opens a message screen with an optional pet and closes it on the confirm button. When there is a
 * pet to show, Show pauses camera movement and gestures on behalf of this screen, and Closed ends
 * that pause.
 */
#include "game/metagame/screens/end_of_content_ui.h"

#include "engine/base/log.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/input/i_event_input.h"
#include "game/core/service_locator.h"

namespace QIV::Metagame::UI {

ENGINE_REGISTER(EndOfContentUI);

void EndOfContentUI::Describe(Engine::Description<EndOfContentUI>& d) {
  using E = EndOfContentUI;
  d.Base<UIContainer>()
      .Fields<&E::physicalThickness, &E::petUIDisplay, &E::fallbackImage, &E::petToDisplay,
              &E::confirmButton>();
}

void EndOfContentUI::Created() {
  UIContainer::Created();
  if (confirmButton)
    confirmButton->OnClick.Add(Engine::Listen<&EndOfContentUI::OnConfirm>(this));
  else
    Engine::Log::Warning("no confirm button linked!");
}

void EndOfContentUI::Show() {
  UIContainer::Show();
  // Without a pet display, or if the screen didn't become active, it returns before the pause, so
  // the input stays as it was.
  if (!petUIDisplay || !Active()) return;
  ServiceLocator::GetInputService()->Pause(this, {.cameraMovement = true, .gestures = true});
  petUIDisplay->Initialize(petToDisplay, *this, {.fallbackImage = fallbackImage.Get()});
}

void EndOfContentUI::OnConfirm() {
  // A tap while the screen is neither initialized nor open doesn't close it again or repeat the
  // sound.
  if (!InitializedOrOpen()) return;
  Close();
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
}

void EndOfContentUI::Closed() {
  UIContainer::Closed();
  ServiceLocator::GetInputService()->UnPause(this);
}

}  // namespace QIV::Metagame::UI
