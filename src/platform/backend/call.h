// A request to the embedded backend, and the handlers that can answer it.
#pragma once
#include <optional>
#include <span>

#include "platform/backend/account.h"
#include "platform/backend/embedded_backend.h"
#include "platform/backend/refusal.h"

namespace Platform::Backend {

struct Call {
  /// Throws Refusal if the request's field `key` contains the name of another catalog.
  void CheckCatalogName(const char* key) const;
  /// Returns the catalog item whose id is in the request's field `key`. Throws Refusal if there is none.
  const CatalogItem& RequireItem(const char* key) const;
  Account AccountOf(std::int64_t number) const { return {database, title, now, number}; }

  Engine::Database& database;
  const Title& title;
  const EmbeddedBackend::Options& options;
  const std::int64_t now;  // UTC milliseconds
  /// The request's JSON. For a function of ExecuteCloudScript, only its "FunctionParameter".
  const Arguments arguments;
  /// The session's account; empty for a login.
  std::optional<Account> account;
  /// Set when the player has paid real money. The database is then backed up before the answer is sent.
  bool needsBackup = false;
};

enum class Access {
  Login,    // needs no session
  Reads,    // needs no action id, as repeating it does no harm
  Changes,  // done once for each action id
  Cheats,   // like Changes, but in debug mode only
};

/// A client operation ("/Client/PurchaseItem"), or a function of ExecuteCloudScript.
struct Handler {
  enum Kind { Operation, Function };
  Kind kind;
  std::string_view name;
  Access access;
  /// Returns JSON: an operation's "data", or a function's result. Empty if the function has no result.
  std::string (*answer)(Call& call);
};

/// A Handler::Function throws this to answer with a script error. The game treats it differently from a
/// service error.
struct ScriptError : std::runtime_error {
  ScriptError(const char* name, const char* message) : std::runtime_error(message), name(name) {}
  const char* name;
};

/// Answers of functions that grant items. The game treats any "Status" as a failure.
inline std::string Declined(const char* reason) { return Json{{"Status", reason}}.dump(); }
inline std::string Granted(Json instances) { return "{\"Items\":" + instances.dump() + '}'; }

// Each file of handlers has a function here. If you add a file, call its function in AllHandlers.
std::span<const Handler> AccountHandlers();
std::span<const Handler> PlayerDataHandlers();
std::span<const Handler> CurrencyHandlers();
std::span<const Handler> ItemHandlers();
std::span<const Handler> RewardHandlers();
std::span<const Handler> MessageHandlers();
std::span<const Handler> GroupHandlers();

const std::vector<Handler>& AllHandlers();
/// Throws Refusal for an unknown name.
const Handler& FindHandler(Handler::Kind kind, std::string_view name);

/// Returns the number of the ticket's account. Throws Refusal for a ticket that is unknown or has expired.
std::int64_t AccountOfSession(Engine::Database& database, std::string_view ticket, std::int64_t now);

}  // namespace Platform::Backend
