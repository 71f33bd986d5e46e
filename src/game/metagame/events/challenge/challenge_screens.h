// The daily challenge's share of IEventScreens. False or none means that nothing has opened, and nobody will
// be called: the caller goes on by itself.
#pragma once
#include "game/core/ids/reward.h"
#include "game/events/i_event_screens.h"

namespace QIV {
class RewardUIContainer;
}

namespace QIV::DailyChallenge {

class ChallengeScreens {
 public:
  using Action = IEventScreens::Action;
  using Answer = IEventScreens::Answer;
  using Theme = IEventScreens::ChallengeTheme;

  /// After a level. The delay is in seconds.
  static Vexo::UIContainer* ShowOverview(float delay);
  static bool ShowChallengeEnd(Theme ended, bool anotherFollows, const Action& onContinue);
  static bool ShowContinueOffer(int bubbles, const Answer& confirm, const Answer& cancel);
  static bool ShowDontLeave(const Action& onLeave);
  /// Wick tells of a threat that the player has not met yet.
  static bool ShowChallengeIntroduction(const Action& onClosed);
  /// The reward popup in the look of a theme.
  static RewardUIContainer* ShowReward(Theme theme, std::vector<Reward> rewards, Action onContinue);
};

}  // namespace QIV::DailyChallenge
