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

/// Answers "POST …/Client/<Operation>" as the hosted service does. A call is one transaction, committed
/// before it is answered. One that changes something and repeats the id of an earlier one
/// (CustomTags.actionId) gets that one's answer, marked by a header, and changes nothing.
class EmbeddedBackend {
 public:
  static constexpr std::size_t largestBody = 1 << 20;
  static constexpr const char* repeatedHeader = "X-Repeated-Action";  // for tests; the game ignores it

  struct Options {
    /// With the open content and the keys of the settings; for the main thread.
    static Options For(const std::string& folder);

    std::string databasePath;
    Backend::TitleFiles titleFiles;
    std::string receiptKey, socialTokenKey;
    bool allowsCheats = false;
  };

  /// Does nothing slow: the first call reads the title and opens the database.
  explicit EmbeddedBackend(Options options) : options(std::move(options)) {}
  /// Leaves a copy of the database beside it. It is also made after each order that was paid for, and every
  /// few minutes. When the database is lost or damaged, the next start goes on from there.
  ~EmbeddedBackend();

  /// From any thread, one call at a time.
  Engine::HttpReply Answer(const Engine::HttpCall& request);
  /// With its tables; for tools.
  static std::unique_ptr<Engine::Database> OpenDatabase(const std::string& path);

 private:
  Engine::HttpReply CarryOut(const Engine::HttpCall& request);
  void Open();
  void ReplaceByCopy();
  void KeepCopy();
  std::string CopyPath() const { return options.databasePath + ".before"; }

  const Options options;
  std::optional<Backend::Title> title;
  std::unique_ptr<Engine::Database> database;
  std::int64_t copiedAt = 0;  // UTC milliseconds
};

}  // namespace Platform
