/*
 * Keeps the island's challenge button up to date by polling the challenge service, and opens the
 * popup that fits when it is tapped. Enabling the view, the start of a challenge and the return of
 * the app from a pause all restart the same polling routine, whose first step is a refresh. Each
 * refresh chooses between sign post, challenge and hidden button. A finished tutorial step only
 * sets a flag, which sends the next tap to the welcome screen.
 */
#include "game/metagame/events/challenge/daily_challenge_metagame_icon_view.h"

#include "engine/system/settings.h"
#include "game/core/app.h"
#include "game/core/audio/audio_action_names.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui.h"
#include "game/metagame/events/challenge/daily_challenge_welcome_ui.h"
#include "game/services/analytics/data_cortex_tracking_service.h"
#include "game/tutorial/ftue_service.h"
#include "game/ui/ui_service.h"
#include "game/util/time_helper.h"

namespace QIV::Metagame {

using Engine::Listen;
using IconView = DailyChallengeMetagameIconView;
ENGINE_REGISTER(DailyChallengeMetagameIconView);

void IconView::Describe(Engine::Description<IconView>& d) {
  using V = IconView;
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&V::dailyChallengeButton, &V::dailyChallengeIcon, &V::timer, &V::iconOverlay>()
      .Operations<&V::OnButtonClick>();
}

void IconView::Created() {
  DailyChallengeService::Instance().OnDailyChallengeStarted.RegisterListener(
      Listen<&IconView::DailyChallengeStarted>(this));
  if (Vexo::App::InitializationDone())
    Vexo::App::OnApplicationPauseEvent().RegisterListener(Listen<&IconView::ApplicationPaused>(this));
}

void IconView::Enabled() {
  // The tutorial service can be absent. The button then works as usual, but the welcome screen
  // isn't requested.
  if (auto* tutorials = ServiceLocator::GetFTUEService())
    tutorials->Progress().OnFTUEStepCompleted.RegisterListener(Listen<&IconView::OnFTUEStepCompleted>(this));
  DailyChallengeStarted();
}

// Coming back from a pause restarts the polling, so the button and its countdown are refreshed at
// once instead of after the rest of the wait.
void IconView::ApplicationPaused(bool paused) {
  if (!paused) CheckForDailyChallengesRegulary();
}

void IconView::CheckForDailyChallengesRegulary() {
  // There must be only one polling routine. Several events lead here, and without this each of
  // them would add another endless loop.
  StopRoutine(dataPollingRoutine);
  // An inactive view doesn't poll. Enabled starts the routine when the view is switched on again.
  if (Object().Active()) dataPollingRoutine = StartRoutine(DataPolling());
}

Engine::Routine IconView::DataPolling() {
  for (;;) {
    UpdateMetaGameButton();
    co_await Engine::Seconds(SECONDS_BETWEEN_DATA_POLLING);
  }
}

/// The button shows the sign post, the current challenge, or nothing.
void IconView::UpdateMetaGameButton() {
  const DailyChallengeService& service = DailyChallengeService::Instance();
  const bool isBeforeFirstChallenge = service.ShowSignPost();
  if (isBeforeFirstChallenge) {
    ShowButton(service.TutorialThemeId(), /*asSignPost=*/true);
    TrackSignPostOnceADay();
  } else if (PlayerKnowsChallenge()) {
    ShowButton(service.CurrentThemeId(), /*asSignPost=*/false);
    // Written anew at each poll, twice a second, which is what makes the countdown run.
    timer->Set(TimeHelper::FormatDuration(service.TimeLeft()));
  } else {
    dailyChallengeButton->Object().SetActive(false);
  }
}

/// Whether there is a challenge to play, and the player has been told about it: first by a character, and
/// then by the threats that arrive on the island.
bool IconView::PlayerKnowsChallenge() {
  const DailyChallengeService& service = DailyChallengeService::Instance();
  if (!service.IsAbleToPlay()) return false;
  const bool characterHasSpoken = service.IsIntroDialogDone();  // since the game was started
  const bool threatsHaveArrived = service.PlayerData()->IsCurrentThemeIntroductionDone();
  // One of the two is enough. After a restart of the game the first is false until the character
  // speaks again, so a player whose threats have already arrived still sees the button.
  return characterHasSpoken || threatsHaveArrived;
}

void IconView::ShowButton(ThemeId theme, bool asSignPost) {
  // Visibility is set before the early return below, as the button may have been hidden since the
  // same theme was last shown.
  dailyChallengeButton->Object().SetActive(true);
  timer->Object().SetActive(!asSignPost);
  iconOverlay->SetActive(!asSignPost);
  // This runs at each poll, but the sprite needs to be looked up and set only when the theme or
  // the kind of button has changed.
  if (theme == shownTheme && asSignPost == showsSignPost) return;
  shownTheme = theme;
  showsSignPost = asSignPost;
  if (const auto config = DailyChallenge::ConfigOf(theme))
    dailyChallengeIcon->SetSprite(asSignPost ? config->MetagameSignPostButtonSprite()
                                             : config->MetagameButtonSprite());
}

/// Reports to analytics that the sign post is visible, but not more than once a day.
void IconView::TrackSignPostOnceADay() {
  const Vexo::DateTime now = ServerNow();
  // The setting holds the time from which the next report is allowed, not the time of the last
  // one. After a report on Monday at 10:00 it says Tuesday at 10:00, and the polls until then
  // return here. So a day means 24 hours, not a calendar day.
  if (now < Vexo::ParseDateTime(Engine::Settings::Text(PLAYER_PREFS_SIGN_POST_TRACKING_DATE))) return;
  Engine::Settings::SetText(PLAYER_PREFS_SIGN_POST_TRACKING_DATE,
                            Vexo::ToIso8601(now + std::chrono::days(1)));
  DataCortexTrackingService::Instance().SendDailyChallengeSignPostTracking("visible");
}

void IconView::OnFTUEStepCompleted(FTUE::FTUEStep step) {
  // Only remembers the request. The welcome screen opens when the player taps the button.
  if (step == FTUE::FTUEStep::ContextualDailyChallengeIntroduction) openWelcomeScreen = true;
}

void IconView::OnButtonClick() {
  Audio::PlaySound(Audio::AudioActionNames::PlayUISelectionSound);
  Vexo::UIService& ui = *ServiceLocator::GetUIService();
  const bool isBeforeFirstChallenge = DailyChallengeService::Instance().ShowSignPost();
  // Checked before the sign post, so a requested welcome screen takes precedence. The flag is
  // cleared before the popup opens, so the next tap goes to the teaser or the overview again.
  if (openWelcomeScreen) {  // the player has just finished the tutorial that introduces the challenge
    openWelcomeScreen = false;
    ui.GetUIContainer<DailyChallenge::DailyChallengeWelcomeUIContainer>().ShowWelcome();
  } else if (isBeforeFirstChallenge) {  // the button shows a sign post
    DataCortexTrackingService::Instance().SendDailyChallengeSignPostTracking("clicked");
    ui.GetUIContainer<DailyChallenge::DailyChallengeTeaserUIContainer>().ShowTeaser();
  } else {
    ui.GetUIContainer<DailyChallenge::DailyChallengeFeatureUIContainer>().Show(/*challenge=*/std::nullopt);
  }
}

}  // namespace QIV::Metagame
