#include "game/services/experiments/experiment_manager_service.h"

#include <nlohmann/json.hpp>

#include "engine/system/device.h"
#include "engine/system/files.h"
#include "engine/system/http.h"
#include "game/backend/backend_helpers.h"
#include "game/core/build_info.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"
#include "game/util/file_helper.h"
#include "game/util/log_helper.h"
#include "platform/analytics/experiment_server.h"

namespace com::kvib::lib::expmgr::service {

using QIV::Backend::BackendSettings, QIV::Backend::UserService;

namespace {
std::string CachePath() { return Engine::Files::DataFolder() + '/' + ExperimentManagerService::SAVE_FILE; }

std::string CachedResponse() {
  if (!Engine::Files::Exists(CachePath())) return {};
  return util::FileHelper::ReadEncryptedJsonFile(CachePath(), UserService::Instance().DeviceId())
      .value_or("");
}

/// Called when the account's id is set. When the player's record is cleared, the id becomes empty.
void DropCacheOfOldAccount(const std::string& playFabId) {
  if (playFabId.empty()) Engine::Files::Delete(CachePath());
}

std::string EndPoint() {
  const BackendSettings& settings = BackendSettings::Instance();
  std::string address = Platform::Addresses::ExperimentEndPoint(settings.ExperimentManagerEndPoint);
  constexpr std::string_view placeholder = "{0}";
  if (const auto position = address.find(placeholder); position != std::string::npos)
    address.replace(position, placeholder.size(), settings.dcOrganizationName);
  return address;
}

/// The variant's text, or "control" for a boolean. Empty for anything else.
std::string VariantOf(const Engine::Json& entry) {
  const auto variant = entry.find("variant");
  if (variant == entry.end()) return {};
  if (variant->is_boolean()) return "control";
  return variant->is_string() ? variant->get<std::string>() : "";
}

/// Reports to analytics which experiments the player has joined or left. Despite its name,
/// GetUnlockedExperimentList does so at each call.
void ReportJoinedExperiments(IExperimentUnlockService& unlockService) {
  unlockService.GetUnlockedExperimentList();
}
}  // namespace

void ExperimentManagerService::Init(std::unique_ptr<IExperimentUnlockService> unlockService,
                                    std::function<void()> onReady) {
  Engine::Require(unlockService != nullptr,
                  "[ExperimentManagerService.Init] IExperimentUnlockService instance cannot be null!");
  experimentUnlockService = std::move(unlockService);
  onSuccess = std::move(onReady);
  experimentInfo.clear();
  UserService::OnPlayfabIdSet().RegisterListener(Engine::Listen<&DropCacheOfOldAccount>());
  Engine::Device::Network() != Engine::Reachability::None ? Download() : FallBackToCache();
}

std::string ExperimentManagerService::GetVariant(std::string_view experimentName) const {
  const auto found = experimentInfo.find(experimentName);
  if (found == experimentInfo.end() || !experimentUnlockService->IsExperimentUnlocked(experimentName))
    return {};
  return found->second;
}

void ExperimentManagerService::Download() {
  const UserService& user = UserService::Instance();
  Engine::Json body{{"api_key", BackendSettings::Instance().DcApiKey()},
                    {"app_ver", gen::buildsystem::BuildInfo::VersionFormatted},
                    {"device_tag", user.DeviceId()},
                    {"device_type", user.DeviceModel},
                    {"os", user.DeviceOs},
                    {"os_ver", user.DeviceOsVersion},
                    {"language", Vexo::BackendHelpers::GetIso6391Language()}};
  if (!user.PlayFabUserId().empty()) body["user_tag"] = user.PlayFabUserId();
  body["new_gate_list"] = experimentUnlockService->GetUnlockedExperimentList();
  Engine::HttpRequest::Start(
      {.address = EndPoint(),
       .headers = {{"Content-Type", "application/json"}},
       .body = body.dump(/*indent=*/-1, ' ', /*ensure_ascii=*/false, Engine::Json::error_handler_t::replace)},
      {this, [this](const Engine::HttpReply& reply) { HandleReply(reply); }});
}

/// Stores the reply in the cache. If there is none, or it can't be used, reads the cache instead. Calls
/// `onSuccess` after any reply, even after an unusable one.
void ExperimentManagerService::HandleReply(const Engine::HttpReply& reply) {
  if (!reply.error.empty()) {
    util::LogHelper::Log("Experiment Manager Download Error! Falling back to load data from disk.",
                         reply.error);
    return FallBackToCache();  // calls onSuccess only if there is a cache
  }
  if (!ProcessResponse(reply.body)) {
    ReadCache();  // the reply may be the login page of a hotel's Wi-Fi
  } else if (!util::FileHelper::WriteEncryptedJsonFile(reply.body, UserService::Instance().DeviceId(),
                                                       CachePath())) {
    util::LogHelper::LogMessage("Failed to write JSON to File!");
  }
  if (onSuccess) onSuccess();
}

void ExperimentManagerService::FallBackToCache() {
  if (ReadCache() && onSuccess) onSuccess();
}

bool ExperimentManagerService::ReadCache() {
  const std::string json = CachedResponse();
  if (json.empty()) {
    util::LogHelper::LogMessage("Failed to Load Experiment Json from Disk!");
    return false;
  }
  ProcessResponse(json);
  return true;
}

/// Stores the variants of the unlocked experiments. Returns false if the JSON has no list of experiments.
bool ExperimentManagerService::ProcessResponse(const std::string& json) {
  if (json.empty()) {
    util::LogHelper::LogMessage("Experiment JSON String is NULL!");
    return false;
  }
  const Engine::Json response = Engine::Json::parse(json, nullptr, /*allow_exceptions=*/false);
  const auto list = response.find("experiment_list");
  if (list == response.end() || !list->is_array()) return false;
  for (const Engine::Json& experiment : *list)
    if (experiment.is_object()) StoreVariant(experiment);
  ReportJoinedExperiments(*experimentUnlockService);  // only now, as the report contains the variants
  return true;
}

void ExperimentManagerService::StoreVariant(const Engine::Json& experiment) {
  const auto nameField = experiment.find("experiment");
  if (nameField == experiment.end() || !nameField->is_string())
    return util::LogHelper::Log("No Valid Experiment Found!", "expriment: ");
  const std::string name = *nameField, variant = VariantOf(experiment);
  if (!variant.empty() && experimentUnlockService->IsExperimentUnlocked(name))
    experimentInfo[name] = variant;
  else
    util::LogHelper::Log("No Valid Variant Found!", "expriment: " + name);
}

}  // namespace com::kvib::lib::expmgr::service
