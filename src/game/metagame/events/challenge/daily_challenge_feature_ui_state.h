#pragma once

namespace QIV::DailyChallenge {

/// What has happened since the player last saw the overview.
enum class DailyChallengeFeatureUIState {
  Default = 0,
  Failed = 1,
  IsOver = 2,        // the challenge in the overview has ended
  Finished = 3,      // a theme is won, and another follows
  Completed = 4,     // the last theme is won
  StepFinished = 5,  // a level is won
};

constexpr bool IsAfterWonLevel(DailyChallengeFeatureUIState state) {
  using State = DailyChallengeFeatureUIState;
  return state == State::Finished || state == State::Completed || state == State::StepFinished;
}

}  // namespace QIV::DailyChallenge
