// What several actions do with the answer of a cloud script.
#pragma once
#include "game/backend/backend_client.h"

namespace com::kvib::qiv::util::ActionHelper {

/// The answer is the player's whole list of messages. An empty text changes nothing.
void UpdateRawInventoryDataMessagesWithFunctionResult(const QIV::Backend::ExecuteCloudScriptResult& result);
/// The answer is the whole inventory: it replaces items and balances.
void UpdateInventoryItemsWithFunctionResult(const QIV::Backend::ExecuteCloudScriptResult& result);

/// Throws when the answer does not fit.
template <class T>
T Read(const Engine::Json& data) {
  T record{};
  Engine::TakeJson(record, data);
  return record;
}
template <class T>
T Read(const QIV::Backend::ExecuteCloudScriptResult& result) {
  T record{};
  Engine::FromJsonText(record, result.Text());
  return record;
}

}  // namespace com::kvib::qiv::util::ActionHelper

namespace QIV {
namespace ActionHelper = com::kvib::qiv::util::ActionHelper;
}
