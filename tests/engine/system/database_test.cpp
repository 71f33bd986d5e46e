/*
 * Runs the database on real files in temporary folders and checks what is left after undone
 * transactions, failed upgrades and failed copies. Reopening a file shows what has really reached
 * it.
 */
#include "engine/system/database.h"

#include <gtest/gtest.h>
#include <sys/resource.h>

#include <csignal>
#include <filesystem>

#include "engine/system/temporary_folder.h"

namespace Engine {
namespace {

constexpr char notesTable[] = "CREATE TABLE notes (text TEXT UNIQUE)";

TEST(Database, KeepsWhatIsCommittedAndNothingElse) {
  const TemporaryFolder folder;
  // The length is given because the text has a zero byte inside. The quote would end an SQL
  // literal if the text were pasted into the statement.
  const std::string odd("a'\0b", 4);
  {
    Database database(folder.Path() + "/test.db", {notesTable});
    const auto add = [&](std::string_view text) {
      return database.Run("INSERT INTO notes VALUES (?)", text);
    };
    // committed, except for what the inner transaction did
    Database::Transaction outer(database);
    add(odd);
    {
      Database::Transaction inner(database);
      add("undone");
      EXPECT_THROW(add(odd), DatabaseError) << "the column is UNIQUE";
    }
    // An empty string_view made this way has a null data pointer.
    add({});  // an empty text, which must not become NULL
    outer.Commit();

    // Destroyed before the database, as locals go in reverse order, so "lost" is rolled back while
    // the connection is still open.
    Database::Transaction abandoned(database);  // never committed
    add("lost");
  }
  Database database(folder.Path() + "/test.db", {notesTable});
  std::vector<std::string> texts;
  for (auto rows = database.Query("SELECT text FROM notes WHERE text IS NOT NULL ORDER BY rowid");
       rows.Next();)
    texts.push_back(rows.Text(0));
  EXPECT_EQ(texts, (std::vector<std::string>{odd, ""}));
}

TEST(Database, BringsAnOlderFileUpToDateAndRefusesANewerOne) {
  const TemporaryFolder folder;
  const std::string path = folder.Path() + "/test.db";
  // Each version of the program adds a step to the list. A file gets the steps that it hasn't had yet.
  Database(path, {notesTable}).Run("INSERT INTO notes VALUES ('old')");
  // The first statement of the step works and the second fails, so the step has to be undone as a
  // whole. Otherwise the next line would add a column that already exists.
  EXPECT_THROW(Database(path, {notesTable, "ALTER TABLE notes ADD stars INTEGER; nonsense"}), DatabaseError);
  EXPECT_EQ(Database(path, {notesTable, "ALTER TABLE notes ADD stars INTEGER DEFAULT 3"})
                .Int("SELECT stars FROM notes"),
            3)
      << "the step that failed must have left no column behind";
  EXPECT_THROW(Database(path, {notesTable}), DatabaseError) << "the file has had a step that is unknown here";
}

TEST(Database, LeavesNoHalfCopyOnAFullDisk) {
  const TemporaryFolder folder;
  const std::string copy = folder.Path() + "/copy.db";
  Database database(folder.Path() + "/test.db", {notesTable});
  database.CopyTo(copy);
  const auto size = std::filesystem::file_size(copy);
  database.Run("INSERT INTO notes VALUES (?)", std::string(100'000, 'x'));
  // By default this signal ends the process when a file passes the limit. Ignored, it lets the
  // write fail with an error instead.
  const auto before = std::signal(SIGXFSZ, SIG_IGN);
  rlimit limit{};
  getrlimit(RLIMIT_FSIZE, &limit);
  // Only the soft limit is lowered, as a process without privileges can't raise its hard limit
  // again.
  const rlimit full{.rlim_cur = 50'000, .rlim_max = limit.rlim_max};
  setrlimit(RLIMIT_FSIZE, &full);
  EXPECT_THROW(database.CopyTo(copy), DatabaseError);
  setrlimit(RLIMIT_FSIZE, &limit);
  std::signal(SIGXFSZ, before);
  EXPECT_FALSE(std::filesystem::exists(copy + ".new"));
  EXPECT_EQ(std::filesystem::file_size(copy), size) << "the older copy must be kept";
}

}  // namespace
}  // namespace Engine
