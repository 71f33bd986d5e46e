// Answers requests to send lives to other players, and to remove received messages.
#include <algorithm>
#include <set>

#include "engine/system/crypto.h"
#include "platform/backend/call.h"

namespace Platform::Backend {

namespace {

constexpr std::size_t mostRecipients = 50;
/// A player with this many messages receives no more lives.
constexpr std::size_t mostMessages = 100;

/// The sender is the session's account, whatever the request claims. Unknown recipients are skipped.
std::string SendLives(Call& call) {
  const auto ids = call.arguments.Texts("playfabIds", mostRecipients);
  const std::string payload =
      Json{{"facebookId", call.account->FacebookId()}, {"playfabId", call.account->PlayFabId()}}.dump();
  for (const std::string& id : std::set(ids.begin(), ids.end())) {
    const auto number = call.database.Int("SELECT number FROM accounts WHERE id = ?", id);
    if (!number || *number == call.account->Number()) continue;
    Account recipient = call.AccountOf(*number);
    Json messages = recipient.DataList(messagesKey, "messages");
    if (messages.size() >= mostMessages) continue;
    messages.push_back({{"messageType", "SendLives"},
                        {"id", Engine::Crypto::Hex(Engine::Crypto::RandomBytes(8))},
                        {"payload", payload}});
    recipient.SetDataList(messagesKey, "messages", std::move(messages));
  }
  return "{}";
}

std::string RemoveMessages(Call& call) {
  const auto ids = call.arguments.Texts("messageIds", 2 * mostMessages);
  Json remaining = Json::array();
  for (Json& message : call.account->DataList(messagesKey, "messages"))
    if (std::find(ids.begin(), ids.end(), message.at("id").get<std::string>()) == ids.end())
      remaining.push_back(std::move(message));
  return call.account->SetDataList(messagesKey, "messages", std::move(remaining)).dump();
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
