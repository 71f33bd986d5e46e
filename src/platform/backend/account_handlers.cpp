// Answers logins, and requests to link a device or a social account to the player's account.
#include "engine/system/crypto.h"
#include "platform/backend/call.h"
#include "platform/backend/signatures.h"

namespace Platform::Backend {

namespace {

constexpr std::int64_t sessionMilliseconds = millisecondsPerDay;
constexpr std::size_t maxTokenLength = 4096;

/// Tickets and tokens are stored as digests, so that nobody can log in with a copy of the database.
std::string DigestOfSecret(std::string_view secret) {
  return Engine::Crypto::Hex(Engine::Crypto::Sha256(secret));
}

/// Returns the id of the Facebook user who owns the request's access token.
std::string FacebookIdOfToken(const Call& call) {
  const auto id = ReadSocialToken(call.arguments.Text("AccessToken", maxTokenLength), call.now / 1000,
                                  call.options.socialTokenKey);
  if (!id) throw Refusal(ErrorCode::InvalidFacebookToken, "The access token is not valid");
  return *id;
}

std::optional<std::int64_t> FindLinkedAccount(const Call& call, std::string_view kind, std::string_view id) {
  return call.database.Int("SELECT account FROM links WHERE kind = ? AND id = ?", kind, id);
}

/// Replaces the account's earlier link of this kind.
void StoreLink(const Call& call, std::string_view kind, std::string_view id, std::int64_t account) {
  call.database.Run("INSERT OR REPLACE INTO links VALUES (?, ?, ?)", kind, id, account);
}

/// Returns the ticket of the new session.
std::string StartSession(const Call& call, std::int64_t account) {
  const std::string ticket = Engine::Crypto::Hex(Engine::Crypto::RandomBytes(24));
  call.database.Run("DELETE FROM sessions WHERE account = ? AND expires <= ?", account, call.now);
  call.database.Run("INSERT INTO sessions VALUES (?, ?, ?)", DigestOfSecret(ticket), account,
                    call.now + sessionMilliseconds);
  return ticket;
}

/// Makes an account for a player who logs in for the first time. Returns its number.
std::int64_t MakeLinkedAccount(const Call& call, std::string_view kind, const std::string& id) {
  if (!call.arguments.Flag("CreateAccount"))
    throw Refusal(ErrorCode::AccountNotFound, "No account is linked to this id");
  const std::int64_t number = Account::Make(call.database, call.title, call.now).Number();
  StoreLink(call, kind, id, number);
  return number;
}

/// `kind` and `id` name the device or the social account that the player logs in with.
std::string LogIn(Call& call, std::string_view kind, const std::string& id) {
  const auto linkedAccount = FindLinkedAccount(call, kind, id);
  const std::int64_t accountNumber = linkedAccount ? *linkedAccount : MakeLinkedAccount(call, kind, id);
  const std::string ticket = StartSession(call, accountNumber);
  Account account = call.AccountOf(accountNumber);
  account.StoreRechargedBalances();  // keeps recharged lives even if the server's clock is set back
  Json result = {
      {"SessionTicket", ticket}, {"PlayFabId", account.PlayFabId()}, {"NewlyCreated", !linkedAccount}};
  if (const auto lastLogin =
          call.database.Int("SELECT last_login FROM accounts WHERE number = ?", accountNumber))
    result["LastLoginTime"] = DateText(*lastLogin);
  call.database.Run("UPDATE accounts SET last_login = ? WHERE number = ?", call.now, accountNumber);
  if (call.arguments.Has("InfoRequestParameters")) result["InfoResultPayload"] = account.CombinedInfo();
  return ToText(result);
}

std::string LinkDevice(Call& call, std::string_view kind, const std::string& id) {
  const auto owner = FindLinkedAccount(call, kind, id);
  if (owner && *owner != call.account->Number())
    throw Refusal(ErrorCode::LinkedDeviceAlreadyClaimed, "The device belongs to another account");
  StoreLink(call, kind, id, call.account->Number());
  return "{}";
}

std::string LoginWithAndroidDeviceID(Call& call) {
  return LogIn(call, "android", call.arguments.Text("AndroidDeviceId"));
}
std::string LoginWithIOSDeviceID(Call& call) { return LogIn(call, "ios", call.arguments.Text("DeviceId")); }
std::string LoginWithFacebook(Call& call) { return LogIn(call, "facebook", FacebookIdOfToken(call)); }

std::string LinkAndroidDeviceID(Call& call) {
  return LinkDevice(call, "android", call.arguments.Text("AndroidDeviceId"));
}
std::string LinkIOSDeviceID(Call& call) { return LinkDevice(call, "ios", call.arguments.Text("DeviceId")); }

std::string LinkFacebookAccount(Call& call) {
  const std::string id = FacebookIdOfToken(call), linkedId = call.account->FacebookId();
  if (linkedId == id) return "{}";
  if (!linkedId.empty())
    throw Refusal(ErrorCode::AccountAlreadyLinked, "The account is linked to another social account");
  if (FindLinkedAccount(call, "facebook", id))
    throw Refusal(ErrorCode::LinkedAccountAlreadyClaimed, "The social account belongs to another account");
  StoreLink(call, "facebook", id, call.account->Number());
  return "{}";
}

/// This backend sends no push notifications. So it doesn't need the token itself, and stores only a digest.
std::string AndroidDevicePushNotificationRegistration(Call& call) {
  call.database.Run("UPDATE accounts SET push_token_digest = ? WHERE number = ?",
                    DigestOfSecret(call.arguments.Text("DeviceToken", maxTokenLength)),
                    call.account->Number());
  return "{}";
}

}  // namespace

std::span<const Handler> AccountHandlers() {
  static constexpr Handler all[] = {
      {Handler::Operation, "LoginWithAndroidDeviceID", Access::Login, &LoginWithAndroidDeviceID},
      {Handler::Operation, "LoginWithIOSDeviceID", Access::Login, &LoginWithIOSDeviceID},
      {Handler::Operation, "LoginWithFacebook", Access::Login, &LoginWithFacebook},
      {Handler::Operation, "LinkAndroidDeviceID", Access::Changes, &LinkAndroidDeviceID},
      {Handler::Operation, "LinkIOSDeviceID", Access::Changes, &LinkIOSDeviceID},
      {Handler::Operation, "LinkFacebookAccount", Access::Changes, &LinkFacebookAccount},
      {Handler::Operation, "AndroidDevicePushNotificationRegistration", Access::Changes,
       &AndroidDevicePushNotificationRegistration},
  };
  return all;
}

std::int64_t AccountOfSession(Engine::Database& database, std::string_view ticket, std::int64_t now) {
  if (ticket.empty()) throw Refusal(ErrorCode::NotAuthenticated, "The header X-Authorization is missing");
  const auto account = database.Int("SELECT account FROM sessions WHERE ticket_digest = ? AND expires > ?",
                                    DigestOfSecret(ticket), now);
  if (!account)
    throw Refusal(ErrorCode::InvalidSessionTicket, "The session ticket is unknown or has expired");
  return *account;
}

}  // namespace Platform::Backend
