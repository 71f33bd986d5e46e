/*
 * Lets the player choose between the two callbacks given to Show, and runs at most one of them.
 * Declining runs the cancel callback at once, while restoring first opens a second dialog, whose
 * confirm button runs the restore callback. Both ways go through CloseAndCall, which closes this
 * screen before it calls. A return from the background closes the screen without running either.
 */
#include "game/metagame/dialogs/facebook_conflict_ui.h"

#include "game/core/app.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/player/user_service/user_service.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/ui_service.h"
#include "game/util/format_term.h"
#include "game/util/script_localization.h"

namespace QIV {

ENGINE_REGISTER(FacebookConflictUI);

/// Inserts the level reached on this device, so that the player knows which progress would be deleted.
static std::string TextWithReachedLevel(std::string_view term) {
  // The text shows one more than the stored value: a CurrentLevel of 11 appears as 12.
  return FormatTerm(term, std::to_string(Backend::UserService::Instance().CurrentLevel + 1));
}

void FacebookConflictUI::Describe(Engine::Description<FacebookConflictUI>& d) {
  d.Base<UIContainer>()
      .Fields<&FacebookConflictUI::body>()
      .Operations<&FacebookConflictUI::OnButtonClicked>();
}

void FacebookConflictUI::Show(std::function<void()> restore, std::function<void()> cancel) {
  restoreCallback = std::move(restore);
  cancelCallback = std::move(cancel);
  body->Set(TextWithReachedLevel(Loc::ScriptLocalization::Facebook::ConflictScreenBody()));
  // Closes this dialog when the player has left the game and comes back.
  Vexo::App::OnApplicationPauseEvent().RegisterListener(
      Engine::Listen<&FacebookConflictUI::OnApplicationPause>(this));
  Show();
}

void FacebookConflictUI::OnButtonClicked(bool restore) {
  if (!restore) return CloseAndCall(cancelCallback);
  namespace Facebook = Loc::ScriptLocalization::Facebook;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  auto& dialog = ServiceLocator::GetUIService()->GetUIContainer<ConfirmUI2Buttons>();
  confirmation = &dialog;
  // Denying closes only this second dialog. The first screen stays open with both callbacks
  // intact, so the player can choose again.
  dialog.Show(
      Facebook::HeaderAttention(), Facebook::ConfirmationButtonConfirm(), Facebook::ConfirmationButtonDeny(),
      TextWithReachedLevel(Facebook::ConfirmationBody()),
      [this](ConfirmUI&) { CloseAndCall(restoreCallback); },
      [](ConfirmUI& confirmDialog) { confirmDialog.Close(); });
}

void FacebookConflictUI::Close() {
  Vexo::App::OnApplicationPauseEvent().DeregisterListener(
      Engine::Listen<&FacebookConflictUI::OnApplicationPause>(this));
  // Empty callbacks mark the screen as closed, which CloseAndCall checks.
  restoreCallback = cancelCallback = nullptr;
  // The deny button may have closed the confirmation already. If it is still open, it must close
  // before this screen, as it lies on top.
  if (confirmation && confirmation->InitializedOrOpen()) confirmation->Close();
  confirmation = nullptr;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  UIContainer::Close();
}

// Takes the callback by value because Close empties both members. Through a reference, the call
// after Close would find an empty function.
void FacebookConflictUI::CloseAndCall(std::function<void()> callback) {
  if (!callback) return;  // this screen has already been closed
  Close();
  callback();
}

void FacebookConflictUI::OnApplicationPause(bool paused) {
  if (!paused) Close();
}

}  // namespace QIV
