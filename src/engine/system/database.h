// SQL tables in a file, with transactions.
//
//   Database::Transaction transaction(database);
//   for (auto rows = database.Query("SELECT code, amount FROM balances WHERE account = ?", id); rows.Next();)
//     Add(rows.Text(0), rows.Int(1));
//   database.Run("DELETE FROM balances WHERE account = ?", id);
//   transaction.Commit();
#pragma once
#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <variant>

namespace Engine {

struct DatabaseError : std::runtime_error {
  using std::runtime_error::runtime_error;
};
/// The file is damaged, or it never was a database.
struct DatabaseDamaged : DatabaseError {
  using DatabaseError::DatabaseError;
};

/// For one thread at a time, which may be a worker. Several programs may share the file. All failures throw
/// DatabaseError.
class Database {
 public:
  /// An SQL statement. It must be a literal, so that no input can become part of it. Values are bound to "?".
  struct Sql {
    template <std::size_t length>
    consteval Sql(const char (&text)[length]) : text(text) {}
    const char* text;
  };
  using Value = std::variant<std::nullptr_t, std::int64_t, std::string_view>;

  /// Columns count from 0. While the rows live, their statement can't be used again.
  class Rows {
   public:
    ~Rows();
    Rows(const Rows&) = delete;
    Rows& operator=(const Rows&) = delete;
    /// Moves to the first row, then to the next. False after the last.
    bool Next();
    bool IsNull(int column) const;
    std::int64_t Int(int column) const;
    /// Returns an empty text for null.
    std::string Text(int column) const;

   private:
    friend class Database;
    explicit Rows(void* statement) : statement(statement) {}
    void* statement;
  };

  /// Undone unless it is committed. The outermost transaction waits for other writers; an inner one can be
  /// undone alone.
  class Transaction {
   public:
    explicit Transaction(Database& database);
    ~Transaction();
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;
    /// After Commit() of the outermost transaction, the changes are on the disk.
    void Commit();

   private:
    Database& database;
    const bool outermost;
    bool open = true;
  };

  /// Creates the file if it is missing, and updates an older one: the schema has a script for each version.
  /// Throws if the file is newer. Never change a script that has been shipped.
  Database(const std::string& path, std::initializer_list<Sql> schema);
  ~Database();
  /// Renames a damaged file to "….broken", so that a new one can be created. Call this while holding a
  /// FileLock, as other programs may use the file, too.
  static void PutAside(const std::string& path);

  /// Reads the whole file, and throws DatabaseDamaged if any part of it is damaged.
  void Check();
  /// Copies the database to a file that only its owner can read. Replaces an older copy in one step.
  void CopyTo(const std::string& path);

  template <class... V>
  Rows Query(Sql sql, const V&... values) {
    return Rows(Bind(sql, {Value(values)...}));
  }
  /// Returns how many rows the statement has changed.
  template <class... V>
  int Run(Sql sql, const V&... values) {
    Query(sql, values...).Next();
    return ChangedRows();
  }
  /// Returns the first column of the first row. Empty if there is no row, or if the value is null.
  template <class... V>
  std::optional<std::int64_t> Int(Sql sql, const V&... values) {
    Rows rows = Query(sql, values...);
    return rows.Next() && !rows.IsNull(0) ? std::optional(rows.Int(0)) : std::nullopt;
  }
  template <class... V>
  std::optional<std::string> Text(Sql sql, const V&... values) {
    Rows rows = Query(sql, values...);
    return rows.Next() && !rows.IsNull(0) ? std::optional(rows.Text(0)) : std::nullopt;
  }

 private:
  struct Connection;
  void* Bind(Sql sql, std::initializer_list<Value> values);
  int ChangedRows() const;
  void RunScript(const char* script);
  void Migrate(std::initializer_list<Sql> schema);

  std::unique_ptr<Connection> connection;
};

}  // namespace Engine
