// The settings screen, opened on the island or during a level.
#pragma once
#include "engine/ui/dropdown.h"
#include "engine/ui/value_controls.h"
#include "game/core/i_game_service.h"
#include "game/ui/ui_container.h"

namespace QIV {

class SettingsUI : public UI::UIContainer {
 public:
  static void Describe(Engine::Description<SettingsUI>& d);
  /// Called after every change of language, to update texts that weren't set with Text::SetKey.
  static EventList<>& OnLanguageChanged();

  EventList<> OnQuitWanted{1};

  using UIContainer::Show;
  /// `inLevel`: opened during a level. The level's gestures are paused, and after the main tutorial the
  /// player can quit the level.
  void Show(IGameService& game, bool inLevel);

  // ---- from the controls

  void OnToggleMusic(bool enabled);
  void OnToggleSFX(bool enabled);
  void OnToggleEnergySaverMode(bool enabled);
  void ChangeLanguage(int option);
  void QuitGameplay();
  void FacebookLoginLogout();
  void OnFAQTapped();
  void OnContactUsTapped();
  void OpenToS();
  void OpenPrivacyPolicy();
  /// Closes the language list if it is open, else the screen.
  void BackButtonPressed() override;

 protected:
  void Closed() override;

 private:
  void FillLanguages();
  void UpdateFacebookButton();

  Engine::Ref<Engine::Toggle> musicToggle, sfxToggle, energySaverToggle;
  Engine::Ref<Engine::Dropdown> languagePicker;
  Engine::Ref<Engine::SceneObject> quitGameplay, facebookButton;
  Engine::Ref<Engine::Text> version, accountId, facebookButtonText;

  Engine::Ref<IGameService> gameService;
  bool gameplay = false;  // whether the screen was opened during a level
};

}  // namespace QIV
