/*
 * Answers the game's requests for level seeds and hopper sizes from tuning data held in memory,
 * and stores signed reports of finished levels in a database. Answer picks the task by the end of
 * the path and hands the rest of the address to a Query, which reads parameters on demand. Checks
 * throw BadQuery, which becomes status 400, while database errors become 503. The database is
 * opened by the first report that passes all checks, so the other requests work without it.
 */
#include "platform/level_server/embedded_level_server.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <limits>
#include <optional>

#include "engine/base/log.h"
#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/file_lock.h"
#include "platform/content_line.h"
#include "platform/service_settings.h"
#include "platform/time_server.h"

namespace Platform {

namespace {

constexpr std::size_t maxQueryLength = 2000;
// Applies in both directions: a report may be up to an hour behind or ahead of the server's clock.
constexpr std::int64_t reportTimeTolerance = 3600;  // seconds
constexpr int reportsKept = 1'000'000;

/// Don't trust the columns `won`, `user` and `continues`: the signature of a report doesn't cover them.
constexpr char reportsSchema[] = R"(
  CREATE TABLE reports (number INTEGER PRIMARY KEY, user TEXT NOT NULL, time INTEGER NOT NULL, level INTEGER NOT NULL,
                        seed INTEGER NOT NULL, won INTEGER NOT NULL, version INTEGER NOT NULL,
                        continues INTEGER NOT NULL, dev INTEGER NOT NULL, UNIQUE (user, time, level));
)";

// A request that can't be accepted as it stands. Answer sends the message back to the caller, so
// it must not contain anything secret.
struct BadQuery : std::runtime_error {
  using std::runtime_error::runtime_error;
};

bool IsPlayerId(std::string_view text) {
  const auto isAlphanumeric = [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
  };
  // An empty text passes, so a report without a user is stored under an empty id.
  return text.size() <= 64 && std::all_of(text.begin(), text.end(), isAlphanumeric);
}

std::string SignReport(const std::string& secret, std::int64_t level, std::int64_t seed, std::int64_t time,
                       std::int64_t version) {
  // The numbers are joined in decimal without separators: level 12, seed 3, time 5 and version 1
  // give the secret followed by "12351". The order and format are part of the signature, so a
  // change to either makes existing senders' hashes mismatch.
  return Engine::Crypto::Hex(Engine::Crypto::Md5(secret + std::to_string(level) + std::to_string(seed) +
                                                 std::to_string(time) + std::to_string(version)));
}

/// Returns the text before the separator. Removes it, and the separator, from `text`.
std::string_view TakeUpTo(char separator, std::string_view& text) {
  const std::string_view front = text.substr(0, text.find(separator));
  // Without a separator the whole text is taken, and min keeps remove_prefix from going past the
  // end. "a=1&b=2" gives "a=1" and leaves "b=2"; the next call gives "b=2" and leaves nothing.
  text.remove_prefix(std::min(front.size() + 1, text.size()));
  return front;
}

}  // namespace

/// The parameters of a request. Doesn't unescape them, as they need no special characters.
class EmbeddedLevelServer::Query {
 public:
  // Keeps a view, not a copy, so the address of the request must outlive the Query.
  explicit Query(std::string_view text) : text(text) {
    if (text.size() > maxQueryLength) throw BadQuery("the query is too long");
  }

  std::optional<std::string_view> Find(std::string_view name) const {
    for (std::string_view rest = text; !rest.empty();) {
      std::string_view pair = TakeUpTo('&', rest);
      // TakeUpTo has already cut the name off, so `pair` is now the value. A parameter without '='
      // is found with an empty value, which is why getSeeds, expert and dev count by their
      // presence: even "dev=0" means dev.
      if (TakeUpTo('=', pair) == name) return pair;
    }
    return {};
  }
  std::int64_t Number(const char* name, std::int64_t min = std::numeric_limits<int>::min(),
                      std::int64_t max = std::numeric_limits<int>::max()) const {
    const std::string_view value = Find(name).value_or("");
    std::int64_t number = 0;
    std::from_chars(value.data(), value.data() + value.size(), number);
    // Converting the number back rejects whatever from_chars lets through or leaves at 0: a
    // missing or empty value, "007", "12a", "-0" and numbers that overflow.
    if (std::to_string(number) != value || number < min || number > max)
      throw BadQuery(std::string(name) + " must be a number from " + std::to_string(min) + " to " +
                     std::to_string(max));
    return number;
  }

 private:
  std::string_view text;
};

EmbeddedLevelServer::Options EmbeddedLevelServer::Options::For(const std::string& folder) {
  // Reads the tuning and both secrets beforehand, so that answering a request needs neither
  // content nor settings.
  return {.databasePath = folder + "/level_server.db",
          .tuning = LevelTuning::FromContent(),
          .liveSecret = ServiceSettings::Secret("level_report_secret_live"),
          .devSecret = ServiceSettings::Secret("level_report_secret_dev")};
}

Engine::HttpReply EmbeddedLevelServer::Answer(const Engine::HttpCall& request) {
  using Engine::HttpReply;
  std::string_view query = request.address;
  // TakeUpTo also moves `query` past the '?'. Without a '?' it becomes empty, and the parameters
  // count as missing.
  const std::string_view path = TakeUpTo('?', query);
  try {
    if (path.ends_with("/tuning.json")) return HttpReply::WithStatus(200, TuningJson());
    if (path.ends_with("/qiv/levels/Levels.php"))
      return HttpReply::WithStatus(200, SeedsAnswer(Query(query)));
    if (!path.ends_with("/qiv/levels/played.php"))
      return HttpReply::WithStatus(404, "there is nothing at this address");
    StoreReport(Query(query));
    return HttpReply::WithStatus(200, "1");  // tells the game that the report has arrived
  } catch (const BadQuery& fault) {
    return HttpReply::WithStatus(400, fault.what());
  } catch (const Engine::DatabaseError& fault) {
    Engine::Log::Error(std::string("The embedded level server failed: ") + fault.what());
    return HttpReply::WithStatus(503, "the report can't be stored now");
  }
}

/// Returns the answer to /qiv/levels/Levels.php: a JSON object with the seeds of each requested level,
/// separated by '|'. Skips unknown levels.
std::string EmbeddedLevelServer::SeedsAnswer(const Query& query) const {
  std::string_view levelIds = query.Find("list").value_or("");
  // An empty list passes this check and gets an empty answer.
  if (!query.Find("getSeeds") || levelIds.find_first_not_of("0123456789,") != levelIds.npos)
    throw BadQuery("expected getSeeds and a list of level ids");
  const bool isExpert = query.Find("expert").has_value();
  std::string answer;
  while (!levelIds.empty()) {
    const auto levelId = WholeNumber(TakeUpTo(',', levelIds));
    // Skips empty entries and numbers too large for an int as well. If level 3 has the seeds 11
    // and 12 and level 7 is unknown, the list "3,,7" gives {"level":3,"seeds":[11,12]}.
    if (!levelId || !options.tuning.levels.contains(*levelId)) continue;
    const LevelTuning::Level& level = options.tuning.levels.at(*levelId);
    std::string seeds;
    // An expert request falls back to the normal seeds if the level has no expert seeds.
    for (const int seed : isExpert && !level.expertSeeds.empty() ? level.expertSeeds : level.seeds)
      seeds += (seeds.empty() ? "" : ",") + std::to_string(seed);
    if (seeds.empty()) continue;
    if (!answer.empty()) answer += '|';
    answer += R"({"level":)" + std::to_string(*levelId) + R"(,"seeds":[)" + seeds + "]}";
  }
  return answer;
}

/// Returns the answer to /tuning.json: the sizes of the levels' hoppers, which hold the bubbles to shoot.
std::string EmbeddedLevelServer::TuningJson() const {
  std::string entries;
  for (const auto& [id, level] : options.tuning.levels) {
    if (level.hopperSize == 0) continue;  // the size in the level file stays
    if (!entries.empty()) entries += ',';
    entries += R"({"l":)" + std::to_string(id) + R"(,"h":)" + std::to_string(level.hopperSize) + '}';
  }
  if (entries.empty()) entries = R"({"l":0,"h":0})";  // the game would treat an empty list as a failure
  // The version is inserted without escaping, so it must not contain quotes or backslashes.
  return R"({"version":")" + options.tuning.version + R"(","hopper":[)" + entries + "]}";
}

/// Opens the database of reports. Replaces a damaged one.
void EmbeddedLevelServer::OpenDatabase() {
  const std::string& path = options.databasePath;
  const auto openAndCheck = [&] {
    // The member is set after the check has passed. If opening fails, `database` stays null, and
    // the next report tries again.
    std::unique_ptr<Engine::Database> opened(new Engine::Database(path, {reportsSchema}));
    opened->Check();
    database = std::move(opened);
  };
  // Held over the check, the replacement and the second opening, so that no other holder of this
  // lock can come between them.
  const Engine::FileLock lock(path + ".lock");
  try {
    openAndCheck();
  } catch (const Engine::DatabaseDamaged& fault) {  // replace the file: it only contains reports
    Engine::Log::Warning(fault.what());
    // The damaged database is closed by now, as leaving openAndCheck by an exception destroyed
    // `opened`.
    Engine::Database::PutAside(path);
    openAndCheck();
  }
}

/// Checks and stores the game's report that a player has finished a level.
void EmbeddedLevelServer::StoreReport(const Query& query) {
  const bool isDev = query.Find("dev").has_value();
  const std::int64_t level = query.Number("level"), seed = query.Number("seed"),
                     version = query.Number("version");
  // The game counts seconds from 1900, as time servers do.
  const std::int64_t time = query.Number("time", /*min=*/0, /*max=*/10 * secondsFrom1900To1970);
  const std::int64_t won = query.Number("status", /*min=*/0, /*max=*/1);
  const std::int64_t continuesBought = query.Number("desp", /*min=*/0, /*max=*/1000);
  const std::string_view user = query.Find("user").value_or("");
  if (!IsPlayerId(user)) throw BadQuery("user must be a player's id");

  // A report must be signed with the secret of its own kind: one signed for dev but sent without
  // that parameter fails the check.
  const std::string& secret = isDev ? options.devSecret : options.liveSecret;
  if (!Engine::Crypto::SameSecret(query.Find("hash").value_or(""),
                                  SignReport(secret, level, seed, time, version)))
    throw BadQuery("hash doesn't match the report");
  // Converts milliseconds since 1970 to seconds since 1900, the scale of `time`.
  const std::int64_t now = Engine::Clock::ServerUtcMilliseconds() / 1000 + secondsFrom1900To1970;
  if (options.checksTimeOfReports && std::abs(time - now) > reportTimeTolerance)
    throw BadQuery("time differs too much from the server's clock");

  if (!database) OpenDatabase();
  // Storing the new report and deleting old ones take effect together, at Commit.
  Engine::Database::Transaction transaction(*database);
  const auto added =
      database->Run("INSERT OR IGNORE INTO reports VALUES (NULL, ?, ?, ?, ?, ?, ?, ?, ?)", user, time, level,
                    seed, won, version, continuesBought, std::int64_t{isDev});
  // The table allows one report for each user, time and level. A repeat is ignored by the INSERT,
  // even if its seed or result differs, and ends here with status 400.
  if (added == 0) throw BadQuery("the report was already received");
  // Must follow the check above, as last_insert_rowid is the new report's number only if a row was
  // added. Report 1,000,005 deletes numbers up to 5; until the millionth the limit is below 1, and
  // nothing is deleted.
  database->Run("DELETE FROM reports WHERE number <= last_insert_rowid() - ?", reportsKept);
  transaction.Commit();
}

}  // namespace Platform
