// A continue offer that was paid too late for its level. It makes the next one free.
#pragma once
#include "game/backend/actions/inventory_action.h"

namespace com::kvib::qiv::action {

/// Stored for each account, and across restarts, as it may be long until the next continue offer.
struct PaidContinue {
  static void Keep();
  /// Uses up the paid continue. Returns false if there is none.
  static bool Take();
  /// Whether the game still has to learn if an interrupted order was paid. A restart, or a change to another
  /// account, interrupts an order.
  static bool IsAwaited();
};

/// Replaces the order for a continue offer after such an interruption. Buys nothing, but asks the backend
/// whether the order was carried out.
class PlayFabLateContinueAction : public QIV::Backend::InventoryAction<vo::PlayFabLateContinueVO> {
 public:
  using InventoryAction::InventoryAction;

 private:
  bool Send() override;
  void OnPlayFabError(const QIV::Backend::PlayFabError& error) override;
};

}  // namespace com::kvib::qiv::action
