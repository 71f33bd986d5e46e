// What a robot has seen of the daily challenges.
#pragma once
#include <map>
#include <optional>
#include <set>
#include <string>

#include "game/debug/journey/checks/earnings.h"
#include "game/events/challenge/daily_challenge_vo.h"

namespace QIV::Debug {

/// Stored for each account (see Robot::AccountMemory).
struct ChallengesSeen {
  /// The last progress seen. Progress in the frame in which the game is killed doesn't count, as it may not
  /// be saved.
  std::optional<DailyChallengePlayerVO> progress;
  std::set<std::string> played;  // challenges in which a level was won or lost
  // By the reward's id.
  std::map<std::string, Earnings::Amounts> offeredRewards;
  std::set<std::string> wonRewards, claimedRewards;
  std::string rewardAtStake;  // for winning the theme that can be played now
  /// True if the journey's goal requires challenges. The robot then plays every challenge, and sleeps until
  /// the next one.
  bool seeksChallenges = false;
};

}  // namespace QIV::Debug
