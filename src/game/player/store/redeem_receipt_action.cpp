/*
 * Sends the store's receipt with the catalog's name to a backend script, and passes on the
 * script's parsed answer as the action's result.
 */
#include "game/player/store/redeem_receipt_action.h"

#include <nlohmann/json.hpp>

#include "game/player/records/backend_settings.h"

namespace com::kvib::qiv::action {

void RedeemReceiptAction::Send() {
  CallScript("redeemStoreReceipt",
             {{"ProductId", receipt.productId},
              {"OrderId", receipt.orderId},
              {"Signature", receipt.signature},
              {"Catalog", QIV::Backend::BackendSettings::Instance().catalogName}},
             [this](const QIV::Backend::ExecuteCloudScriptResult& answer) {
               RedeemReceiptResult result;
               Engine::FromJsonText(result, answer.Text());
               // A refused receipt also ends here, so callers must check InfoResultPayload, which
               // is then empty.
               Succeed(result);
             });
}

}  // namespace com::kvib::qiv::action
