/*
 * Applies cloud script answers to the player's data held by the services. Messages go into the raw
 * inventory result, from which the message service then reloads them. Items go to the inventory
 * service first, and the action queue then decides where the balances come from.
 */
#include "game/backend/queue/action_helper.h"

#include "game/backend/backend_service.h"
#include "game/backend/queue/action_service.h"
#include "game/core/service_locator.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/user_service/user_service.h"
#include "game/services/messages/message_service.h"

namespace com::kvib::qiv::util::ActionHelper {

using QIV::Backend::UserService;

void UpdateRawInventoryDataMessagesWithFunctionResult(const QIV::Backend::ExecuteCloudScriptResult& result) {
  auto& info = UserService::Instance().RawInventoryResult;
  if (!result.HasFunctionResult() || !info) return;
  const std::string messages = result.Text();
  const bool hasOldMessages = info->FindUserData(UserService::titleKeyMessages);
  if (messages.empty() && hasOldMessages) return;  // keep the old ones
  // Reached with an empty text only if no entry exists yet; that stores an empty one and skips the
  // reload.
  Vexo::SetValue(info->UserData, UserService::titleKeyMessages, {messages});
  if (!messages.empty()) lib::message::MessageService::Instance().Load();  // reads them from `info`
}

void UpdateInventoryItemsWithFunctionResult(const QIV::Backend::ExecuteCloudScriptResult& result,
                                            const QIV::Backend::ActionBaseGeneric& change) {
  if (!result.HasFunctionResult()) return;
  service::InventoryService::Instance().UpdateInventory(Read<PlayFab::GetUserInventoryResult>(result));
  const auto& actions = service::ActionService::Instance();
  // `change` counts in the second check: if its inventoryVersion is 3 and the service's is already
  // 4, another change ended meanwhile, so the balances are pulled.
  if (!actions.HasPendingInventoryChanges(&change) && !actions.AnswerMayLackInventoryChange())
    UserService::Instance().SetCurrenciesToInventoryValues();
  else if (auto* backend = QIV::ServiceLocator::GetBackendService())
    backend->UpdateCombinedPlayerInfo();
}

}  // namespace com::kvib::qiv::util::ActionHelper
