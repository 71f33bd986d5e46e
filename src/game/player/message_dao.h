// The game's store of messages: the user data of the last combined player info.
#pragma once
#include "game/services/messages/message_service.h"

class MessageDAO final : public QIV::IMessageDAO {
 public:
  std::string Load() override;
  void Remove(std::vector<std::string> messageIds, std::function<void()> onDoneCallback) override;
};
