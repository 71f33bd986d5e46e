#include "game/metagame/dialogs/whats_new_ui.h"

#include "game/core/audio/audio_action_names.h"
#include "game/core/build_info.h"
#include "game/player/user_service/user_service.h"
#include "game/services/analytics/data_cortex_tracking_service.h"

namespace QIV {

ENGINE_REGISTER(WhatsNewUIContainer, WhatsNewUIController);

void WhatsNewUIContainer::Show(std::function<void()> onClosedCallback) {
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
  constexpr int version = BuildInfo::VersionRawNumber;
  headlineText->SetKey("WhatsNew/Headline_" + std::to_string(version));
  contentText->SetKey("WhatsNew/Content_" + std::to_string(version));
  buttonText->SetKey("WhatsNew/OkButton_" + std::to_string(version));
  Backend::UserService::Instance().WhatsNewVersionDisplayed = version;
  Backend::UserService::Instance().SaveUserData();
  DataCortexTrackingService::Instance().SendWhatsNew();
}

bool WhatsNewUIController::OnBackButtonPressed() {
  CloseButtonClicked();
  return false;
}

void WhatsNewUIController::Close(std::string_view trackedButton) {
  if (!parentUiContainer->InitializedOrOpen()) return;
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  parentUiContainer->Close();
  DataCortexTrackingService::Instance().SendWhatsNew(trackedButton);
}

void WhatsNewUIController::OnClosed() {
  auto* container = dynamic_cast<WhatsNewUIContainer*>(parentUiContainer.Get());
  if (container && container->OnClosedCallback) std::exchange(container->OnClosedCallback, {})();
}

}  // namespace QIV
