// Checks that no step of a daily challenge is lost or taken back, that challenges begin and end on time, and
// that each reward comes once.
#include "game/debug/journey/checks/challenges.h"

#include "engine/system/clock.h"
#include "engine/system/simulation.h"
#include "game/core/time/time_provider_service.h"
#include "game/debug/journey/rule.h"
#include "game/events/challenge/daily_challenge_service.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/player/economy/reward_service.h"

namespace QIV::Debug {

namespace {

constexpr double mostSecondsBehindTheCalendar = 2;

struct CalendarWatch {
  double lastAgreedAt = 0;  // Robot::Time when the game last had the right challenge for the date
};

/// The challenge's progress when the game last knew the true time. A wrong clock may start another challenge.
/// When the clock is right again, the old challenge must continue with this progress.
struct ConfirmedRecord {
  std::string accountId;
  std::optional<DailyChallengePlayerVO> record;
};

/// Whether a wrong clock has started the challenge before its real date. The backend then refuses the reward.
bool IsPlayedAhead(const DailyChallengePlayerVO& record) {
  const auto& running = DailyChallengeService::Instance().DailyChallenge();
  return running && running->Id == record.Id && record.Id != DailyChallengeService::TUTORIAL_ID &&
         !TimeProviderService::Instance().IsServerTimeAvailable() &&
         running->StartDateUtc.time_since_epoch().count() > Engine::Clock::TrueUtcMilliseconds();
}

void FollowChallengeRecord(Robot& robot, const DailyChallengeService::Player& now) {
  auto& seen = robot.OfAccount<ChallengesSeen>();
  const auto& running = DailyChallengeService::Instance().DailyChallenge();
  // If no challenge is running, a wrong clock may have marked the player's challenge as failed. The game
  // corrects this later.
  if (now.Failed && !running) return;
  const auto place = [](const auto& record) { return std::pair(record.ThemeIndex, record.LevelIndex); };
  const bool isNew = !seen.record || seen.record->Id != now.Id;
  auto& confirmed = robot.Memory<ConfirmedRecord>();
  if (!seen.record || confirmed.accountId != robot.AccountId()) confirmed = {robot.AccountId(), {}};
  if (const auto& last = isNew ? confirmed.record : seen.record;
      last && last->Id == now.Id &&
      (place(now) < place(*last) || now.Failed < last->Failed || now.Completed < last->Completed)) {
    // Don't report this if the challenge has ended: a device may keep an old record of it.
    if (!running || running->Id != now.Id) return;
    // If the disk was full, the device may not know that the challenge was lost, but the backend does.
    const bool isForgottenLoss = now.Failed && !last->Failed && robot.OfAccount<Earnings>().afterFullDisk;
    if (!isForgottenLoss)
      return robot.Fail("the challenge lost progress; before: " + last->ToString() +
                        "; now: " + now.ToString());
  }
  const auto before = std::exchange(seen.record, now);
  if (running && running->Id == now.Id && TimeProviderService::Instance().IsServerTimeAvailable())
    confirmed.record = now;
  if (isNew) {
    robot.Note("joins the challenge " + now.Id);
    return robot.NoteDelicateMoment();
  }
  if (place(now) == place(*before) && now.Failed == before->Failed) return;

  robot.Note((now.Failed ? "has failed the challenge " : "has won a level of the challenge ") + now.Id);
  robot.NoteProgress();
  robot.NoteDelicateMoment();
  seen.played.insert(now.Id);
  const bool hasFinishedTheme = now.Completed || now.ThemeIndex > before->ThemeIndex;
  if (hasFinishedTheme && !IsPlayedAhead(now)) seen.wonRewards.insert(seen.rewardAtStake);
}

/// Remembers an offered reward. If the player claimed it before the robot began to count earnings, the
/// balances already include it. So it must not be added again.
void TakeOffer(Robot& robot, const std::string& rewardId, const std::string& itemId) {
  auto& seen = robot.OfAccount<ChallengesSeen>();
  const bool isNew = seen.offeredRewards.try_emplace(rewardId, Earnings::ContentsOf(itemId)).second;
  if (isNew && robot.OfAccount<Earnings>().afterFullDisk &&
      RewardService::Instance().WasRewardAlreadyClaimed(rewardId))
    seen.claimedRewards.insert(rewardId);
}

void CountChallengeRewards(Robot& robot) {
  auto& seen = robot.OfAccount<ChallengesSeen>();
  if (const DailyChallengeService& service = DailyChallengeService::Instance(); service.IsAbleToPlay()) {
    seen.rewardAtStake = service.DailyChallenge()->RewardId();
    TakeOffer(robot, seen.rewardAtStake, service.DailyChallenge()->RewardItemId);
  }
  // Also remember the reward that waits to be claimed. The robot may have forgotten it (see
  // Mishaps::GameEnds).
  if (const auto* waiting = RewardService::Instance().FirstPending())
    TakeOffer(robot, waiting->Id, waiting->ItemId);
  for (const auto& [id, contents] : seen.offeredRewards) {
    if (seen.claimedRewards.contains(id) || !RewardService::Instance().WasRewardAlreadyClaimed(id)) continue;
    seen.claimedRewards.insert(id);
    robot.OfAccount<Earnings>().other += contents;
    robot.Note("has claimed the reward " + id);
    robot.NoteProgress();
  }
}

void LookAtChallenges(Robot& robot) {
  if (!Sight::GameIsLoaded() || Engine::Simulation::Killed()) return;
  auto& seen = robot.OfAccount<ChallengesSeen>();
  const DailyChallengeService& service = DailyChallengeService::Instance();
  if (service.PlayerData())
    FollowChallengeRecord(robot, *service.PlayerData());
  else if (seen.record)
    robot.Fail("the record of the challenge " + seen.record->Id + " is lost");
  CountChallengeRewards(robot);

  // If a win unlocks a running challenge, the player only joins it after returning to the island.
  const bool hasJustWon = Sight::Level() && Sight::Level()->State() == Gameplay::GameplayService::States::Won;
  double& lastAgreedAt = robot.Memory<CalendarWatch>().lastAgreedAt;
  if ((!service.IsAbleToStart() || hasJustWon) && (!service.IsRunning() || service.TimeLeft() >= 0))
    lastAgreedAt = robot.Time();
  else if (robot.Time() > lastAgreedAt + mostSecondsBehindTheCalendar)
    robot.Fail("a challenge didn't begin or end on time");
}

const Check challengesCheck("challenges", LookAtChallenges, [](Robot& robot) {
  return std::ranges::all_of(robot.OfAccount<ChallengesSeen>().wonRewards, [](const std::string& id) {
    return RewardService::Instance().ContainsReward(id);
  });
});

const Goal challengeGoal("challenge", /*takesNumber=*/false, [](Robot& robot, int) {
  auto& seen = robot.OfAccount<ChallengesSeen>();
  seen.seeksChallenges = true;
  return seen.played.size() >= 2 && !seen.claimedRewards.empty();
});

/// The robot has played the challenges of `number` days.
const Goal challengeDaysGoal("challenge-days", /*takesNumber=*/true, [](Robot& robot, int number) {
  auto& seen = robot.OfAccount<ChallengesSeen>();
  seen.seeksChallenges = true;
  return std::ssize(seen.played) >= number;
});
}  // namespace

}  // namespace QIV::Debug
