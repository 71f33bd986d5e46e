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

constexpr double maxSecondsOffSchedule = 2;

struct ScheduleCheck {
  double lastOnScheduleAt = 0;  // Robot::PlayTime when the game last had the right challenge for the date
};

/// The challenge's progress when this device last knew the true time. A wrong clock may start another
/// challenge. When the clock is right again, the old challenge must continue with this progress.
struct ConfirmedProgress {
  std::string accountId;
  std::optional<DailyChallengePlayerVO> progress;
};

/// Returns the ConfirmedProgress of the current account. It is empty if the robot has just switched to the
/// account, or has forgotten it.
ConfirmedProgress& ConfirmedProgressOfAccount(Robot& robot) {
  auto& confirmed = robot.DeviceMemory<ConfirmedProgress>();
  const bool knowsAccount = robot.AccountMemory<ChallengesSeen>().progress.has_value();
  if (!knowsAccount || confirmed.accountId != robot.AccountId()) confirmed = {robot.AccountId(), {}};
  return confirmed;
}

/// Whether the game started the challenge before its date, because the device's clock was wrong. The backend
/// then refuses the reward.
bool StartedTooEarly(const DailyChallengePlayerVO& progress) {
  const auto& running = DailyChallengeService::Instance().DailyChallenge();
  return running && running->Id == progress.Id && progress.Id != DailyChallengeService::TUTORIAL_ID &&
         !TimeProviderService::Instance().IsServerTimeAvailable() &&
         running->StartDateUtc.time_since_epoch().count() > Engine::Clock::TrueUtcMilliseconds();
}

std::pair<int, int> ThemeAndLevel(const DailyChallengePlayerVO& progress) {
  return {progress.ThemeIndex, progress.LevelIndex};
}

bool HasLostProgress(const DailyChallengePlayerVO& before, const DailyChallengePlayerVO& now) {
  return ThemeAndLevel(now) < ThemeAndLevel(before) || now.Failed < before.Failed ||
         now.Completed < before.Completed;
}

/// Notes that the player has won or lost a level of the challenge. Does nothing if neither has happened.
void NotePlayedLevel(Robot& robot, const DailyChallengePlayerVO& before, const DailyChallengePlayerVO& now) {
  const bool hasFailed = now.Failed && !before.Failed;
  const bool hasWonLevel = ThemeAndLevel(now) > ThemeAndLevel(before);
  if (!hasFailed && !hasWonLevel) return;
  robot.Note((now.Failed ? "has failed the challenge " : "has won a level of the challenge ") + now.Id);
  robot.NoteProgress();
  robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
  auto& seen = robot.AccountMemory<ChallengesSeen>();
  seen.played.insert(now.Id);
  const bool hasFinishedTheme = now.Completed || now.ThemeIndex > before.ThemeIndex;
  // The backend refuses the reward if a wrong clock has started the challenge before its date.
  if (hasFinishedTheme && !StartedTooEarly(now)) seen.wonRewards.insert(seen.rewardAtStake);
}

/// While its disk is full, a device may forget that the player has failed the challenge. The player then goes
/// on playing, but loses this progress when the game loads the backend's record. Returns whether this has
/// happened.
bool IsLossDueToFullDisk(Robot& robot, const DailyChallengePlayerVO& before,
                         const DailyChallengePlayerVO& now) {
  return now.Failed && !before.Failed && robot.AccountMemory<Earnings>().diskWasFull;
}

/// Returns the last progress that the robot has seen in this challenge, or null.
const DailyChallengePlayerVO* FindLastProgress(Robot& robot, const std::string& challengeId) {
  const auto& lastSeen = robot.AccountMemory<ChallengesSeen>().progress;
  const auto& confirmed = ConfirmedProgressOfAccount(robot).progress;
  if (lastSeen && lastSeen->Id == challengeId) return &*lastSeen;
  // If a wrong clock had replaced this challenge by another for a while, `lastSeen` is about the other one.
  if (confirmed && confirmed->Id == challengeId) return &*confirmed;
  return nullptr;
}

/// Notes that the player has joined a challenge, or has won or lost a level.
void NoteNews(Robot& robot, const DailyChallengePlayerVO& now) {
  const auto& lastSeen = robot.AccountMemory<ChallengesSeen>().progress;
  const bool isNewChallenge = !lastSeen || lastSeen->Id != now.Id;
  if (!isNewChallenge) return NotePlayedLevel(robot, *lastSeen, now);
  robot.Note("joins the challenge " + now.Id);
  robot.RequestMishap();  // a lost connection or a kill now could reveal a fault
}

bool IsChallengeRunning(const std::string& id) {
  const auto& running = DailyChallengeService::Instance().DailyChallenge();
  return running && running->Id == id;
}

/// Remembers the progress, to compare it with the progress in the next frame.
void RememberProgress(Robot& robot, const DailyChallengePlayerVO& now) {
  robot.AccountMemory<ChallengesSeen>().progress = now;
  const bool isClockRight = TimeProviderService::Instance().IsServerTimeAvailable();
  if (isClockRight && IsChallengeRunning(now.Id)) ConfirmedProgressOfAccount(robot).progress = now;
}

/// Fails the journey if the challenge has lost progress. Otherwise, remembers its present progress.
void UpdateChallengeProgress(Robot& robot, const DailyChallengePlayerVO& now) {
  // If no challenge is running, a wrong clock may have marked the player's challenge as failed. The game
  // corrects this later.
  const bool isFailureUncertain = now.Failed && !DailyChallengeService::Instance().IsRunning();
  if (isFailureUncertain) return;

  const DailyChallengePlayerVO* before = FindLastProgress(robot, now.Id);
  const bool hasLostProgress = before && HasLostProgress(*before, now);
  // After a challenge has ended, a device may keep an old record of it.
  if (hasLostProgress && !IsChallengeRunning(now.Id)) return;
  if (hasLostProgress && !IsLossDueToFullDisk(robot, *before, now))
    return robot.Fail("the challenge lost progress; before: " + before->ToString() +
                      "; now: " + now.ToString());
  NoteNews(robot, now);
  RememberProgress(robot, now);
}

/// Remembers an offered reward. If the player claimed it before the robot began to count earnings, the
/// balances already include it. So it must not be added again.
void RememberOfferedReward(Robot& robot, const std::string& rewardId, const std::string& itemId) {
  auto& seen = robot.AccountMemory<ChallengesSeen>();
  const auto [reward, isNew] = seen.offeredRewards.try_emplace(rewardId, Earnings::ContentsOf(itemId));
  const bool hasForgottenRewards = robot.AccountMemory<Earnings>().diskWasFull;
  if (isNew && hasForgottenRewards && RewardService::Instance().WasRewardAlreadyClaimed(rewardId))
    seen.claimedRewards.insert(rewardId);
}

/// Remembers the reward for the theme that can be played now. The player gets it for winning this theme.
void RememberRewardOfTheme(Robot& robot) {
  const DailyChallengeService& service = DailyChallengeService::Instance();
  if (!service.IsAbleToPlay()) return;
  auto& seen = robot.AccountMemory<ChallengesSeen>();
  seen.rewardAtStake = service.DailyChallenge()->RewardId();
  RememberOfferedReward(robot, seen.rewardAtStake, service.DailyChallenge()->RewardItemId);
}

/// Remembers the reward that waits to be claimed. The robot may have forgotten it (see
/// Mishaps::ForgetProgressAfterFullDisk).
void RememberWaitingReward(Robot& robot) {
  if (const auto* waiting = RewardService::Instance().FirstPending())
    RememberOfferedReward(robot, waiting->Id, waiting->ItemId);
}

/// Adds each reward to the Earnings as soon as the player has claimed it.
void RecordClaimedRewards(Robot& robot) {
  auto& seen = robot.AccountMemory<ChallengesSeen>();
  for (const auto& [id, contents] : seen.offeredRewards) {
    const bool isCounted = seen.claimedRewards.contains(id);
    if (isCounted || !RewardService::Instance().WasRewardAlreadyClaimed(id)) continue;
    seen.claimedRewards.insert(id);
    robot.AccountMemory<Earnings>().Add(contents);
    robot.Note("has claimed the reward " + id);
    robot.NoteProgress();
  }
}

/// Fails the journey if a challenge begins or ends too late.
void CheckSchedule(Robot& robot, const DailyChallengeService& service) {
  // If a win unlocks a running challenge, the player only joins it after returning to the island.
  const bool hasJustWon = Sight::Level() && Sight::Level()->State() == Gameplay::GameplayService::States::Won;
  const bool startIsOverdue = service.IsAbleToStart() && !hasJustWon;
  const bool endIsOverdue = service.IsRunning() && service.TimeLeft() < 0;
  double& lastOnScheduleAt = robot.DeviceMemory<ScheduleCheck>().lastOnScheduleAt;
  if (!startIsOverdue && !endIsOverdue)
    lastOnScheduleAt = robot.PlayTime();
  else if (robot.PlayTime() > lastOnScheduleAt + maxSecondsOffSchedule)
    robot.Fail("a challenge didn't begin or end on time");
}

/// Runs in every frame. Checks the progress, the rewards and the dates of the daily challenges.
void CheckChallenges(Robot& robot) {
  if (!Sight::GameIsLoaded() || Engine::Simulation::Killed()) return;
  const auto& lastProgress = robot.AccountMemory<ChallengesSeen>().progress;
  const DailyChallengeService& service = DailyChallengeService::Instance();
  if (service.PlayerData())
    UpdateChallengeProgress(robot, *service.PlayerData());
  else if (lastProgress)
    robot.Fail("the record of the challenge " + lastProgress->Id + " is lost");
  RememberRewardOfTheme(robot);
  RememberWaitingReward(robot);
  RecordClaimedRewards(robot);
  CheckSchedule(robot, service);
}

const Check challengesCheck("challenges", CheckChallenges, [](Robot& robot) {
  return std::ranges::all_of(robot.AccountMemory<ChallengesSeen>().wonRewards, [](const std::string& id) {
    return RewardService::Instance().ContainsReward(id);
  });
});

const Goal challengeGoal("challenge", /*takesNumber=*/false, [](Robot& robot, int) {
  auto& seen = robot.AccountMemory<ChallengesSeen>();
  seen.seeksChallenges = true;
  return seen.played.size() >= 2 && !seen.claimedRewards.empty();
});

/// The robot has played the challenges of `number` days.
const Goal challengeDaysGoal("challenge-days", /*takesNumber=*/true, [](Robot& robot, int number) {
  auto& seen = robot.AccountMemory<ChallengesSeen>();
  seen.seeksChallenges = true;
  return std::ssize(seen.played) >= number;
});
}  // namespace

}  // namespace QIV::Debug
