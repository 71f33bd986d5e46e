#include "game/backend/actions/tuning_actions.h"

#include "engine/system/http.h"
#include "game/backend/backend_service.h"
#include "game/core/service_locator.h"
#include "game/core/time/date_utilities.h"
#include "game/player/user_service/user_service.h"
#include "game/util/string_extension.h"

namespace com::kvib::qiv::action {

using QIV::Backend::BackendSettings;
using QIV::Backend::TunedHopperData;
using QIV::Backend::UserService;

namespace {
const util::ActionFactory::Registered<vo::TuningSystemLevelEndVO, vo::PlayFabFetchTuningVO> restoredActions;

constexpr std::size_t maxSeedsPerLevel = 500;
constexpr int maxHopperSize = 100;
constexpr std::size_t maxQuotedLength = 200;  // characters of an answer in an error message

struct SeedDownload {
  bool isRunning = false;
};

struct TuningData {
  static void Describe(Engine::Description<TuningData>& d) {
    d.Fields<&TuningData::hopper, &TuningData::version>();
  }
  std::vector<TunedHopperData> hopper;
  std::optional<std::string> version;
};

/// Returns nothing if the file is invalid, and leaves out hopper sizes that no level can be played with.
std::vector<TunedHopperData> ReadTunedHoppers(const std::string& text) {
  TuningData data;
  try {
    Engine::FromJsonText(data, text);
  } catch (const std::exception&) {
    return {};
  }
  if (!data.version) return {};
  std::erase_if(data.hopper,
                [](const TunedHopperData& entry) { return entry.h < 0 || entry.h > maxHopperSize; });
  return data.hopper;
}

void StoreSeeds(qiv::vo::tuning::LevelSeedsListVO seeds) {
  UserService& user = UserService::Instance();
  user.LevelSeedsList = std::move(seeds);
  user.LastSeedUpdate = Vexo::DateUtilities::GetCurrentTimestamp();
  QIV::ServiceLocator::GetBackendService()->ApplySeedsFromUserData();
  user.SaveUserData({.onlySaveOffline = true});
}
}  // namespace

void LevelSeedUpdateAction::SetLevels(int start, int amount) {
  const QIV::Backend::AllLevelData& levels = *QIV::ServiceLocator::GetBackendService()->GetAllLevelData();
  urlParameter.clear();
  for (int index = std::max(start, 0); index < std::min(start + amount, levels.Count()); ++index)
    urlParameter += (urlParameter.empty() ? "list=" : ",") + std::to_string(levels.At(index)->LevelId());
}

/// Downloads the seeds for the random choices in some levels. Only one download runs at a time.
void LevelSeedUpdateAction::Send() {
  if (urlParameter.empty() || Engine::State::Get<SeedDownload>().isRunning) return EndSilently();
  const char* expertParameter = UserService::Instance().IsExpert() ? "&expert" : "";
  Get(BackendSettings::Instance().RequestSeedsUrl() + urlParameter + expertParameter,
      [this](const Engine::HttpReply& reply) {
        Engine::State::Get<SeedDownload>().isRunning = false;
        if (!reply.error.empty()) return Fail(reply.error);
        StoreSeeds(ReadSeeds(reply.body));
        Succeed();
      });
  Engine::State::Get<SeedDownload>().isRunning = true;  // until the reply arrives, in a later frame
}

/// The answer has one JSON object for each level, separated by '|'. Leaves out invalid objects, and calls the
/// error listeners for each.
qiv::vo::tuning::LevelSeedsListVO LevelSeedUpdateAction::ReadSeeds(std::string_view answer) {
  qiv::vo::tuning::LevelSeedsListVO list;
  while (!answer.empty()) {
    const std::string_view json = answer.substr(0, answer.find('|'));
    answer.remove_prefix(std::min(json.size() + 1, answer.size()));
    try {
      qiv::vo::tuning::LevelSeedsVO level;
      Engine::FromJsonText(level, json);
      if (level.seeds.size() > maxSeedsPerLevel) level.seeds.resize(maxSeedsPerLevel);
      list.Levels.push_back(std::move(level));
    } catch (const std::exception& fault) {
      onError.CallListeners(fault.what());
    }
  }
  return list;
}

/// Downloads the hopper sizes, which are the numbers of shots in the levels. `retry` is the number of
/// attempts that are left.
void PlayFabFetchTuningAction::Send() {
  Engine::Log::Info("[BackendService] " + GetName() +
                    " Execute: Fetch hopper adjustments, current version is " + fetchTuningVO.version);
  Get(BackendSettings::Instance().TuningValuesUrl(), [this](const Engine::HttpReply& reply) {
    const auto hoppers = ReadTunedHoppers(reply.body);
    if (reply.error.empty() && !hoppers.empty()) return Succeed(hoppers);
    --retry;
    if (retry > 0) return NotifyAndRetry();
    Fail("HTTP response: " + reply.body.substr(0, maxQuotedLength));
  });
}

/// Reports how a level has ended. The hash proves to the server that the report comes from the game. `retry`
/// is the number of attempts that are left.
void TuningSystemLevelEndAction::Send() {
  const BackendSettings& settings = BackendSettings::Instance();
  const std::string level = std::to_string(record.level), seed = std::to_string(record.seed),
                    time = std::to_string(Vexo::DateUtilities::GetCurrentTimestamp()),
                    version = std::to_string(record.version);
  const std::string hash =
      Vexo::StringExtension::Md5Sum(settings.TuningApiSecret() + level + seed + time + version);
  const std::string query = "level=" + level + "&seed=" + seed + "&status=" + std::to_string(record.status) +
                            "&time=" + time + "&version=" + version +
                            "&user=" + Engine::EscapeForAddress(UserService::Instance().PlayFabUserId()) +
                            "&desp=" + std::to_string(record.desperateBuy) + "&hash=" + hash;
  Get(settings.TuningUrl() + query, [this](const Engine::HttpReply& reply) {
    if (reply.error.empty() && reply.body == "1") return Succeed();
    --retry;
    if (retry > 0) return NotifyAndRetry();
    Fail(reply.body.substr(0, maxQuotedLength));
  });
}

}  // namespace com::kvib::qiv::action
