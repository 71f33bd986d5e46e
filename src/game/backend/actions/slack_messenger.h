// Posts messages to a chat of the game's developers.
#pragma once
#include "game/backend/queue/action_base.h"

namespace QIV::Backend {

struct SlackMessage;

/// Collects messages until Execute posts them. The service settings "slack_webhook" and "slack_channel" name
/// the receiver. Without a webhook, nothing is posted.
class SlackMessenger : public ActionBase<> {
 public:
  enum class SlackMessageType { none, info, warning, error };
  static constexpr const char* username = "LanternGuard";
  static constexpr const char* icon = ":alien:";
  static std::string DefaultChannel();

  SlackMessenger& AddMessage(const SlackMessage& message);
  SlackMessenger& AddMessage(std::string text) { return Add(std::move(text), type); }
  SlackMessenger& AddInfo(std::string text) { return Add(std::move(text), SlackMessageType::info); }
  SlackMessenger& AddWarning(std::string text) { return Add(std::move(text), SlackMessageType::warning); }
  SlackMessenger& AddError(std::string text) { return Add(std::move(text), SlackMessageType::error); }

  /// The type of messages that AddMessage creates from a text.
  SlackMessageType type = SlackMessageType::none;

 private:
  SlackMessenger& Add(std::string text, SlackMessageType messageType);
  void Send() override;
  void OnClear() override { messages.clear(); }

  std::vector<std::string> messages;  // as JSON
};

struct SlackMessage {
  std::string channel = SlackMessenger::DefaultChannel();
  std::string username = SlackMessenger::username;
  std::string icon = SlackMessenger::username;  // unused: the type decides which icon is posted
  SlackMessenger::SlackMessageType type = SlackMessenger::SlackMessageType::none;
  std::string text{};
};

}  // namespace QIV::Backend
