// The button for daily challenges on the island screen. In the last levels before the player's first
// challenge, it shows a sign post. While a challenge can be played, it shows the theme's icon and a
// countdown. Otherwise, it is hidden.
#pragma once
#include "engine/ui/control.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/ids/ftue_step.h"
#include "game/core/scene_behaviour.h"
#include "game/events/challenge/daily_challenge_theme_id.h"

namespace QIV::Metagame {

class DailyChallengeMetagameIconView : public Vexo::SceneBehaviour {
 public:
  static constexpr float SECONDS_BETWEEN_DATA_POLLING = 0.5f;
  static constexpr std::string_view PLAYER_PREFS_SIGN_POST_TRACKING_DATE =
      "LastDailyChallengeSignPostTrackingSend";
  static void Describe(Engine::Description<DailyChallengeMetagameIconView>& d);

  void DailyChallengeStarted() { CheckForDailyChallengesRegulary(); }
  /// Refreshes the button now, and from then on regularly while the view is active.
  void CheckForDailyChallengesRegulary();
  void UpdateMetaGameButton();
  void OnFTUEStepCompleted(FTUE::FTUEStep step);
  void OnButtonClick();

  void Created() override;
  void Enabled() override;

 private:
  using ThemeId = DailyChallengeThemeId;
  Engine::Routine DataPolling();
  static bool PlayerKnowsChallenge();
  void ShowButton(ThemeId theme, bool asSignPost);
  void TrackSignPostOnceADay();
  void ApplicationPaused(bool paused);

  // ---- set up by content
  Engine::Ref<Engine::Button> dailyChallengeButton;
  Engine::Ref<Engine::Image> dailyChallengeIcon;
  Engine::Ref<Engine::Text> timer;
  Engine::Ref<Engine::SceneObject> iconOverlay;

  Engine::RoutineHandle dataPollingRoutine;
  ThemeId shownTheme = ThemeId::None;
  bool showsSignPost = false;
  bool openWelcomeScreen = false;  // at the next tap
};

}  // namespace QIV::Metagame
