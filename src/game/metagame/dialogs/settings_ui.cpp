#include "game/metagame/dialogs/settings_ui.h"

#include "engine/base/state.h"
#include "engine/system/device.h"
#include "engine/text/terms.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/build_info.h"
#include "game/core/input/i_event_input.h"
#include "game/player/player_settings.h"

namespace QIV {

using Audio::AudioActionNames, Engine::Terms;
ENGINE_REGISTER(SettingsUI);

namespace {
struct LanguageChanged {
  EventList<> listeners{5};
};
}  // namespace

void SettingsUI::Describe(Engine::Description<SettingsUI>& d) {
  using S = SettingsUI;
  d.Base<UIContainer>()
      .Fields<&S::musicToggle, &S::sfxToggle, &S::energySaverToggle, &S::languagePicker, &S::quitGameplay,
              &S::version, &S::languages, &S::links>()
      .Operations<&S::OnToggleMusic, &S::OnToggleSFX, &S::OnToggleEnergySaverMode, &S::ChangeLanguage,
                  &S::QuitGameplay, &S::OpenToS, &S::OpenPrivacyPolicy, &S::PlayButtonSound>();
}

EventList<>& SettingsUI::OnLanguageChanged() { return Engine::State::Part<LanguageChanged>().listeners; }

void SettingsUI::Show(IGameService& game, bool inLevel) {
  gameService = &game;
  gameplay = inLevel;
  musicToggle->SetSilently(PlayerSettings::PlayMusic());
  sfxToggle->SetSilently(PlayerSettings::PlaySFX());
  energySaverToggle->SetSilently(PlayerSettings::EnergySaverModeEnabled());
  quitGameplay->SetActive(gameplay);
  version->Set("v" + std::string(com::kvib::gen::buildsystem::BuildInfo::VersionFormatted));
  if (gameplay) game.Input()->Pause(this, {.inputHandler = true});
  FillLanguages();
  Show();
}

void SettingsUI::FillLanguages() {
  if (!languagePicker->Options().empty()) return;
  std::vector<std::string> names;
  for (const LanguageVO& language : languages) names.push_back(language.displayName);
  languagePicker->SetOptions(std::move(names));
  for (std::size_t i = 0; i < languages.size(); ++i)
    if (languages[i].internalName == Terms::Language()) languagePicker->SetSilently(static_cast<int>(i));
}

void SettingsUI::OnToggleMusic(bool enabled) {
  PlayerSettings::SetPlayMusic(enabled);
  gameService->Audio()->EnableMusic(enabled);
  if (!enabled) return;
  gameService->Audio()->PlayMusic(AudioActionNames::InitializeMusic);
  gameService->Audio()->PlayMusic(gameplay ? AudioActionNames::PlayBubbleShooterBackgroundMusic
                                           : AudioActionNames::PlayMetagameBackgroundMusic);
}

void SettingsUI::OnToggleSFX(bool enabled) {
  PlayerSettings::SetPlaySFX(enabled);
  gameService->Audio()->EnableSFX(enabled);
}

void SettingsUI::OnToggleEnergySaverMode(bool enabled) { PlayerSettings::SetEnergySaverModeEnabled(enabled); }

void SettingsUI::ChangeLanguage(int option) {
  const LanguageVO& language = languages.at(static_cast<std::size_t>(option));
  Terms::SetLanguage(language.internalName, language.languageCode, true, true);
  OnLanguageChanged().CallListeners();
}

void SettingsUI::QuitGameplay() { OnQuitWanted.CallListeners(); }
void SettingsUI::OpenToS() { Engine::Device::Open(links.TermsOfService); }
void SettingsUI::OpenPrivacyPolicy() { Engine::Device::Open(links.PrivacyPolicy); }
void SettingsUI::PlayButtonSound() { Audio::PlaySound(AudioActionNames::PlayUISelectionSound); }

void SettingsUI::Closed() {
  UIContainer::Closed();
  if (gameplay) gameService->Input()->UnPause(this);
}

}  // namespace QIV
