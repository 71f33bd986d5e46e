/*
 * Gives the message service its text from the inventory result that UserService already holds, and
 * sends removals to the backend as actions.
 */
#include "game/player/message_dao.h"

#include "game/backend/actions/player_data_actions.h"
#include "game/backend/queue/action_factory.h"
#include "game/backend/queue/action_service.h"
#include "game/player/user_service/user_service.h"

std::string MessageDAO::Load() {
  const auto& playerInfo = QIV::Backend::UserService::Instance().RawInventoryResult;
  // Without an inventory result, or without messages in it, Load returns an empty string.
  const std::string* messages =
      playerInfo ? playerInfo->FindUserData(QIV::Backend::UserData::titleKeyMessages) : nullptr;
  return messages ? *messages : "";
}

void MessageDAO::Remove(std::vector<std::string> messageIds, std::function<void()> onDoneCallback) {
  auto action = QIV::ActionFactory::CreateActionForVO(QIV::PlayFabRemoveMessagesVO{std::move(messageIds)});
  // The callback must be registered before the action starts, or a quick end could be missed.
  action->RegisterOnDoneCallback(std::move(onDoneCallback));
  QIV::ActionService::Instance().ExecuteImmediate(action);
}
