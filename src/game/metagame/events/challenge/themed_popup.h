// What all popups of the daily challenge share: the container shows one of a theme's contents.
#pragma once
#include <functional>
#include <optional>

#include "game/core/input/i_event_input.h"
#include "game/events/challenge/daily_challenges_theme_config.h"

namespace QIV::DailyChallenge {

using Action = std::function<void()>;

/// A preview, without the game root.
bool IsStandaloneScene();
/// Those of the service; in a preview the samples.
std::optional<DailyChallengeVO> CurrentChallenge();
std::optional<DailyChallengePlayerVO> CurrentPlayer();
/// None for the theme None, without a word in the log.
Engine::Asset<DailyChallengesThemeConfig> ConfigOf(DailyChallengeThemeId theme);

/// Every showing has a container of its own. One that has nothing to show answers false and is destroyed.
class ThemedPopup : public UI::DynamicUIContainer {
 public:
  static void Describe(Engine::Description<ThemedPopup>& d);
  float PhysicalThickness() const override { return physicalThickness; }
  /// From the content's Initialize on.
  const DailyChallengesThemeConfig& Theme() const { return *theme; }

 protected:
  using ContentOfTheme = const DailyChallengesThemeConfig::Content& (DailyChallengesThemeConfig::*)() const;
  bool ShowThemed(DailyChallengeThemeId themeId, ContentOfTheme content);
  /// False when the theme lacks that content.
  bool Prepare(DailyChallengeThemeId themeId, ContentOfTheme content);
  void ShowPrepared();
  /// What stands still while it is open.
  virtual Vexo::Input::InputPause PausedInput() const {
    return {.cameraMovement = true, .inputHandler = true};
  }
  void Closed() override;

 private:
  float physicalThickness = 0;  // 2 leaves room for a pet
  Engine::Asset<DailyChallengesThemeConfig> theme;
  ContentOfTheme contentOfTheme = nullptr;
};

class ThemedContent : public UI::DynamicUIContent {
 public:
  static void Describe(Engine::Description<ThemedContent>& d) { d.Base<DynamicUIContent>(); }

 protected:
  template <std::derived_from<ThemedPopup> T = ThemedPopup>
  T& Container() const {
    return dynamic_cast<T&>(*parentUiContainer);
  }
  /// The key of a term in the theme's category: "welcome_header" is "DailyChallengesUFO/welcome_header".
  std::string ThemeTerm(std::string_view name) const;
  /// Plays the click sound. False when the popup is closing already, so that no button answers twice.
  bool Click() const;
};

}  // namespace QIV::DailyChallenge
