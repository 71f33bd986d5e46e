// What several actions do with the answer of a cloud script.
#pragma once
#include "game/backend/backend_client.h"

namespace QIV::Backend {
class ActionBaseGeneric;
}

namespace com::kvib::qiv::util::ActionHelper {

/// The answer is the player's whole list of messages. An empty text changes nothing.
void UpdateRawInventoryDataMessagesWithFunctionResult(const QIV::Backend::ExecuteCloudScriptResult& result);
/// The answer to `change` is the whole inventory: it replaces the items, and the balances as well, unless
/// they lack further changes of the player's own. Then a pull brings them after those.
void UpdateInventoryItemsWithFunctionResult(const QIV::Backend::ExecuteCloudScriptResult& result,
                                            const QIV::Backend::ActionBaseGeneric& change);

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
