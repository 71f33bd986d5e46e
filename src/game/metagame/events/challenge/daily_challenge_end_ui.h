// The popups at the end of a challenge: one if another challenge is scheduled, and one if none is.
#pragma once
#include "engine/ui/text.h"
#include "game/metagame/events/challenge/daily_challenge_ui_pet_controller.h"
#include "game/metagame/events/challenge/themed_popup.h"
#include "game/util/date_time.h"

namespace QIV::DailyChallenge {

/// A popup that runs a callback when the player continues.
class ContinuingPopup : public ThemedPopup {
 public:
  static void Describe(Engine::Description<ContinuingPopup>& d) { d.Base<ThemedPopup>(); }
  /// Closes the popup, then runs the callback if there is one.
  void Continue();

 protected:
  Action ContinueCallback;
};

class DailyChallengeNoMoreChallengesUIContainer : public ContinuingPopup {
 public:
  static void Describe(Engine::Description<DailyChallengeNoMoreChallengesUIContainer>& d) {
    d.Base<ContinuingPopup>();
  }
  bool Show(Action continueCallback, DailyChallengeThemeId themeId);
  using ContinuingPopup::Show;
};

class DailyChallengeEndOfChallengeUIContainer : public ContinuingPopup {
 public:
  static void Describe(Engine::Description<DailyChallengeEndOfChallengeUIContainer>& d) {
    d.Base<ContinuingPopup>();
  }
  bool Show(Action continueCallback, DailyChallengeThemeId themeId);
  using ContinuingPopup::Show;
};

/// The back key does the same as the buttons: it calls Continue. After a level, Continue returns to the
/// island.
class ChallengeEndContent : public ThemedContent {
 public:
  static void Describe(Engine::Description<ChallengeEndContent>& d);
  void OnClosed() override;
  bool OnBackButtonPressed() override;
  void OnContinueButtonClicked();

 protected:
  Engine::Ref<Engine::Text> headlineText, contentText, buttonText;
  Engine::Ref<DailyChallengeUIPetController> petUIController;  // may be missing
};

class DailyChallengeNoMoreChallengesUIController : public ChallengeEndContent {
 public:
  static void Describe(Engine::Description<DailyChallengeNoMoreChallengesUIController>& d) {
    d.Base<ChallengeEndContent>();
  }
  void Initialize() override;
};

class DailyChallengeEndOfChallengeUIController : public ChallengeEndContent {
 public:
  static void Describe(Engine::Description<DailyChallengeEndOfChallengeUIController>& d);
  void Initialize() override;

 private:
  Engine::Routine CountDownTo(Vexo::DateTime start);
  void UpdateIfChallengeRuns();

  Engine::Ref<Engine::Text> nextChallengeText, timerText;
};

}  // namespace QIV::DailyChallenge
