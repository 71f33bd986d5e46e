/*
 * Turns each message into a finished JSON body as soon as it is added, and posts the bodies when
 * the action is sent. Changing a SlackMessage after adding it therefore has no effect. Each
 * message gets its own request, and the action ends without knowing whether any arrived.
 */
#include "game/backend/actions/slack_messenger.h"

#include <nlohmann/json.hpp>

#include "engine/system/http.h"
#include "platform/service_settings.h"

namespace QIV::Backend {

namespace {
struct MessageStyle {
  const char *prefix, *emoji;
};

MessageStyle StyleOf(SlackMessenger::SlackMessageType type) {
  switch (type) {
    case SlackMessenger::SlackMessageType::info: return {"[*Info*] ", ":expressionless:"};
    case SlackMessenger::SlackMessageType::warning: return {"[*Warning*] ", ":fearful:"};
    case SlackMessenger::SlackMessageType::error: return {"[*Error*] ", ":scream:"};
    case SlackMessenger::SlackMessageType::none: break;
  }
  // For `none`, the text stays as it is. An error "x", in contrast, becomes "[*Error*] x".
  return {"", SlackMessenger::icon};
}
}  // namespace

std::string SlackMessenger::DefaultChannel() { return Platform::ServiceSettings::Text("slack_channel"); }

SlackMessenger& SlackMessenger::AddMessage(const SlackMessage& message) {
  const MessageStyle style = StyleOf(message.type);
  const Engine::Json json{{"username", message.username},
                          {"channel", message.channel},
                          {"text", style.prefix + message.text},
                          {"icon_emoji", style.emoji}};
  // By default, dump() throws on invalid UTF-8. `replace` puts a replacement character there, so a
  // damaged text can still be posted.
  messages.push_back(
      json.dump(/*indent=*/-1, ' ', /*ensure_ascii=*/false, Engine::Json::error_handler_t::replace));
  return *this;
}

SlackMessenger& SlackMessenger::Add(std::string text, SlackMessageType messageType) {
  // The channel and the user name keep the defaults of SlackMessage.
  return AddMessage(SlackMessage{.type = messageType, .text = std::move(text)});
}

/// Posts all collected messages, if a webhook is set, and forgets them.
void SlackMessenger::Send() {
  const std::string webhook = Platform::ServiceSettings::Text("slack_webhook");
  if (!webhook.empty())
    for (const std::string& message : messages)
      Engine::HttpRequest::Start(
          {.address = webhook, .headers = {{"Content-Type", "application/json"}}, .body = message});
  Clear(/*force=*/true);  // removes the messages and all listeners, as this object is used again
  EndSilently();          // doesn't wait for the answers
}

}  // namespace QIV::Backend
