// Reads the player's messages from UserService::RawInventoryResult, and removes them on the backend.
#pragma once
#include "game/services/messages/message_service.h"

class MessageDAO final : public QIV::IMessageDAO {
 public:
  std::string Load() override;
  void Remove(std::vector<std::string> messageIds, std::function<void()> onDoneCallback) override;
};
