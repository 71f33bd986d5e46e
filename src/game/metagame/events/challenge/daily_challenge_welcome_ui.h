// The popups before a challenge: the welcome of a theme, and the teaser that a tap on the sign post opens.
#pragma once
#include "engine/ui/text.h"
#include "game/metagame/events/challenge/daily_challenge_ui_pet_controller.h"
#include "game/metagame/events/challenge/themed_popup.h"

namespace QIV::DailyChallenge {

class DailyChallengeWelcomeUIContainer : public ThemedPopup {
 public:
  static void Describe(Engine::Description<DailyChallengeWelcomeUIContainer>& d) { d.Base<ThemedPopup>(); }
  /// Opens in the current challenge's theme. Returns false if there is no challenge.
  bool ShowWelcome();
  void Started() override;
};

/// When this popup closes, the overview opens, no matter which button was tapped.
class DailyChallengeWelcomeUI : public ThemedContent {
 public:
  static void Describe(Engine::Description<DailyChallengeWelcomeUI>& d);
  void Initialize() override;
  void OnClosed() override;

  void OnCloseButtonClicked() { TrackAndClose("button_close"); }
  void OnContinueButtonClicked() { TrackAndClose("button_ok"); }
  void Close() { parentUiContainer->Close(); }

 private:
  Engine::Routine RunTimer();
  void TrackAndClose(std::string_view button);

  Engine::Ref<Engine::Text> headlineText, contentText, continueButtonText, timerText;
  Engine::Ref<DailyChallengeUIPetController> petUIController;  // may be missing
};

class DailyChallengeTeaserUIContainer : public ThemedPopup {
 public:
  static void Describe(Engine::Description<DailyChallengeTeaserUIContainer>& d) { d.Base<ThemedPopup>(); }
  /// Shows the theme of the tutorial challenge, which is the player's first challenge.
  bool ShowTeaser();
};

class DailyChallengeTeaserUIController : public ThemedContent {
 public:
  static void Describe(Engine::Description<DailyChallengeTeaserUIController>& d);
  void Initialize() override;
  void OnCloseButtonClicked();

 private:
  Engine::Ref<Engine::Text> description;
};

}  // namespace QIV::DailyChallenge
