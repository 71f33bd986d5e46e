// A continue offer that was paid too late for its level. It makes the next one free.
#pragma once
#include "game/backend/actions/inventory_action.h"

namespace com::kvib::qiv::action {

/// Stored for each account, and across restarts, as it may be long until the next continue offer.
struct PaidContinue {
  static void Keep();
  /// Uses up the paid continue. Returns false if there is none.
  static bool Take();
  /// Whether the backend still has to say if an interrupted order was paid. A restart or a change of account
  /// interrupts an order.
  static bool IsAwaited();
};

/// Replaces an order for a continue after a restart or a change of account. It buys nothing, but asks whether
/// the order was carried out.
class PlayFabLateContinueAction : public QIV::Backend::InventoryAction<vo::PlayFabLateContinueVO> {
 public:
  using InventoryAction::InventoryAction;

 private:
  bool Send() override;
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
};

}  // namespace com::kvib::qiv::action
