#include "game/player/message_dao.h"

#include "game/backend/actions/player_data_actions.h"
#include "game/backend/queue/action_factory.h"
#include "game/backend/queue/action_service.h"
#include "game/player/user_service.h"

std::string MessageDAO::Load() {
  const auto& info = QIV::Backend::UserService::Instance().RawInventoryResult;
  const std::string* messages = info ? info->FindUserData(QIV::Backend::UserData::titleKeyMessages) : nullptr;
  return messages ? *messages : "";
}

void MessageDAO::Remove(std::vector<std::string> messageIds, std::function<void()> onDoneCallback) {
  namespace qiv = com::kvib::qiv;
  auto action = qiv::util::ActionFactory::CreateActionForVO(
      qiv::action::vo::PlayFabRemoveMessagesVO{std::move(messageIds)});
  action->RegisterOnDoneCallback(std::move(onDoneCallback));
  qiv::service::ActionService::Instance().ExecuteImmediate(action);
}
