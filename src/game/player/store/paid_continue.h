// A continue offer that was paid too late for its level. It makes the next one free.
#pragma once
#include "game/backend/actions/inventory_action.h"

namespace com::kvib::qiv::action {

/// A continue that the player has paid for and not used yet. Stored in the settings, separately for each
/// account.
struct PaidContinue {
  static void Keep();
  /// Uses up the paid continue. Returns false if there is none.
  static bool Take();
  /// True while the game doesn't know whether an interrupted order was paid. A restart or a change of account
  /// interrupts an order.
  static bool IsAwaited();
};

/// Sent in place of an interrupted order for a continue. Buys nothing: it only asks the backend whether the
/// order was carried out.
class PlayFabLateContinueAction : public QIV::Backend::InventoryAction<vo::PlayFabLateContinueVO> {
 public:
  using InventoryAction::InventoryAction;

 private:
  bool Send() override;
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
};

}  // namespace com::kvib::qiv::action
