// Implements IEventScreens, through which lower layers open the screens of live events.
#pragma once
#include "game/events/i_event_screens.h"

namespace QIV {

class EventScreens : public IEventScreens {
 public:
  // ---- The daily challenge
  Vexo::UIContainer* ShowOverview(float delay) override;
  bool ShowContinueOffer(int bubbles, const Answer& confirm, const Answer& cancel) override;
  bool ShowDontLeave(const Action& onLeave) override;
  bool ShowEndOfChallenge(const Action& onContinue, ChallengeTheme ended) override;
  bool ShowNoMoreChallenges(const Action& onContinue, ChallengeTheme ended) override;
  bool ShowChallengeIntroduction(const Action& onClosed) override;

  // ---- The collection event
  bool ShowCollectionMain() override;
  bool ShowCollectionIntroduction(const Action& onPlay) override;

 private:
  void OnChallengeIntroductionClosed(Vexo::UIContainer* toaster);

  Action afterChallengeIntroduction;
};

}  // namespace QIV
