// Functions that apply the answers of cloud scripts to the player's data.
#pragma once
#include "game/backend/backend_client.h"

namespace QIV::Backend {
class ActionBaseGeneric;
}

namespace com::kvib::qiv::util::ActionHelper {

/// Replaces the player's messages with those in `result`. An empty text doesn't replace known messages.
void UpdateRawInventoryDataMessagesWithFunctionResult(const QIV::Backend::ExecuteCloudScriptResult& result);
/// Replaces all items and balances with those in `result`, the answer to `change`. But if the balances in
/// `result` may be outdated, pulls them from the backend instead.
void UpdateInventoryItemsWithFunctionResult(const QIV::Backend::ExecuteCloudScriptResult& result,
                                            const QIV::Backend::ActionBaseGeneric& change);

/// Throws if the JSON doesn't fit the record.
template <class T>
T Read(const Engine::Json& data) {
  T record{};
  Engine::ReadJson(record, data);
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
