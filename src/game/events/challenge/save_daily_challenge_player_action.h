// Saves the player's progress in the daily challenge on the backend.
#pragma once
#include "game/backend/queue/action_base.h"

namespace com::kvib::qiv::action {

/// Sends the player's latest progress, even if it has changed since the action was queued. So the queue needs
/// only one of these actions.
class PlayFabSaveDailyChallengePlayerAction : public QIV::Backend::ActionBase<> {
 public:
  bool OverrideExistingActionOnEnqueue() const override { return true; }

 private:
  void Send() override;
};

}  // namespace com::kvib::qiv::action
