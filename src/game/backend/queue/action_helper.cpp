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
  const bool hasEntry = info->FindUserData(UserService::titleKeyMessages);
  if (!hasEntry) Vexo::SetValue(info->UserData, UserService::titleKeyMessages, {""});  // no messages yet
  const std::string newMessages = result.Text();
  if (newMessages.empty()) return;  // keep the known messages
  Vexo::SetValue(info->UserData, UserService::titleKeyMessages, {newMessages});
  lib::message::MessageService::Instance().Load();  // reads them from `info`
}

void UpdateInventoryItemsWithFunctionResult(const QIV::Backend::ExecuteCloudScriptResult& result,
                                            const QIV::Backend::ActionBaseGeneric& change) {
  if (!result.HasFunctionResult()) return;
  service::InventoryService::Instance().UpdateInventory(Read<PlayFab::GetUserInventoryResult>(result));
  const auto& actions = service::ActionService::Instance();
  if (!actions.HasPendingInventoryChanges(&change) && !actions.AnswerMayLackInventoryChange())
    UserService::Instance().SetCurrenciesToInventoryValues();
  else if (auto* backend = QIV::ServiceLocator::GetBackendService())
    backend->UpdateCombinedPlayerInfo();
}

}  // namespace com::kvib::qiv::util::ActionHelper
