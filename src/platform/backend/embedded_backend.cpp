#include "platform/backend/embedded_backend.h"

#include <cstdlib>
#include <filesystem>

#include "engine/app/app.h"
#include "engine/base/log.h"
#include "engine/system/clock.h"
#include "engine/system/file_lock.h"
#include "engine/system/simulation.h"
#include "platform/backend/call.h"
#include "platform/backend/signatures.h"

namespace Platform {

namespace fs = std::filesystem;

namespace Backend {
namespace {

/// Times are UTC milliseconds. The keys are chosen so that requests needn't scan whole tables.
constexpr char firstSchema[] = R"(
  CREATE TABLE accounts (number INTEGER PRIMARY KEY, id TEXT NOT NULL UNIQUE, created INTEGER NOT NULL,
                         last_login INTEGER, push_token_digest TEXT);
  CREATE TABLE links (kind TEXT, id TEXT, account INTEGER NOT NULL, PRIMARY KEY (kind, id),
                      UNIQUE (account, kind)) WITHOUT ROWID;
  CREATE TABLE sessions (ticket_digest TEXT PRIMARY KEY, account INTEGER NOT NULL,
                         expires INTEGER NOT NULL) WITHOUT ROWID;
  CREATE INDEX sessions_by_account ON sessions (account, expires);
  CREATE TABLE balances (account INTEGER, code TEXT, amount INTEGER NOT NULL CHECK (amount >= 0),
                         since INTEGER NOT NULL, PRIMARY KEY (account, code)) WITHOUT ROWID;
  -- AUTOINCREMENT, since the number is the instance's id, which the game must never meet again.
  CREATE TABLE items (number INTEGER PRIMARY KEY AUTOINCREMENT, account INTEGER NOT NULL, item TEXT NOT NULL,
                      granted INTEGER NOT NULL, uses INTEGER, custom_data TEXT, UNIQUE (account, item));
  CREATE TABLE user_data (account INTEGER, key TEXT, value TEXT NOT NULL, PRIMARY KEY (account, key));
  CREATE TABLE orders (id TEXT PRIMARY KEY, account INTEGER NOT NULL, product TEXT NOT NULL,
                       redeemed INTEGER NOT NULL) WITHOUT ROWID;
  CREATE TABLE player_events (account INTEGER, number INTEGER, time INTEGER NOT NULL, name TEXT NOT NULL,
                              body TEXT NOT NULL, PRIMARY KEY (account, number)) WITHOUT ROWID;
  CREATE TABLE actions (account INTEGER NOT NULL, number INTEGER NOT NULL, id TEXT NOT NULL, answer TEXT,
                        UNIQUE (account, number), UNIQUE (account, id));
)";

/// group_number is the number of the account that founded the group.
constexpr char groupSchema[] = R"(
  CREATE TABLE group_members (account INTEGER, event_start INTEGER, group_number INTEGER NOT NULL,
                              items INTEGER NOT NULL, claimed INTEGER NOT NULL, finished INTEGER NOT NULL,
                              PRIMARY KEY (account, event_start)) WITHOUT ROWID;
  CREATE INDEX members_by_group ON group_members (event_start, group_number);
)";

constexpr char changeTimesSchema[] = R"(
  ALTER TABLE balances ADD COLUMN changed INTEGER NOT NULL DEFAULT 0;
)";

/// How many answers and action ids are kept for each account. Answers are large, so fewer of them are kept.
constexpr int answersKept = 200, actionIdsKept = 20'000;

constexpr std::int64_t millisecondsBetweenCopies = 10 * 60 * 1000;
/// More than the items that can be granted between two copies of the database.
constexpr std::int64_t itemNumbersSkipped = 100'000;

/// Prepares an older copy of the database for use. The backend may have granted items after it made the copy.
/// Skips the ids of these items, as the game must never see an id twice.
void SkipItemNumbers(Engine::Database& copy) {
  if (copy.Run("UPDATE sqlite_sequence SET seq = seq + ? WHERE name = 'items'", itemNumbersSkipped) == 0)
    copy.Run("INSERT INTO sqlite_sequence VALUES ('items', ?)", itemNumbersSkipped);
}

/// Returns the answer that the action got when it came first. Empty when the action is new.
std::optional<std::string> FindStoredAnswer(const Call& call, const std::string& actionId) {
  auto row = call.database.Query("SELECT answer FROM actions WHERE account = ? AND id = ?",
                                 call.account->Number(), actionId);
  if (!row.Next()) return {};
  if (row.IsNull(0))
    throw Refusal(ErrorCode::ActionAlreadyDone,
                  "The action was already done, and its answer is no longer stored");
  return row.Text(0);
}

/// Stores the answer, and deletes the account's oldest ones. Their action ids are kept for longer, so that
/// the backend still recognises an action that it has already done.
void StoreAnswer(const Call& call, const std::string& actionId, const std::string& answer) {
  Engine::Database& database = call.database;
  const std::int64_t account = call.account->Number();
  const std::int64_t number =
      database.Int("SELECT max(number) FROM actions WHERE account = ?", account).value_or(0) + 1;
  database.Run("INSERT INTO actions VALUES (?, ?, ?, ?)", account, number, actionId, answer);
  database.Run("UPDATE actions SET answer = NULL WHERE account = ? AND number = ?", account,
               number - answersKept);
  database.Run("DELETE FROM actions WHERE account = ? AND number = ?", account, number - actionIdsKept);
}

/// Runs a function of ExecuteCloudScript. Returns the "data" of the answer, which contains the function's
/// result or its ScriptError.
std::string RunFunction(const Handler& function, Call& call) {
  const std::string jsonStart = R"({"FunctionName":")" + std::string(function.name) + R"(","Logs":[])";
  try {
    Engine::Database::Transaction changes(call.database);  // undone by a ScriptError
    const std::string result = function.answer(call);      // JSON already
    changes.Commit();
    return jsonStart + (result.empty() ? "" : R"(,"FunctionResult":)" + result) + '}';
  } catch (const ScriptError& error) {
    return jsonStart + R"(,"Error":)" +
           Json{{"Error", error.name}, {"Message", error.what()}, {"StackTrace", ""}}.dump() + '}';
  }
}

/// Returns "PurchaseItem" for the address "http://…/Client/PurchaseItem".
std::string_view OperationOf(const Engine::HttpCall& request) {
  constexpr std::string_view folder = "/Client/";
  const std::string_view path = std::string_view(request.address).substr(0, request.address.find('?'));
  const auto folderStart = path.find(folder);
  if (folderStart == path.npos || !request.body)
    throw Refusal(ErrorCode::OperationNotFound, "Expected POST /Client/<Operation>");
  return path.substr(folderStart + folder.size());
}

Engine::HttpReply JsonReply(int status, std::string body) {
  return Engine::HttpReply::WithStatus(status, std::move(body), {{"Content-Type", "application/json"}});
}

Engine::HttpReply SuccessReply(const std::string& data) {
  return JsonReply(200, R"({"code":200,"status":"OK","data":)" + data + '}');
}

std::pair<int, const char*> HttpStatusOf(ErrorCode code) {
  switch (code) {
    case ErrorCode::NotAuthenticated:
    case ErrorCode::InvalidSessionTicket: return {401, "Unauthorized"};
    case ErrorCode::ServiceUnavailable: return {503, "ServiceUnavailable"};
    default: return {400, "BadRequest"};
  }
}

Engine::HttpReply ErrorReply(const Refusal& refusal) {
  const auto [status, statusName] = HttpStatusOf(refusal.code);
  const Json error = {{"code", status},
                      {"status", statusName},
                      {"error", Engine::NamesOf<ErrorCode>::Name(refusal.code)},
                      {"errorCode", static_cast<int>(refusal.code)},
                      {"errorMessage", refusal.what()}};
  return JsonReply(status, error.dump());
}

}  // namespace
}  // namespace Backend

EmbeddedBackend::Options EmbeddedBackend::Options::For(const std::string& folder) {
  return {.databasePath = folder + "/backend.db",
          .titleFiles = Backend::TitleFiles::FromContent(),
          .receiptKey = ReceiptKey(),
          .socialTokenKey = SocialTokenKey(),
          .allowsCheats = Engine::App::DebugBuild()};
}

Engine::HttpReply EmbeddedBackend::Answer(const Engine::HttpCall& request) {
  try {
    return CarryOut(request);
  } catch (const Backend::Refusal& refusal) {
    return Backend::ErrorReply(refusal);
  } catch (const std::exception& fault) {  // such as a full disk; the game sends the request again
    Engine::Log::Error(std::string("The embedded backend failed: ") + fault.what());
    return Backend::ErrorReply({Backend::ErrorCode::ServiceUnavailable, "The backend can't answer now"});
  }
}

std::unique_ptr<Engine::Database> EmbeddedBackend::OpenDatabase(const std::string& path) {
  return std::unique_ptr<Engine::Database>(
      new Engine::Database(path, {Backend::firstSchema, Backend::groupSchema, Backend::changeTimesSchema}));
}

Engine::HttpReply EmbeddedBackend::CarryOut(const Engine::HttpCall& request) {
  using namespace Backend;
  const std::string_view operation = OperationOf(request);
  const Json body = ParseRequest(*request.body);
  const Arguments fields(body);
  const bool isFunction = operation == "ExecuteCloudScript";
  const Handler& handler = isFunction ? FindHandler(Handler::Function, fields.Text("FunctionName"))
                                      : FindHandler(Handler::Operation, operation);
  OpenDatabaseAndTitle();
  Engine::Database::Transaction transaction(*database);
  Call call{.database = *database,
            .title = *title,
            .options = options,
            .now = Engine::Clock::ServerUtcMilliseconds(),
            .arguments = isFunction ? fields.Object("FunctionParameter") : fields,
            .account = {},
            .needsBackup = false};
  if (handler.access != Access::Login)
    call.account.emplace(
        call.AccountOf(AccountOfSession(*database, request.Header("X-Authorization"), call.now)));
  if (handler.access == Access::Cheats && !options.allowsCheats)
    throw Refusal(ErrorCode::NotAuthorized, "Cheats need debug mode");

  const bool isChange = handler.access == Access::Changes || handler.access == Access::Cheats;
  const std::string actionId = isChange ? fields.Object("CustomTags").OptionalText("actionId") : "";
  if (const auto storedAnswer = actionId.empty() ? std::nullopt : FindStoredAnswer(call, actionId)) {
    Engine::HttpReply reply = SuccessReply(*storedAnswer);
    reply.headers.push_back({repeatedHeader, "1"});
    return reply;
  }
  const std::string data = isFunction ? RunFunction(handler, call) : handler.answer(call);
  if (!actionId.empty()) StoreAnswer(call, actionId, data);
  transaction.Commit();
  if (call.needsBackup || std::abs(call.now - copyTimerStart) >= millisecondsBetweenCopies) SaveCopy();
  return SuccessReply(data);
}

EmbeddedBackend::~EmbeddedBackend() { SaveCopy(); }

/// Does nothing if both are already open. If the database is lost or damaged, restores it from its copy.
void EmbeddedBackend::OpenDatabaseAndTitle() {
  if (!title) title = Backend::Title::Read(options.titleFiles);
  if (database) return;
  // Two games that find the file damaged must not both replace it.
  const Engine::FileLock lock(options.databasePath + ".lock");
  std::error_code error;
  const bool isMissingOrEmpty = fs::file_size(options.databasePath, error) == 0 || error;
  if (isMissingOrEmpty && fs::exists(CopyPath())) RestoreFromCopy();
  try {
    auto opened = OpenDatabase(options.databasePath);
    opened->Check();
    database = std::move(opened);
  } catch (const Engine::DatabaseDamaged& fault) {
    Engine::Log::Warning(fault.what());
    RestoreFromCopy();
    database = OpenDatabase(options.databasePath);
  }
  // The first regular copy isn't due yet, but some minutes from now.
  copyTimerStart = Engine::Clock::ServerUtcMilliseconds();
}

/// Keeps the damaged file as ".broken". If there is no usable copy, the new database is empty, and all
/// accounts are lost.
void EmbeddedBackend::RestoreFromCopy() {
  const std::string &path = options.databasePath, restoredPath = path + ".new";
  std::error_code ignored;  // files that don't exist needn't be removed
  for (const std::string& file : {path, restoredPath})
    for (const char* ending : {"-wal", "-shm"}) fs::remove(file + ending, ignored);
  if (fs::exists(path)) fs::rename(path, path + ".broken");
  try {
    if (!fs::exists(CopyPath())) return;
    fs::copy_file(CopyPath(), restoredPath, fs::copy_options::overwrite_existing);
    {  // close the file before it is renamed
      const auto restored = OpenDatabase(restoredPath);
      restored->Check();
      Backend::SkipItemNumbers(*restored);  // new items must not get the ids of lost ones
    }
    fs::rename(restoredPath, path);
    Engine::Log::Warning("The backend's database was missing or damaged, and is restored from its copy");
  } catch (const std::exception& fault) {
    fs::remove(restoredPath, ignored);
    // If the copy is damaged, too, go on without it. After other problems, such as a full disk, throw, so
    // that the next request tries again.
    if (!dynamic_cast<const Engine::DatabaseDamaged*>(&fault)) throw;
    Engine::Log::Warning(std::string("The copy of the backend's database is damaged: ") + fault.what());
  }
}

void EmbeddedBackend::SaveCopy() {
  if (!database || Engine::Simulation::Killed()) return;        // a killed game writes nothing more
  copyTimerStart = Engine::Clock::ServerUtcMilliseconds();      // even if the copy fails
  const Engine::FileLock lock(options.databasePath + ".lock");  // one game at a time may write the copy
  try {
    database->CopyTo(CopyPath());
  } catch (const Engine::DatabaseError& fault) {  // such as a full disk; the older copy remains
    Engine::Log::Warning(fault.what());
  }
}

}  // namespace Platform
