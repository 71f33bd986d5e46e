/*
 * Shows a popup whose texts belong to the running version, and records in the user data that they
 * were displayed. The container stores the caller's callback and opens the popup. The controller
 * fills in the texts, and sends both buttons and the back key through one Close. The callback runs
 * later, from OnClosed. A content check reports the terms that a new version still lacks.
 */
#include "game/metagame/dialogs/whats_new_ui.h"

#include "engine/scene/content_check.h"
#include "engine/text/terms.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/build_info.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"

namespace QIV {

ENGINE_REGISTER(WhatsNewUIContainer, WhatsNewUIController);

namespace {

// With a VersionRawNumber of 120, "Headline" becomes "WhatsNew/Headline_120". The check and
// Initialize both build their keys here, so the check looks for exactly the terms that are shown.
std::string NotesTermOfThisVersion(const std::string& text) {
  return "WhatsNew/" + text + '_' + std::to_string(BuildInfo::VersionRawNumber);
}

/// Reports the texts that are missing for this version, as they are easily forgotten in a new one.
const Engine::ContentCheck notesOfVersionCheck([](Engine::SceneObject& root,
                                                  const Engine::ContentCheck::Report& report) {
  if (!root.Get<WhatsNewUIController>()) return;
  for (const char* text : {"Headline", "Content", "OkButton"})
    if (const std::string term = NotesTermOfThisVersion(text); Engine::Terms::Get(term).empty())
      report(root.LogName() + ": there is no term \"" + term + "\", which players of this version see");
});

}  // namespace

void WhatsNewUIContainer::Show(std::function<void()> onClosedCallback) {
  // OnClosed takes whichever callback the container holds. So a close that is still under way must
  // end before the new callback is stored, or the old showing would use it up.
  FinishClosingNow();
  OnClosedCallback = std::move(onClosedCallback);
  Show(std::string_view("WhatsNewUI"));
}

void WhatsNewUIController::Describe(Engine::Description<WhatsNewUIController>& d) {
  using W = WhatsNewUIController;
  d.Base<DynamicUIContent>()
      .Fields<&W::headlineText, &W::contentText, &W::buttonText>()
      .Operations<&W::CloseButtonClicked, &W::ContinueButtonClicked>();
}

/// Shows the texts of this version, and remembers that the player has seen them.
void WhatsNewUIController::Initialize() {
  headlineText->SetKey(NotesTermOfThisVersion("Headline"));
  contentText->SetKey(NotesTermOfThisVersion("Content"));
  buttonText->SetKey(NotesTermOfThisVersion("OkButton"));
  // Set on opening, so leaving the game with the popup open still counts as seen. It must come
  // before SaveUserData to be part of that save.
  Backend::UserService::Instance().WhatsNewVersionDisplayed = BuildInfo::VersionRawNumber;
  Backend::UserService::Instance().SaveUserData();
  DataCortexTrackingService::Instance().SendWhatsNew();
}

bool WhatsNewUIController::OnBackButtonPressed() {
  CloseButtonClicked();
  return false;
}

void WhatsNewUIController::Close(std::string_view trackedButton) {
  // Further clicks during closing end here, without a second sound or tracking event.
  if (!parentUiContainer->InitializedOrOpen()) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  parentUiContainer->Close();
  DataCortexTrackingService::Instance().SendWhatsNew(trackedButton);
}

void WhatsNewUIController::OnClosed() {
  auto* container = dynamic_cast<WhatsNewUIContainer*>(parentUiContainer.Get());
  // The exchange empties the member before the call. So the callback runs once per Show, and may
  // itself show the popup again with a new callback, which then isn't wiped.
  if (container && container->OnClosedCallback) std::exchange(container->OnClosedCallback, {})();
}

}  // namespace QIV
