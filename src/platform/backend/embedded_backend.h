// The backend that needs no network: accounts, balances, inventories and saves in a database on this machine.
#pragma once
#include <cstddef>
#include <memory>
#include <optional>
#include <string>

#include "engine/system/database.h"
#include "engine/system/http.h"
#include "platform/backend/title.h"

namespace Platform {

/// Answers "POST …/Client/<Operation>" as the hosted service does. Each call is one transaction, committed
/// before the answer is sent. If a change arrives again with the same id (CustomTags.actionId), the backend
/// changes nothing and repeats its first answer.
class EmbeddedBackend {
 public:
  static constexpr std::size_t largestBody = 1 << 20;
  static constexpr const char* repeatedHeader = "X-Repeated-Action";  // for tests; the game ignores it

  struct Options {
    /// Reads the title files from the open bundles, and the keys from the settings. Main thread only.
    static Options For(const std::string& folder);

    std::string databasePath;
    Backend::TitleFiles titleFiles;
    std::string receiptKey, socialTokenKey;
    bool allowsCheats = false;
  };

  /// Only stores the options. The slow work is left to the first call of Answer, which parses the title files
  /// and opens the database.
  explicit EmbeddedBackend(Options options) : options(std::move(options)) {}
  /// Makes a copy of the database. This also happens every few minutes, and after each paid order. If the
  /// database is lost or damaged, the next start of the game uses the copy.
  ~EmbeddedBackend();

  /// Returns an error reply if the request fails. Any thread may call this function, but only one at a time.
  Engine::HttpReply Answer(const Engine::HttpCall& request);
  /// Creates tables that are missing. Also used by tools.
  static std::unique_ptr<Engine::Database> OpenDatabase(const std::string& path);

 private:
  Engine::HttpReply CarryOut(const Engine::HttpCall& request);
  void OpenDatabaseAndTitle();
  void RestoreFromCopy();
  void SaveCopy();
  std::string CopyPath() const { return options.databasePath + ".before"; }

  const Options options;
  std::optional<Backend::Title> title;
  std::unique_ptr<Engine::Database> database;
  std::int64_t copyTimerStart = 0;  // UTC milliseconds; the next regular copy is due some minutes later
};

}  // namespace Platform
