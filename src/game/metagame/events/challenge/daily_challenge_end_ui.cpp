/*
 * Runs the popups that end a challenge. Each container's Show stores the callback and opens the
 * popup in the look of the theme. The content sets its texts in Initialize, and passes the
 * player's click to Continue, which closes the popup and calls back. If another challenge is
 * scheduled, a routine also counts down to its start, and a delayed call replaces the countdown if
 * that challenge already runs.
 */
#include "game/metagame/events/challenge/daily_challenge_end_ui.h"

#include "game/core/time/time_provider_service.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/util/time_helper.h"

namespace QIV::DailyChallenge {

using EndOfChallenge = DailyChallengeEndOfChallengeUIController;
ENGINE_REGISTER(DailyChallengeNoMoreChallengesUIContainer, DailyChallengeNoMoreChallengesUIController,
                DailyChallengeEndOfChallengeUIContainer, DailyChallengeEndOfChallengeUIController);

void ContinuingPopup::Continue() {
  // Taken out of the member before Close, so a second Continue finds nothing to run. The callback
  // may also show this popup again and store a new callback, which stays intact.
  const Action callback = std::exchange(ContinueCallback, {});
  Close();
  if (callback) callback();
}

bool DailyChallengeNoMoreChallengesUIContainer::Show(Action continueCallback, DailyChallengeThemeId themeId) {
  ContinueCallback = std::move(continueCallback);
  // The member pointer selects which UI of the theme's config to open.
  return ShowThemed(themeId, &DailyChallengesThemeConfig::NoMoreChallengesUI);
}

bool DailyChallengeEndOfChallengeUIContainer::Show(Action continueCallback, DailyChallengeThemeId themeId) {
  ContinueCallback = std::move(continueCallback);
  return ShowThemed(themeId, &DailyChallengesThemeConfig::EndOfChallengesUI);
}

void ChallengeEndContent::Describe(Engine::Description<ChallengeEndContent>& d) {
  using C = ChallengeEndContent;
  d.Base<ThemedContent>()
      .Fields<&C::headlineText, &C::contentText, &C::buttonText, &C::petUIController>()
      .Operations<&C::OnContinueButtonClicked>();
}

void ChallengeEndContent::OnClosed() {
  if (petUIController) petUIController->DespawnPet();
}

bool ChallengeEndContent::OnBackButtonPressed() {
  OnContinueButtonClicked();
  return false;
}

void ChallengeEndContent::OnContinueButtonClicked() {
  if (AcceptClick()) Container<ContinuingPopup>().Continue();
}

// These terms are the same for all themes, while the other popup builds its keys with
// ThemeTermKey.
void DailyChallengeNoMoreChallengesUIController::Initialize() {
  headlineText->SetKey("DailyChallengesGeneric/no_more_challenge_header");
  contentText->SetKey("DailyChallengesGeneric/no_more_challenge_body");
  buttonText->SetKey("DailyChallengesGeneric/no_more_challenge_button");
}

void EndOfChallenge::Describe(Engine::Description<EndOfChallenge>& d) {
  d.Base<ChallengeEndContent>().Fields<&EndOfChallenge::nextChallengeText, &EndOfChallenge::timerText>();
}

void EndOfChallenge::Initialize() {
  headlineText->SetKey(ThemeTermKey("end_of_challenge_header"));
  contentText->SetKey(ThemeTermKey("end_of_challenge_body"));
  nextChallengeText->SetKey(ThemeTermKey("end_of_challenge_next"));
  buttonText->SetKey(ThemeTermKey("end_of_challenge_button"));
  // Stays if the service has no next entry, because then no countdown starts.
  timerText->Set("-");
  if (const auto* next = DailyChallengeService::Instance().GetNextDailyChallengeConfigEntry())
    StartRoutine(CountDownTo(next->StartDateUtc()));
  // This popup may open while the service ends the old challenge. Directly after that, the service may start
  // the next one. So waits until the service has finished.
  CallLater(Engine::Listen<&EndOfChallenge::UpdateIfChallengeRuns>(this), /*seconds=*/0);
}

/// If the next challenge is already running, replaces the countdown with a text that says so.
void EndOfChallenge::UpdateIfChallengeRuns() {
  if (!DailyChallengeService::Instance().IsAbleToPlay()) return;
  // The countdown must stop first, or it would overwrite the new timer text within a second.
  StopRoutines();
  nextChallengeText->SetKey("DailyChallengesGeneric/next_challenge");
  timerText->SetKey("DailyChallengesGeneric/next_challenge_now");
}

// Takes the start by value, so the routine keeps its own copy while it is suspended and doesn't
// depend on the config entry.
Engine::Routine EndOfChallenge::CountDownTo(Vexo::DateTime start) {
  for (;;) {
    // Computed from the server's time on each pass, so delays between passes don't add up.
    // Rounding up shows 90.2 seconds as 91, and 0.4 as 1. At 0.4 seconds past the start, the
    // result is 0 and is still shown; the loop ends once a full second has passed, at -1.
    const auto secondsLeft = std::chrono::ceil<std::chrono::seconds>(start - ServerNow()).count();
    if (secondsLeft < 0) break;
    timerText->Set(TimeHelper::FormatDuration(secondsLeft));
    co_await Engine::Seconds(1);
  }
  timerText->Set("-");
}

}  // namespace QIV::DailyChallenge
