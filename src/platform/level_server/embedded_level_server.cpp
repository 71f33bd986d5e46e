#include "platform/level_server/embedded_level_server.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>
#include <limits>
#include <optional>

#include "engine/base/log.h"
#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/file_turn.h"
#include "platform/content_line.h"
#include "platform/service_settings.h"
#include "platform/time_server.h"

namespace Platform {

namespace {

constexpr std::size_t longestQuery = 2000;
constexpr std::int64_t reportTimeTolerance = 3600;  // seconds
constexpr int reportsKept = 1'000'000;

/// Don't trust the columns `won`, `user` and `continues`: the signature of a report doesn't cover them.
constexpr char reportsSchema[] = R"(
  CREATE TABLE reports (number INTEGER PRIMARY KEY, user TEXT NOT NULL, time INTEGER NOT NULL, level INTEGER NOT NULL,
                        seed INTEGER NOT NULL, won INTEGER NOT NULL, version INTEGER NOT NULL,
                        continues INTEGER NOT NULL, dev INTEGER NOT NULL, UNIQUE (user, time, level));
)";

struct BadQuery : std::runtime_error {
  using std::runtime_error::runtime_error;
};

/// Removes the text up to the separator, and returns it.
std::string_view TakeUpTo(char separator, std::string_view& text) {
  const std::string_view front = text.substr(0, text.find(separator));
  text.remove_prefix(std::min(front.size() + 1, text.size()));
  return front;
}

}  // namespace

/// The parameters of a request. Doesn't unescape them, as they need no special characters.
class EmbeddedLevelServer::Query {
 public:
  explicit Query(std::string_view text) : text(text) {
    if (text.size() > longestQuery) throw BadQuery("the query is too long");
  }

  std::optional<std::string_view> Find(std::string_view name) const {
    for (std::string_view rest = text; !rest.empty();) {
      std::string_view pair = TakeUpTo('&', rest);
      if (TakeUpTo('=', pair) == name) return pair;
    }
    return {};
  }
  std::int64_t Number(const char* name, std::int64_t least = std::numeric_limits<int>::min(),
                      std::int64_t most = std::numeric_limits<int>::max()) const {
    const std::string_view value = Find(name).value_or("");
    std::int64_t number = 0;
    std::from_chars(value.data(), value.data() + value.size(), number);
    if (std::to_string(number) != value || number < least || number > most)
      throw BadQuery(std::string(name) + " must be a number from " + std::to_string(least) + " to " +
                     std::to_string(most));
    return number;
  }

 private:
  std::string_view text;
};

EmbeddedLevelServer::Options EmbeddedLevelServer::Options::For(const std::string& folder) {
  return {.databasePath = folder + "/level_server.db",
          .tuning = LevelTuning::FromContent(),
          .liveSecret = ServiceSettings::Secret("level_report_secret_live"),
          .devSecret = ServiceSettings::Secret("level_report_secret_dev")};
}

Engine::HttpReply EmbeddedLevelServer::Answer(const Engine::HttpCall& request) {
  using Engine::HttpReply;
  std::string_view rest = request.address;
  const std::string_view path = TakeUpTo('?', rest);
  try {
    if (path.ends_with("/tuning.json")) return HttpReply::WithStatus(200, TuningFile());
    if (path.ends_with("/qiv/levels/Levels.php")) return HttpReply::WithStatus(200, Seeds(Query(rest)));
    if (!path.ends_with("/qiv/levels/played.php"))
      return HttpReply::WithStatus(404, "there is nothing at this address");
    StoreReport(Query(rest));
    return HttpReply::WithStatus(200, "1");
  } catch (const BadQuery& fault) {
    return HttpReply::WithStatus(400, fault.what());
  } catch (const Engine::DatabaseError& fault) {
    Engine::Log::Error(std::string("The embedded level server failed: ") + fault.what());
    return HttpReply::WithStatus(503, "the report can't be stored now");
  }
}

std::string EmbeddedLevelServer::Seeds(const Query& query) const {
  std::string_view list = query.Find("list").value_or("");
  if (!query.Find("getSeeds") || list.find_first_not_of("0123456789,") != list.npos)
    throw BadQuery("expected getSeeds and a list of level ids");
  const bool isExpert = query.Find("expert").has_value();
  std::string answer;
  while (!list.empty()) {
    const auto found = options.tuning.levels.find(WholeNumber(TakeUpTo(',', list)).value_or(-1));
    if (found == options.tuning.levels.end()) continue;
    const auto& [id, level] = *found;
    std::string seeds;
    for (const int seed : isExpert && !level.expertSeeds.empty() ? level.expertSeeds : level.seeds)
      seeds += (seeds.empty() ? "" : ",") + std::to_string(seed);
    if (seeds.empty()) continue;
    if (!answer.empty()) answer += '|';
    answer += R"({"level":)" + std::to_string(id) + R"(,"seeds":[)" + seeds + "]}";
  }
  return answer;
}

std::string EmbeddedLevelServer::TuningFile() const {
  std::string entries;
  for (const auto& [id, level] : options.tuning.levels) {
    if (level.hopper == 0) continue;
    if (!entries.empty()) entries += ',';
    entries += R"({"l":)" + std::to_string(id) + R"(,"h":)" + std::to_string(level.hopper) + '}';
  }
  if (entries.empty()) entries = R"({"l":0,"h":0})";  // the game would treat an empty list as a failure
  return R"({"version":")" + options.tuning.version + R"(","hopper":[)" + entries + "]}";
}

void EmbeddedLevelServer::Open() {
  const std::string& path = options.databasePath;
  const auto open = [&] {
    std::unique_ptr<Engine::Database> opened(new Engine::Database(path, {reportsSchema}));
    opened->Check();
    database = std::move(opened);
  };
  const Engine::FileTurn turn(path + ".lock");
  try {
    open();
  } catch (const Engine::DatabaseDamaged& fault) {  // replace the file: it only contains reports
    Engine::Log::Warning(fault.what());
    Engine::Database::PutAside(path);
    open();
  }
}

void EmbeddedLevelServer::StoreReport(const Query& query) {
  const bool isDev = query.Find("dev").has_value();
  const std::int64_t level = query.Number("level"), seed = query.Number("seed"),
                     version = query.Number("version");
  const std::int64_t time = query.Number("time", 0, 10 * secondsFrom1900To1970);
  const std::int64_t won = query.Number("status", 0, 1), continues = query.Number("desp", 0, 1000);
  const std::string_view user = query.Find("user").value_or("");
  const auto isAlphanumeric = [](char c) {
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z');
  };
  if (user.size() > 64 || !std::all_of(user.begin(), user.end(), isAlphanumeric))
    throw BadQuery("user must be a player's id");

  const std::string signedText = (isDev ? options.devSecret : options.liveSecret) + std::to_string(level) +
                                 std::to_string(seed) + std::to_string(time) + std::to_string(version);
  if (!Engine::Crypto::SameSecret(query.Find("hash").value_or(""),
                                  Engine::Crypto::Hex(Engine::Crypto::Md5(signedText))))
    throw BadQuery("hash doesn't match the report");
  const std::int64_t now = Engine::Clock::ServerUtcMilliseconds() / 1000 + secondsFrom1900To1970;
  if (options.checksTimeOfReports && std::abs(time - now) > reportTimeTolerance)
    throw BadQuery("time differs too much from the server's clock");

  if (!database) Open();
  Engine::Database::Transaction transaction(*database);
  if (database->Run("INSERT OR IGNORE INTO reports VALUES (NULL, ?, ?, ?, ?, ?, ?, ?, ?)", user, time, level,
                    seed, won, version, continues, std::int64_t{isDev}) == 0)
    throw BadQuery("the report was already received");
  database->Run("DELETE FROM reports WHERE number <= last_insert_rowid() - ?", reportsKept);
  transaction.Commit();
}

}  // namespace Platform
