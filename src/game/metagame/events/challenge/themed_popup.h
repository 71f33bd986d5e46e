// Base classes of the daily challenge's popups and of their contents.
#pragma once
#include <functional>
#include <optional>

#include "game/core/input/i_event_input.h"
#include "game/events/challenge/daily_challenges_theme_config.h"

namespace QIV::DailyChallenge {

using Action = std::function<void()>;

/// Whether the popup is shown in a preview: a scene without a GameService.
bool IsStandaloneScene();
/// In a preview, these two return samples.
std::optional<DailyChallengeVO> CurrentChallenge();
std::optional<DailyChallengePlayerVO> CurrentProgress();
/// Returns null for the theme None, without logging an error.
Engine::Asset<DailyChallengesThemeConfig> ConfigOf(DailyChallengeThemeId theme);

/// A new popup is created for each opening. If there is nothing to show, Show returns false and destroys the
/// popup.
class ThemedPopup : public UI::DynamicUIContainer {
 public:
  static void Describe(Engine::Description<ThemedPopup>& d);
  float PhysicalThickness() const override { return physicalThickness; }
  /// Already set when the content's Initialize is called.
  const DailyChallengesThemeConfig& Theme() const { return *theme; }

 protected:
  using ContentOfTheme = const DailyChallengesThemeConfig::Content& (DailyChallengesThemeConfig::*)() const;
  bool ShowThemed(DailyChallengeThemeId themeId, ContentOfTheme content);
  /// If the theme lacks that content, returns false and destroys this popup, unless it is open already.
  bool PrepareOrDestroy(DailyChallengeThemeId themeId, ContentOfTheme content);
  void ShowPrepared();
  virtual Vexo::Input::InputPause PausedInput() const { return {.cameraMovement = true, .gestures = true}; }
  void Closed() override;

 private:
  float physicalThickness = 0;  // 2 in popups that show a 3D pet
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
  /// Returns the key of a term in the theme's category. For example, "welcome_header" becomes
  /// "DailyChallengesUFO/welcome_header".
  std::string ThemeTermKey(std::string_view name) const;
  /// Plays the click sound. Returns false if the popup is already closing, so that no button acts twice.
  bool AcceptClick() const;
};

}  // namespace QIV::DailyChallenge
