// Asks the backend to check a receipt of the store, and to grant what was bought.
#pragma once
#include "game/backend/queue/action_base.h"
#include "game/player/records/play_fab_models.h"
#include "platform/store/store.h"

namespace com::kvib::qiv::action {

struct RedeemReceiptResult {
  static void Describe(Engine::Description<RedeemReceiptResult>& d) {
    d.Fields<&RedeemReceiptResult::Status, &RedeemReceiptResult::InfoResultPayload>();
  }
  /// Why the receipt was refused: "InvalidReceipt", "ItemNotFound", or "ReceiptAlreadyUsed" if another
  /// account has used it.
  std::string Status;
  /// Includes the purchase, whether it was granted now or earlier. Empty if the receipt was refused.
  std::optional<PlayFab::GetPlayerCombinedInfoResultPayload> InfoResultPayload;
};

/// The backend grants each order once. The action isn't persisted, as the store keeps the order until it is
/// confirmed.
class RedeemReceiptAction : public QIV::Backend::ActionBase<RedeemReceiptResult> {
 public:
  explicit RedeemReceiptAction(Platform::Receipt receipt) : receipt(std::move(receipt)) {}
  bool ChangesInventory() const override { return true; }
  /// If the player changes to another account, that account gets the purchase.
  bool IsForAnyAccount() const override { return true; }

 private:
  void Send() override;

  Platform::Receipt receipt;
};

}  // namespace com::kvib::qiv::action
