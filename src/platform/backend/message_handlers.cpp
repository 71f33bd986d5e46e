// Answers requests to send lives to other players, and to remove received messages.
#include <algorithm>
#include <set>

#include "engine/system/crypto.h"
#include "platform/backend/call.h"

namespace Platform::Backend {

namespace {

constexpr std::size_t maxRecipients = 50;
/// A player with this many messages receives no more lives.
constexpr std::size_t maxMessages = 100;

/// Gives each recipient a message with a life. The sender is the session's account, whatever the request
/// claims. Unknown recipients are skipped.
std::string SendLives(Call& call) {
  const auto ids = call.arguments.Texts("playfabIds", maxRecipients);
  const std::string payload =
      Json{{"facebookId", call.account->FacebookId()}, {"playfabId", call.account->PlayFabId()}}.dump();
  for (const std::string& id : std::set(ids.begin(), ids.end())) {
    const auto number = call.database.Int("SELECT number FROM accounts WHERE id = ?", id);
    if (!number || *number == call.account->Number()) continue;
    Account recipient = call.AccountOf(*number);
    Json messages = recipient.UserDataList(messagesKey, "messages");
    if (messages.size() >= maxMessages) continue;
    messages.push_back({{"messageType", "SendLives"},
                        {"id", Engine::Crypto::Hex(Engine::Crypto::RandomBytes(8))},
                        {"payload", payload}});
    recipient.SetUserDataList(messagesKey, "messages", std::move(messages));
  }
  return "{}";
}

/// Returns the remaining messages.
std::string RemoveMessages(Call& call) {
  const auto ids = call.arguments.Texts("messageIds", 2 * maxMessages);  // more than a player can have
  Json remaining = Json::array();
  for (Json& message : call.account->UserDataList(messagesKey, "messages"))
    if (std::find(ids.begin(), ids.end(), message.at("id").get<std::string>()) == ids.end())
      remaining.push_back(std::move(message));
  return call.account->SetUserDataList(messagesKey, "messages", std::move(remaining)).dump();
}

std::string SendPushNotification(Call&) {
  throw ScriptError("NotSupported", "The embedded backend can't send push notifications to other players");
}

}  // namespace

std::span<const Handler> MessageHandlers() {
  static constexpr Handler all[] = {
      {Handler::Function, "sendLives", Access::Changes, &SendLives},
      {Handler::Function, "removeMessages", Access::Changes, &RemoveMessages},
      {Handler::Function, "SendPushNotif", Access::Reads, &SendPushNotification},
  };
  return all;
}

}  // namespace Platform::Backend
