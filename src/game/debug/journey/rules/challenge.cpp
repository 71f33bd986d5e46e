// The daily challenge: the robot usually plays it, and sometimes closes a screen or gives up.
#include "game/core/time/time_provider_service.h"
#include "game/debug/journey/checks/challenges.h"
#include "game/debug/journey/rule.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/metagame/events/challenge/daily_challenge_end_ui.h"
#include "game/metagame/events/challenge/daily_challenge_feature_ui.h"
#include "game/metagame/events/challenge/daily_challenge_level_ui.h"
#include "game/metagame/events/challenge/daily_challenge_welcome_ui.h"
#include "game/metagame/screens/metagame_ui.h"

namespace QIV::Debug {

namespace {

/// Taps the screen's main button, or closes the screen with its close button or the back key.
void ContinueOrClose(Robot& robot, std::string_view mainButton, float chanceOfClosing) {
  if (!robot.Chance(chanceOfClosing))
    robot.Tap(mainButton);
  else if (robot.Chance(0.5f))
    robot.Tap("Close");
  else
    robot.PressBackKey();
}

/// Pauses the game until about the start of the next challenge. Returns false if none is planned, or if it is
/// about to start.
bool SleepUntilNextChallenge(Robot& robot) {
  constexpr float maxSecondsEarly = 20, maxSecondsLate = 6 * 3600;
  const auto* next = DailyChallengeService::Instance().GetNextDailyChallengeConfigEntry();
  if (!next) return false;
  const std::chrono::duration<double> untilStart = next->StartDateUtc() - ServerNow();
  if (untilStart.count() <= double(maxSecondsEarly)) return false;
  // A negative number wakes the robot a little before the start.
  const float secondsLate = robot.Chance(0.5f) ? -robot.Random().Float(0, maxSecondsEarly)
                                               : robot.Random().Float(0, maxSecondsLate);
  robot.PauseGameFor(untilStart.count() + double(secondsLate));
  robot.NoteProgress();
  return true;
}

/// On the island, the robot sometimes opens the daily challenge. If the journey's goal requires challenges,
/// it always does, and sleeps until the next one begins.
const Rule challengeErrand(Rule::Rank::Errand, "Daily challenge", [](Robot& robot) {
  constexpr float chanceOfPlaying = 0.25f, chanceOfNotice = 0.05f, chanceOfSleeping = 0.5f;
  if (!dynamic_cast<Metagame::UI::MetagameUI*>(Sight::TopScreen())) return false;
  const DailyChallengeService& service = DailyChallengeService::Instance();
  const bool seeksChallenges = robot.AccountMemory<ChallengesSeen>().seeksChallenges;
  // Shortly before the player has won enough levels for challenges, the button only shows a notice.
  const bool buttonShowsNotice = service.ShowSignPost();
  if (buttonShowsNotice) return robot.Chance(chanceOfNotice) && robot.Tap("MetagameUI/Challenge");
  if (service.IsAbleToPlay())
    return (seeksChallenges || robot.Chance(chanceOfPlaying)) && robot.Tap("MetagameUI/Challenge");
  return seeksChallenges && service.HasReachedLevelToPlay() && robot.Chance(chanceOfSleeping) &&
         SleepUntilNextChallenge(robot);
});

const ScreenRule<DailyChallenge::DailyChallengeFeatureUIContainer> overviewRule([](Robot& robot, auto&) {
  constexpr float chanceOfChest = 0.05f, chanceOfClosing = 0.15f, chanceOfRequest = 0.2f;
  if (!Engine::TapTargets::Find("Overview/Continue")) return;  // an animation is running
  const bool tapsChest = robot.Chance(chanceOfChest) && robot.Tap("Chest");
  if (!tapsChest) ContinueOrClose(robot, "Continue", chanceOfClosing);
  if (robot.Chance(chanceOfRequest))
    robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
});

void ReadChallengeNotice(Robot& robot, auto&) {
  ContinueOrClose(robot, "Continue", /*chanceOfClosing=*/0.5f);
}
const ScreenRule<DailyChallenge::DailyChallengeWelcomeUIContainer> challengeWelcomeRule(ReadChallengeNotice);
const ScreenRule<DailyChallenge::DailyChallengeTeaserUIContainer> challengeTeaserRule(ReadChallengeNotice);
const ScreenRule<DailyChallenge::DailyChallengeEndOfChallengeUIContainer> challengeEndRule(
    ReadChallengeNotice);
const ScreenRule<DailyChallenge::DailyChallengeNoMoreChallengesUIContainer> noMoreChallengesRule(
    ReadChallengeNotice);

const ScreenRule<DailyChallenge::DailyChallengeDontLeaveUIContainer> dontLeaveRule([](Robot& robot, auto&) {
  if (robot.Chance(0.4f) && robot.Tap("Leave"))
    return robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  ContinueOrClose(robot, "Stay", /*chanceOfClosing=*/0.5f);
});

const ScreenRule<DailyChallenge::DailyChallengesDesperateBuyUIContainer> challengeContinueRule(
    [](Robot& robot, auto&) {
      if (!robot.Chance(0.1f) || !robot.Tap("Gems")) ContinueOrClose(robot, "Buy", /*chanceOfClosing=*/0.5f);
    });
}  // namespace

}  // namespace QIV::Debug
