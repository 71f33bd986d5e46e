/*
 * Reads the backend's answers to currency and item changes, and turns a refusal into something
 * that callers can test: nullopt for items, a false Status for balances.
 */
#include "game/backend/actions/inventory_action.h"

#include <nlohmann/json.hpp>

#include "game/backend/queue/action_helper.h"

namespace QIV::Backend {

void ItemResponse::Describe(Engine::Description<ItemResponse>& d) {
  d.Fields<&ItemResponse::Items, &ItemResponse::Rewards>();
}

std::optional<ItemResponse> ItemResponse::Read(const ExecuteCloudScriptResult& result) {
  // The presence of the key alone means a refusal, whatever its value.
  if (result.FunctionResult.contains("Status")) return {};
  return ActionHelper::Read<ItemResponse>(result);
}

/// Returns the balance 0 if the backend has refused.
BalanceResponse BalanceResponse::Read(const ExecuteCloudScriptResult& result) {
  const auto response = ActionHelper::Read<BalanceResponse>(result);
  return response.Status ? response : BalanceResponse{};
}

}  // namespace QIV::Backend
