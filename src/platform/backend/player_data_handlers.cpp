// Answers requests that read or store a player's data.
#include "platform/backend/call.h"

namespace Platform::Backend {

namespace {

constexpr std::size_t maxValueLength = 300'000, maxKeysToRemove = 100;
constexpr std::size_t maxEventBodyLength = 2000;
constexpr int eventsKeptPerAccount = 200;

std::string GetPlayerCombinedInfo(Call& call) {
  const std::string ownId = call.account->PlayFabId();
  const std::string requestedId = call.arguments.OptionalText("PlayFabId");
  if (!requestedId.empty() && requestedId != ownId)
    throw Refusal(ErrorCode::NotAuthorized, "Players can only read their own data");
  call.account->StoreRechargedBalances();  // keeps recharged lives even if the server's clock is set back
  Json result = {{"PlayFabId", ownId}};
  result["InfoResultPayload"] = call.account->CombinedInfo();
  return ToText(result);
}

void CheckClientMayWrite(const std::string& key) {
  if (key.empty() || key.size() > Arguments::maxIdLength)
    throw Refusal(ErrorCode::InvalidParams, "A key is empty or too long");
  if (key == messagesKey || key == rewardsKey || key == dailyGrantKey)
    throw Refusal(ErrorCode::NotAuthorized, "Only the server can write the key " + key);
}

std::string UpdateUserData(Call& call) {
  const Json& data = call.arguments.Object("Data").Members();
  for (auto entry = data.begin(); entry != data.end(); ++entry) {
    CheckClientMayWrite(entry.key());
    if (entry->is_null()) {  // null removes the key
      call.account->RemoveUserData(entry.key());
      continue;
    }
    if (!entry->is_string()) throw Refusal(ErrorCode::InvalidParams, "The values of Data must be texts");
    const auto& value = entry->get_ref<const std::string&>();
    if (value.size() > maxValueLength) throw Refusal(ErrorCode::LimitExceeded, "A value is too long");
    call.account->SetUserData(entry.key(), value);
  }
  for (const std::string& key : call.arguments.Texts("KeysToRemove", maxKeysToRemove)) {
    CheckClientMayWrite(key);
    call.account->RemoveUserData(key);
  }
  return "{}";
}

std::string WritePlayerEvent(Call& call) {
  const std::string body = call.arguments.Object("Body").Members().dump();
  if (body.size() > maxEventBodyLength) throw Refusal(ErrorCode::LimitExceeded, "The event is too large");
  const std::int64_t account = call.account->Number();
  const std::int64_t number =
      call.database.Int("SELECT max(number) FROM player_events WHERE account = ?", account).value_or(0) + 1;
  call.database.Run("INSERT INTO player_events VALUES (?, ?, ?, ?, ?)", account, number, call.now,
                    call.arguments.Text("EventName"), body);
  call.database.Run("DELETE FROM player_events WHERE account = ? AND number <= ?", account,
                    number - eventsKeptPerAccount);
  return "{}";
}

/// Returns the player's data only on request, as it may replace newer data in the game.
std::string ExecuteLiveOpsHooks(Call& call) {
  return call.arguments.Flag("forceUserDataReturn") ? GetPlayerCombinedInfo(call) : "";
}

/// The game asks to convert the player's data to a newer format. This backend has no data in old formats.
std::string SkipDataMigration(Call&) { return ""; }

}  // namespace

std::span<const Handler> PlayerDataHandlers() {
  static constexpr Handler all[] = {
      {Handler::Operation, "GetPlayerCombinedInfo", Access::Reads, &GetPlayerCombinedInfo},
      {Handler::Operation, "UpdateUserData", Access::Changes, &UpdateUserData},
      {Handler::Operation, "WritePlayerEvent", Access::Changes, &WritePlayerEvent},
      {Handler::Function, "executeLiveOpsHooks", Access::Reads, &ExecuteLiveOpsHooks},
      {Handler::Function, "playerDataMigrationTo1006000", Access::Reads, &SkipDataMigration},
  };
  return all;
}

}  // namespace Platform::Backend
