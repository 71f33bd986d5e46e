// A level server inside the game, which needs no network. It also sends the tuning file.
#pragma once
#include <memory>
#include <string>
#include <string_view>

#include "engine/system/database.h"
#include "engine/system/http.h"
#include "platform/level_server/level_tuning.h"

namespace Platform {

/// Answers
///   /qiv/levels/Levels.php?getSeeds&list=5,6[&expert]    {"level":5,"seeds":[…]}|{"level":6,…}
///   /qiv/levels/played.php?[dev&]level=…&hash=…          "1" when it has stored the report
///   /tuning.json                                         {"version":"…","hopper":[{"l":5,"h":24}]}
/// and everything else with status 400 or 404 and the reason.
class EmbeddedLevelServer {
 public:
  struct Options {
    /// Reads `tuning` from the open bundles, and the secrets from the settings. Main thread only.
    static Options For(const std::string& folder);

    std::string databasePath;
    LevelTuning tuning;
    std::string liveSecret, devSecret;
    /// False in a server with --debug, which also serves robots: their clock doesn't show the real time.
    bool checksTimeOfReports = true;
  };

  explicit EmbeddedLevelServer(Options options) : options(std::move(options)) {}

  /// Returns an error reply if the request fails. Any thread may call this function, but only one at a time.
  Engine::HttpReply Answer(const Engine::HttpCall& request);

 private:
  class Query;
  std::string SeedsAnswer(const Query& query) const;
  std::string TuningJson() const;
  void OpenDatabase();
  void StoreReport(const Query& query);

  const Options options;
  std::unique_ptr<Engine::Database> database;  // opened for the first report
};

}  // namespace Platform
