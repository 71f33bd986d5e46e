// Saves the player's progress in the daily challenge on the backend.
#pragma once
#include "game/backend/queue/action_base.h"

namespace com::kvib::qiv::action {

/// Reads the progress only when it is sent, so the queue needs at most one of these actions.
class PlayFabSaveDailyChallengePlayerAction : public QIV::Backend::ActionBase<> {
 public:
  bool OverrideExistingActionOnEnqueue() const override { return true; }

 private:
  bool Send() override;
};

}  // namespace com::kvib::qiv::action
