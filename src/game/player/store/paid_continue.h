// At the end of a level, players can buy a continue: more shots. If the payment arrives too late, the next
// continue is free.
#pragma once
#include "game/backend/actions/inventory_action.h"

namespace com::kvib::qiv::action {

/// More shots (a "continue") that the player has paid for and not used yet. Stored in the settings,
/// separately for each account.
struct PaidContinue {
  static void SaveForLater();
  /// Uses up the paid shots, which the caller must give to the player. Returns false if there are none.
  static bool Redeem();
  /// True while the game doesn't know whether an interrupted order was paid. A restart or a change of account
  /// interrupts an order.
  static bool MayStillArrive();
};

/// Sent when a purchase of more shots was interrupted. Buys nothing: it only asks the backend whether the
/// player has paid.
class PlayFabLateContinueAction : public QIV::Backend::InventoryAction<vo::PlayFabLateContinueVO> {
 public:
  using InventoryAction::InventoryAction;

 private:
  void Send() override;
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
};

}  // namespace com::kvib::qiv::action
