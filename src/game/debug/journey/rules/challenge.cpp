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

void GoOnOrClose(Robot& robot, std::string_view mainButton, float chanceOfClosing) {
  if (!robot.Chance(chanceOfClosing))
    robot.Tap(mainButton);
  else if (robot.Chance(0.5f))
    robot.Tap("Close");
  else
    robot.PressBackKey();
}

bool SleepUntilNextChallenge(Robot& robot) {
  constexpr float mostSecondsEarly = 20, mostSecondsLate = 6 * 3600;
  const auto* next = DailyChallengeService::Instance().GetNextDailyChallengeConfigEntry();
  if (!next) return false;
  const std::chrono::duration<double> wait = next->StartDateUtc() - ServerNow();
  if (wait.count() <= double(mostSecondsEarly)) return false;
  robot.GoAway(wait.count() + double(robot.Chance(0.5f) ? -robot.Random().Float(0, mostSecondsEarly)
                                                        : robot.Random().Float(0, mostSecondsLate)));
  robot.NoteProgress();
  return true;
}

const Rule challengeErrand(Rule::Rank::Errand, "Daily challenge", [](Robot& robot) {
  constexpr float chanceOfPlaying = 0.25f, chanceOfSignPost = 0.05f, chanceOfSleeping = 0.5f;
  if (!dynamic_cast<Metagame::UI::MetagameUI*>(Sight::OpenTopScreen())) return false;
  const DailyChallengeService& service = DailyChallengeService::Instance();
  const bool seeks = robot.OfAccount<ChallengesSeen>().seeksChallenges;
  if (service.ShowSignPost()) return robot.Chance(chanceOfSignPost) && robot.Tap("MetagameUI/Challenge");
  if (service.IsAbleToPlay())
    return (seeks || robot.Chance(chanceOfPlaying)) && robot.Tap("MetagameUI/Challenge");
  return seeks && service.HasReachedLevelToPlay() && robot.Chance(chanceOfSleeping) &&
         SleepUntilNextChallenge(robot);
});

const ScreenRule<DailyChallenge::DailyChallengeFeatureUIContainer> overviewRule([](Robot& robot, auto&) {
  constexpr float chanceOfChest = 0.05f, chanceOfClosing = 0.15f;
  if (!Engine::TapTargets::Find("Overview/Continue")) return;  // an animation is running
  if (!robot.Chance(chanceOfChest) || !robot.Tap("Chest")) GoOnOrClose(robot, "Continue", chanceOfClosing);
  if (robot.Chance(0.2f)) robot.NoteDelicateMoment();
});

void ReadChallengeNotice(Robot& robot, auto&) { GoOnOrClose(robot, "Continue", /*chanceOfClosing=*/0.5f); }
const ScreenRule<DailyChallenge::DailyChallengeWelcomeUIContainer> challengeWelcomeRule(ReadChallengeNotice);
const ScreenRule<DailyChallenge::DailyChallengeTeaserUIContainer> challengeTeaserRule(ReadChallengeNotice);
const ScreenRule<DailyChallenge::DailyChallengeEndOfChallengeUIContainer> challengeEndRule(
    ReadChallengeNotice);
const ScreenRule<DailyChallenge::DailyChallengeNoMoreChallengesUIContainer> noMoreChallengesRule(
    ReadChallengeNotice);

const ScreenRule<DailyChallenge::DailyChallengeDontLeaveUIContainer> dontLeaveRule([](Robot& robot, auto&) {
  if (robot.Chance(0.4f) && robot.Tap("Leave")) return robot.NoteDelicateMoment();
  GoOnOrClose(robot, "Stay", /*chanceOfClosing=*/0.5f);
});

const ScreenRule<DailyChallenge::DailyChallengesDesperateBuyUIContainer> challengeContinueRule(
    [](Robot& robot, auto&) {
      if (!robot.Chance(0.1f) || !robot.Tap("Gems")) GoOnOrClose(robot, "Buy", /*chanceOfClosing=*/0.5f);
    });
}  // namespace

}  // namespace QIV::Debug
