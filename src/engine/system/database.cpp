#include "engine/system/database.h"

#include <fcntl.h>
#include <sqlite3.h>
#include <unistd.h>

#include <cstdio>
#include <unordered_map>

#include "engine/base/stack.h"
#include "engine/system/simulation.h"

namespace Engine {

namespace {
constexpr int busyMilliseconds = 5000;  // how long to wait for another program's transaction

sqlite3_stmt* Statement(void* statement) { return static_cast<sqlite3_stmt*>(statement); }

[[noreturn]] void ThrowLastError(sqlite3* handle) {
  const std::string text = std::string("database: ") + sqlite3_errmsg(handle);
  const int code = sqlite3_errcode(handle);
  if (code == SQLITE_CORRUPT || code == SQLITE_NOTADB) throw DatabaseDamaged(text);
  throw DatabaseError(text);
}

/// Creates the file for its owner alone; SQLite would let all users read it. Never opens an existing file,
/// since closing one that is in use drops this program's locks on it.
void MakeFile(const std::string& path) {
  if (const int file = ::open(path.c_str(), O_CREAT | O_EXCL | O_WRONLY | O_CLOEXEC, 0600); file >= 0)
    ::close(file);
}
}  // namespace

struct Database::Connection {
  ~Connection() {
    for (auto& [text, statement] : statements) sqlite3_finalize(statement);
    sqlite3_close(handle);
  }
  sqlite3* handle = nullptr;
  std::unordered_map<const char*, sqlite3_stmt*> statements;  // by the address of the SQL literal
};

Database::Rows::~Rows() { sqlite3_reset(Statement(statement)); }

bool Database::Rows::Next() {
  const int result = sqlite3_step(Statement(statement));
  if (result != SQLITE_ROW && result != SQLITE_DONE) ThrowLastError(sqlite3_db_handle(Statement(statement)));
  return result == SQLITE_ROW;
}

bool Database::Rows::IsNull(int column) const {
  return sqlite3_column_type(Statement(statement), column) == SQLITE_NULL;
}

std::int64_t Database::Rows::Int(int column) const {
  return sqlite3_column_int64(Statement(statement), column);
}

std::string Database::Rows::Text(int column) const {
  const auto* text = reinterpret_cast<const char*>(sqlite3_column_text(Statement(statement), column));
  return text ? std::string(text, sqlite3_column_bytes(Statement(statement), column)) : std::string();
}

Database::Transaction::Transaction(Database& database)
    : database(database), outermost(sqlite3_get_autocommit(database.connection->handle) != 0) {
  database.Run(outermost ? Sql("BEGIN IMMEDIATE") : Sql("SAVEPOINT inner"));
}

Database::Transaction::~Transaction() {
  // This may fail: after some errors SQLite has already undone everything.
  if (open)
    sqlite3_exec(database.connection->handle, outermost ? "ROLLBACK" : "ROLLBACK TO inner; RELEASE inner",
                 nullptr, nullptr, nullptr);
}

void Database::Transaction::Commit() {
  database.Run(outermost ? Sql("COMMIT") : Sql("RELEASE inner"));
  open = false;
}

Database::Database(const std::string& path, std::initializer_list<Sql> schema)
    : connection(std::make_unique<Connection>()) {
  MakeFile(path);
  if (sqlite3_open_v2(path.c_str(), &connection->handle, SQLITE_OPEN_READWRITE | SQLITE_OPEN_NOMUTEX,
                      nullptr) != SQLITE_OK)
    throw DatabaseError("can't open " + path + ": " + sqlite3_errmsg(connection->handle));
  sqlite3_busy_timeout(connection->handle, busyMilliseconds);
  // A simulation doesn't wait for the disk, as it needs no protection from power cuts.
  RunScript(Simulation::Running() ? "PRAGMA synchronous = OFF" : "PRAGMA synchronous = FULL");
  RunScript("PRAGMA cache_size = -256");  // 256 KiB are enough, as the system caches the file, too
  // Retries: while another program creates the same file, this command fails without waiting.
  for (int waited = 0; waited < busyMilliseconds; waited += sqlite3_sleep(10))
    if (sqlite3_exec(connection->handle, "PRAGMA journal_mode = WAL", nullptr, nullptr, nullptr) !=
        SQLITE_BUSY)
      break;
  Migrate(schema);
}

Database::~Database() = default;

void Database::PutAside(const std::string& path) {
  for (const char* ending : {"-wal", "-shm"}) ::unlink((path + ending).c_str());
  std::rename(path.c_str(), (path + ".broken").c_str());
}

void Database::Check() {
  const std::string fault = Text("PRAGMA integrity_check(1)").value_or("");
  if (fault != "ok") throw DatabaseDamaged("database: " + fault);
}

void Database::CopyTo(const std::string& path) {
  const std::string newFile = path + ".new";
  ::unlink(newFile.c_str());
  MakeFile(newFile);
  try {
    Run("VACUUM INTO ?", newFile);
    const int file = ::open(newFile.c_str(), O_RDONLY | O_CLOEXEC);
    // Simulations needn't wait for the disk, as they simulate no power cuts.
    const bool flushed = file >= 0 && (Simulation::Running() || ::fsync(file) == 0);
    if (file >= 0) ::close(file);
    if (!flushed || std::rename(newFile.c_str(), path.c_str()) != 0)
      throw DatabaseError("can't write the copy " + path);
  } catch (const DatabaseError&) {  // the disk may be full, and half a copy only takes up room
    ::unlink(newFile.c_str());
    throw;
  }
}

/// Returns the prepared statement (an sqlite3_stmt*), with the values in place of its question marks.
void* Database::Bind(Sql sql, std::initializer_list<Value> values) {
  sqlite3_stmt*& statement = connection->statements[sql.text];
  if (!statement && sqlite3_prepare_v3(connection->handle, sql.text, /*nByte=*/-1, SQLITE_PREPARE_PERSISTENT,
                                       &statement, nullptr) != SQLITE_OK)
    ThrowLastError(connection->handle);
  Require(!sqlite3_stmt_busy(statement), "the rows of this statement are still being read");
  Require(sqlite3_bind_parameter_count(statement) == static_cast<int>(values.size()),
          "expected one value for each ?");
  int parameterIndex = 0;
  for (const Value& value : values) {
    ++parameterIndex;
    int result = SQLITE_OK;
    if (const auto* number = std::get_if<std::int64_t>(&value))
      result = sqlite3_bind_int64(statement, parameterIndex, *number);
    else if (const auto* text = std::get_if<std::string_view>(&value))  // SQLite would store nullptr as NULL
      result = sqlite3_bind_text64(statement, parameterIndex, text->empty() ? "" : text->data(), text->size(),
                                   SQLITE_TRANSIENT, SQLITE_UTF8);
    else
      result = sqlite3_bind_null(statement, parameterIndex);
    if (result != SQLITE_OK) ThrowLastError(connection->handle);
  }
  return statement;
}

int Database::ChangedRows() const { return sqlite3_changes(connection->handle); }

void Database::RunScript(const char* script) {
  if (sqlite3_exec(connection->handle, script, nullptr, nullptr, nullptr) != SQLITE_OK)
    ThrowLastError(connection->handle);
}

void Database::Migrate(std::initializer_list<Sql> schema) {
  // The version of a database is the number of scripts that it has already run.
  const auto latest = static_cast<std::int64_t>(schema.size());
  Transaction transaction(*this);
  const std::int64_t version = Int("PRAGMA user_version").value_or(0);
  if (version == latest) return;
  if (version < 0) throw DatabaseDamaged("the version of the database is negative");
  if (version > latest)
    throw DatabaseError("the database has version " + std::to_string(version) +
                        ", but this program supports only versions up to " + std::to_string(latest));
  for (const Sql* script = schema.begin() + version; script != schema.end(); ++script)
    RunScript(script->text);
  RunScript(("PRAGMA user_version = " + std::to_string(latest)).c_str());
  transaction.Commit();
}

}  // namespace Engine
