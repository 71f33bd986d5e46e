// Opens the screens of live events for the floors below them.
#pragma once
#include "game/events/i_event_screens.h"

namespace QIV {

class EventScreens : public IEventScreens {
 public:
  // ---- The daily challenge
  bool ShowChallengeIntroduction(const Action& onClosed) override;

  // ---- The collection event
  bool ShowCollectionMain() override;
  bool ShowCollectionIntroduction(const Action& onPlay) override;

 private:
  void OnChallengeIntroductionClosed(Vexo::UIContainer* toaster);

  Action afterChallengeIntroduction;
};

}  // namespace QIV
