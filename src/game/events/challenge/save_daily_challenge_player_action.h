// Saves the player's progress in the daily challenge on the backend.
#pragma once
#include "game/backend/queue/action_base.h"

namespace com::kvib::qiv::action {

/// It sends the progress as it is at that moment, so the queue holds one at most.
class PlayFabSaveDailyChallengePlayerAction : public QIV::Backend::ActionBase<> {
 public:
  bool OverrideExistingActionOnEnqueue() const override { return true; }

 private:
  bool Send() override;
};

}  // namespace com::kvib::qiv::action
