/*
 * Shows the player's settings and applies each change at once. Show must run first, as it stores
 * the game service and the level flag that the handlers and Closed use later. The switches for
 * sound and energy write to UserService, save on the device and then or before that put the value
 * into effect. A change of language also refreshes texts elsewhere through OnLanguageChanged.
 * During a level, Show pauses the gestures and Closed resumes them.
 */
#include "game/metagame/dialogs/settings_ui.h"

#include "engine/base/state.h"
#include "engine/system/device.h"
#include "engine/text/terms.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/build_info.h"
#include "game/core/input/i_event_input.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"
#include "game/services/chat/helpshift_service.h"
#include "game/services/social/facebook_service.h"
#include "game/tutorial/steps.h"
#include "game/ui/confirm_ui.h"
#include "game/ui/loading_screen.h"
#include "game/ui/ui_service.h"
#include "game/util/script_localization.h"

namespace QIV {

using Audio::AudioActionNames, Backend::BackendSettings, Backend::UserService, Engine::Terms;
using FTUE::TutorialSteps;
ENGINE_REGISTER(SettingsUI);

namespace {
// Kept in Engine::State and not in a screen, so that listeners can register through the static
// OnLanguageChanged without having a SettingsUI.
struct LanguageChanged {
  EventList<> listeners{5};
};

/// Saves the switches on this device only, as they don't belong to the account.
void SaveSwitches() { UserService::Instance().SaveUserData({.onlySaveOffline = true, .deferred = true}); }

// The user's own links take precedence; those of the backend settings apply only when the user has
// none.
LinksVO CurrentLinks() { return UserService::Instance().Links.value_or(BackendSettings::Instance().links); }
}  // namespace

void SettingsUI::Describe(Engine::Description<SettingsUI>& d) {
  using S = SettingsUI;
  d.Base<UIContainer>()
      .Fields<&S::musicToggle, &S::sfxToggle, &S::energySaverToggle, &S::languagePicker, &S::quitGameplay,
              &S::version, &S::accountId, &S::facebookButton, &S::facebookButtonText>()
      .Operations<&S::OnToggleMusic, &S::OnToggleSFX, &S::OnToggleEnergySaverMode, &S::ChangeLanguage,
                  &S::QuitGameplay, &S::FacebookLoginLogout, &S::OnFAQTapped, &S::OnContactUsTapped,
                  &S::OpenToS, &S::OpenPrivacyPolicy>();
}

EventList<>& SettingsUI::OnLanguageChanged() { return Engine::State::Get<LanguageChanged>().listeners; }

void SettingsUI::Show(IGameService& game, bool inLevel) {
  gameService = &game;
  gameplay = inLevel;
  const UserService& user = UserService::Instance();
  // The switches only mirror the saved values here. If their handlers ran, each Show would save
  // again and could restart the music.
  musicToggle->SetSilently(user.PlayMusic);
  sfxToggle->SetSilently(user.PlaySFX);
  energySaverToggle->SetSilently(user.EnergySaverModeEnabled);
  quitGameplay->SetActive(gameplay && TutorialSteps::IsComplete(FTUE::FTUEStep::FTUEEndFTUE));
  facebookButton->SetActive(!gameplay);
  // Needed on each Show, as the login state or the language may have changed since the last one.
  UpdateFacebookButton();
  version->Set("v" + std::string(BuildInfo::VersionFormatted));
  accountId->Set(user.PlayFabUserId());
  if (gameplay) game.Input()->Pause(this, {.gestures = true});
  FillLanguages();
  Show();
}

/// Lists the languages on first use, and selects the current one.
void SettingsUI::FillLanguages() {
  // The picker is optional. Once it has options, they are kept and the selection isn't touched
  // again.
  if (!languagePicker || !languagePicker->Options().empty()) return;
  const std::vector<LanguageVO>& languages = BackendSettings::Instance().languages;
  std::vector<std::string> names;
  for (const LanguageVO& language : languages) names.push_back(language.displayName);
  languagePicker->SetOptions(std::move(names));
  // Option i stands for languages[i]. If no entry matches the current language, the selection
  // stays as it was.
  for (std::size_t i = 0; i < languages.size(); ++i)
    if (languages[i].internalName == Terms::Language()) languagePicker->SetSilently(static_cast<int>(i));
}

void SettingsUI::OnToggleMusic(bool enabled) {
  UserService::Instance().PlayMusic = enabled;
  SaveSwitches();
  gameService->Audio()->EnableMusic(enabled);
  if (!enabled) return;
  // An event without a sound of its own, which content can use to prepare the music.
  gameService->Audio()->PlayMusic(AudioActionNames::InitializeMusic);
  gameService->Audio()->PlayMusic(gameplay ? AudioActionNames::PlayBubbleShooterBackgroundMusic
                                           : AudioActionNames::PlayMetagameBackgroundMusic);
}

void SettingsUI::OnToggleSFX(bool enabled) {
  UserService::Instance().PlaySFX = enabled;
  SaveSwitches();
  gameService->Audio()->EnableSFX(enabled);
}

void SettingsUI::OnToggleEnergySaverMode(bool enabled) {
  UserService::Instance().EnergySaverModeEnabled = enabled;
  UserService::Instance().UpdateEnergySaverMode();
  SaveSwitches();
}

void SettingsUI::ChangeLanguage(int option) {
  // The options were filled in the order of this list, so option 2 means languages[2]. An index
  // past the end makes at() throw std::out_of_range, and so does a negative option, which turns
  // into a huge unsigned number.
  const LanguageVO& language = BackendSettings::Instance().languages.at(static_cast<std::size_t>(option));
  // Comes before the notifications below, so that listeners already read their texts in the new
  // language.
  Terms::SetLanguage(language.internalName, language.languageCode, /*remember=*/true, /*force=*/true);
  OnLanguageChanged().CallListeners();
  UserService::Instance().Coins.NotifySubscribers();  // the thousands separator depends on the language
  UserService::Instance().Gems.NotifySubscribers();
  // This text was set as a plain string in the old language, so it has to be fetched again.
  UpdateFacebookButton();
  HelpshiftService::Instance().SetLanguage(language.languageCode);
}

void SettingsUI::UpdateFacebookButton() {
  namespace Facebook = Loc::ScriptLocalization::Facebook;
  facebookButtonText->Set(FacebookService::Instance().IsLoggedIn() ? Facebook::Logout()
                                                                   : Facebook::Connect());
}

/// Connects the account to Facebook, or logs out if it is connected.
void SettingsUI::FacebookLoginLogout() {
  constexpr float secondsToConnect = 60;
  // Without a network, neither login nor logout is tried. The notice appears and the settings stay
  // open.
  if (Engine::Device::Network() == Engine::Reachability::None)
    return gameService->UI()->GetUIContainer<OfflineNoticeUI>().ShowOfflineNotice();
  // Logging out leaves the screen open, so the button's text is updated when the answer arrives.
  // Logging in closes the screen first, and the next Show sets the text.
  if (FacebookService::Instance().IsLoggedIn())
    return UserService::Instance().LogoutFromFacebook(
        Engine::Answer<>(this, [this] { UpdateFacebookButton(); }));
  Close();
  UserService::Instance().LoginToFacebook(/*onDone=*/{}, /*afterLinking=*/{},
                                          Vexo::LoadingScreen::HoldSpinner(secondsToConnect));
}

void SettingsUI::OnFAQTapped() {
  Close();
  HelpshiftService::Instance().ShowFAQ();
}

void SettingsUI::OnContactUsTapped() {
  Close();
  HelpshiftService::Instance().ShowConversation();
}

// Only passes the wish on: the listener of OnQuitWanted decides what happens, and this method
// doesn't close the screen.
void SettingsUI::QuitGameplay() { OnQuitWanted.CallListeners(); }
void SettingsUI::OpenToS() { Engine::Device::Open(CurrentLinks().TermsOfService); }
void SettingsUI::OpenPrivacyPolicy() { Engine::Device::Open(CurrentLinks().PrivacyPolicy); }

void SettingsUI::BackButtonPressed() {
  if (languagePicker && languagePicker->IsOpen()) return languagePicker->Close();
  UIContainer::BackButtonPressed();
}

void SettingsUI::Closed() {
  UIContainer::Closed();
  // Mirrors the condition in Show and passes the same owner. The flag must therefore keep its
  // value while the screen is open, or the level's gestures would stay paused.
  if (gameplay) gameService->Input()->UnPause(this);
}

}  // namespace QIV
