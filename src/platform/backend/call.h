// One request on its way through the embedded backend, and all that can answer it.
#pragma once
#include <optional>
#include <span>

#include "platform/backend/account.h"
#include "platform/backend/embedded_backend.h"
#include "platform/backend/refusal.h"

namespace Platform::Backend {

struct Call {
  /// Throws Refusal for a catalog other than ours, where the request names one under this key.
  void CheckCatalog(const char* key) const;
  /// The catalog's item that the request names under this key; throws Refusal when there is none.
  const CatalogItem& Item(const char* key) const;
  Account AccountOf(std::int64_t number) const { return {database, title, now, number}; }

  Engine::Database& database;
  const Title& title;
  const EmbeddedBackend::Options& options;
  const std::int64_t now;  // UTC milliseconds
  /// Of a function they are its FunctionParameter.
  const Arguments arguments;
  /// That of the session; a login has none.
  std::optional<Account> account;
  /// Real money was paid for what it changes: the answer waits for a copy of the database.
  bool isPaidFor = false;
};

enum class Access {
  Login,    // needs no session
  Reads,    // needs no action id: repeated, it does no harm
  Changes,  // done once for each action id
  Cheats,   // the same, and in debug mode only
};

/// A client operation ("/Client/PurchaseItem"), or a function of ExecuteCloudScript.
struct Handler {
  enum Kind { Operation, Function };
  Kind kind;
  std::string_view name;
  Access access;
  /// Gives the JSON text of an operation's "data", or of a function's result; empty when a function has none.
  std::string (*answer)(Call& call);
};

/// Thrown by a function to answer with a script's error, which the game tells from an error of the service.
struct ScriptError : std::runtime_error {
  ScriptError(const char* name, const char* message) : std::runtime_error(message), name(name) {}
  const char* name;
};

/// How functions that grant items decline: the game takes any "Status" for a failure.
inline std::string Declined(const char* reason) { return Json{{"Status", reason}}.dump(); }
inline std::string Granted(Json instances) { return "{\"Items\":" + instances.dump() + '}'; }

// A file for each subject. A new one is also named in AllHandlers.
std::span<const Handler> AccountHandlers();
std::span<const Handler> PlayerDataHandlers();
std::span<const Handler> CurrencyHandlers();
std::span<const Handler> ItemHandlers();
std::span<const Handler> RewardHandlers();
std::span<const Handler> MessageHandlers();
std::span<const Handler> GroupHandlers();

const std::vector<Handler>& AllHandlers();
/// Throws Refusal when there is none.
const Handler& FindHandler(Handler::Kind kind, std::string_view name);

/// The number of the account that the ticket belongs to. Throws Refusal when there is none, or it has
/// expired.
std::int64_t AccountOfSession(Engine::Database& database, std::string_view ticket, std::int64_t now);

}  // namespace Platform::Backend
