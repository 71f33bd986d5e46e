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

constexpr std::size_t mostSeedsOfALevel = 500;
constexpr int largestHopper = 100;
constexpr std::size_t longestQuotedAnswer = 200;  // how many characters an error message may quote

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
                [](const TunedHopperData& entry) { return entry.h < 0 || entry.h > largestHopper; });
  return data.hopper;
}
}  // namespace

void LevelSeedUpdateAction::SetLevels(int start, int amount) {
  const QIV::Backend::AllLevelData& all = *QIV::ServiceLocator::GetBackendService()->GetAllLevelData();
  urlParameter.clear();
  for (int index = std::max(start, 0); index < std::min(start + amount, all.Count()); ++index)
    urlParameter += (urlParameter.empty() ? "list=" : ",") + std::to_string(all.At(index)->LevelId());
}

bool LevelSeedUpdateAction::Send() {
  if (urlParameter.empty() || Engine::State::Part<SeedDownload>().isRunning) return false;
  const char* expert = UserService::Instance().IsExpert() ? "&expert" : "";
  Get(BackendSettings::Instance().RequestSeedsUrl() + urlParameter + expert,
      [this](const Engine::HttpReply& reply) {
        Engine::State::Part<SeedDownload>().isRunning = false;
        if (!reply.error.empty()) return Fail(reply.error);
        TakeSeeds(reply.body);
        Succeed();
      });
  return Engine::State::Part<SeedDownload>().isRunning = true;
}

void LevelSeedUpdateAction::TakeSeeds(std::string_view answer) {
  qiv::vo::tuning::LevelSeedsListVO list;
  while (!answer.empty()) {
    const std::string_view piece = answer.substr(0, answer.find('|'));
    answer.remove_prefix(std::min(piece.size() + 1, answer.size()));
    try {
      qiv::vo::tuning::LevelSeedsVO level;
      Engine::FromJsonText(level, piece);
      if (level.seeds.size() > mostSeedsOfALevel) level.seeds.resize(mostSeedsOfALevel);
      list.Levels.push_back(std::move(level));
    } catch (const std::exception& fault) {
      onError.CallListeners(fault.what());
    }
  }
  UserService& user = UserService::Instance();
  user.LevelSeedsList = std::move(list);
  user.LastSeedUpdate = Vexo::DateUtilities::GetCurrentTimestamp();
  QIV::ServiceLocator::GetBackendService()->ApplySeedsFromUserData();
  user.SaveUserData({.onlySaveOffline = true});
}

bool PlayFabFetchTuningAction::Send() {
  Engine::Log::Info("[BackendService] " + GetName() +
                    " Execute: Fetch hopper adjustments, current version is " + fetchTuningVO.version);
  Get(BackendSettings::Instance().TuningValuesUrl(), [this](const Engine::HttpReply& reply) {
    if (const auto hoppers = ReadTunedHoppers(reply.body); reply.error.empty() && !hoppers.empty())
      return Succeed(hoppers);
    if (--retry > 0) return RetryAfterTimeout();
    Fail("HTTP response: " + reply.body.substr(0, longestQuotedAnswer));
  });
  return true;
}

bool TuningSystemLevelEndAction::Send() {
  const BackendSettings& settings = BackendSettings::Instance();
  const std::string level = std::to_string(record.level), seed = std::to_string(record.seed),
                    time = std::to_string(Vexo::DateUtilities::GetCurrentTimestamp()),
                    version = std::to_string(record.version);
  const std::string digest =
      Vexo::StringExtension::Md5Sum(settings.TuningApiSecret() + level + seed + time + version);
  const std::string query = "level=" + level + "&seed=" + seed + "&status=" + std::to_string(record.status) +
                            "&time=" + time + "&version=" + version +
                            "&user=" + Engine::EscapeForAddress(UserService::Instance().PlayFabUserId()) +
                            "&desp=" + std::to_string(record.desperateBuy) + "&hash=" + digest;
  Get(settings.TuningUrl() + query, [this](const Engine::HttpReply& reply) {
    if (reply.error.empty() && reply.body == "1") return Succeed();
    if (--retry > 0) return RetryAfterTimeout();
    Fail(reply.body.substr(0, longestQuotedAnswer));
  });
  return true;
}

}  // namespace com::kvib::qiv::action
