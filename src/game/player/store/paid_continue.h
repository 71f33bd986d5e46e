// A continue offer whose payment has outlasted its level: it pays for the next one.
#pragma once
#include "game/backend/actions/inventory_action.h"

namespace com::kvib::qiv::action {

/// Kept for each account, also over the end of the game, since there may be no other offer before that.
struct PaidContinue {
  static void Keep();
  /// False when there is none.
  static bool Take();
  /// The backend has not said yet whether an order from before a restart, or a change of account, was paid.
  static bool IsAwaited();
};

/// What is kept of an order for a continue over a restart or a change of account. It buys nothing any more:
/// it only asks whether the order was carried out.
class PlayFabLateContinueAction : public QIV::Backend::InventoryAction<vo::PlayFabLateContinueVO> {
 public:
  using InventoryAction::InventoryAction;

 private:
  bool Send() override;
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
};

}  // namespace com::kvib::qiv::action
