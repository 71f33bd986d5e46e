/*
 * Collects analytics records into one JSON body for the tracking service. A bundle starts in
 * CreateFor with facts about the player and the device, takes records in AddEvents, and has gaps
 * filled by LastChanceToSetMissingData before ToJson checks and serializes it. MakeTrackingCall
 * then wraps that text in an HTTP call. After a refusal, RemoveMalformedEvents strips bad records
 * so that the rest can be tried again. The posted JSON contains the API key, so logs use
 * ToJsonWithoutKey.
 */
#include "game/services/analytics/data_cortex_bundle_vo.h"

#include <nlohmann/json.hpp>

#include "engine/system/device.h"
#include "game/backend/backend_helpers.h"
#include "game/core/build_info.h"
#include "game/player/records/backend_settings.h"
#include "game/player/records/user_data.h"
#include "game/util/log_helper.h"
#include "game/util/string_extension.h"
#include "platform/analytics/tracking_server.h"
#include "platform/crash_reports.h"

namespace com::kvib::qiv::action::vo::impl {

using QIV::Backend::BackendSettings;

namespace {
Engine::Json ToJsonObject(const DataCortexBundleVO& bundle) {
  // These six keys are written even when empty. ToJson rejects such a bundle first, while
  // ToJsonWithoutKey shows the gaps.
  Engine::Json object{{"api_key", bundle.apiKey},
                      {"app_ver", bundle.appVersion},
                      {"device_tag", bundle.deviceTag},
                      {"device_type", bundle.deviceType},
                      {"os", bundle.os},
                      {"os_ver", bundle.osVersion}};
  const auto addIfSet = [&](const char* key, const std::string& text) {
    if (!text.empty()) object[key] = text;
  };
  addIfSet("group_tag", bundle.sessionId);  // the service groups the events by session
  addIfSet("server_ver", bundle.serverVersion);
  addIfSet("config_ver", bundle.configVersion);
  addIfSet("user_tag", bundle.userTag);
  addIfSet("facebook_tag", bundle.facebookTag);
  addIfSet("google_tag", bundle.googleTag);
  addIfSet("country", bundle.country);
  addIfSet("geo_ip_address", bundle.geoIpAddess);
  object["language"] = Vexo::BackendHelpers::GetIso6391Language();
  object["events"] = Engine::Json::array();
  for (const DataCortexEventVO& event : bundle.events) object["events"].push_back(event.ToJson());
  return object;
}

/// Replaces invalid UTF-8, which would make dump() throw.
std::string ToCompactJson(const Engine::Json& object) {
  return object.dump(/*indent=*/-1, ' ', /*ensure_ascii=*/false, Engine::Json::error_handler_t::replace);
}
}  // namespace

void DataCortexBundleVO::Describe(Engine::Description<DataCortexBundleVO>& d) {
  using B = DataCortexBundleVO;
  // Lists each field but `apiKey`, so a bundle read back has no key until the sender sets it. The
  // attempt time and count are included to keep the wait between attempts across a restart.
  d.Fields<&B::appVersion, &B::serverVersion, &B::configVersion, &B::sessionId, &B::events, &B::userTag,
           &B::facebookTag, &B::googleTag, &B::deviceTag, &B::deviceType, &B::os, &B::osVersion, &B::country,
           &B::geoIpAddess, &B::lastSendAttemptTime, &B::numberOfSendAttempts>();
}

DataCortexBundleVO DataCortexBundleVO::CreateFor(const QIV::Backend::UserData& user) {
  // Designated initializers must follow the order of the declarations in the struct. Fields not
  // named here stay empty.
  return {.apiKey = BackendSettings::Instance().DcApiKey(),
          .appVersion = std::string(gen::buildsystem::BuildInfo::VersionFormatted),
          .sessionId = user.SessionId,
          .userTag = user.PlayFabUserId(),
          .deviceTag = Vexo::StringExtension::ToLower(Vexo::BackendHelpers::GetDeviceAdvertisingIdentifier()),
          .deviceType = user.DeviceModel,
          .os = user.DeviceOs,
          .osVersion = user.DeviceOsVersion};
}

// The empty check comes first because front() needs an element. If the first record has no app
// version, that is reported and the bundle keeps its own. A bundle of player A in session s1 whose
// first new record is player B's from s2 becomes B and s2; a first record without a `userTag`
// changes neither.
void DataCortexBundleVO::AddEvents(const std::vector<DataCortexEventVO>& newEvents) {
  if (newEvents.empty()) return;
  if (!newEvents.front().GetAppVersion().empty()) {
    appVersion = newEvents.front().GetAppVersion();
  } else {
    const std::string json = ToCompactJson(newEvents.front().ToJson());
    Platform::ReportCrash("[Error] no app version in DC event", "dc event has no app version: " + json);
    Engine::Log::Error("no app version in DC event " + json);
  }
  // If the events are another player's, they also come from another session.
  if (const DataCortexEventVO& first = newEvents.front();
      !first.userTag.empty() && first.userTag != userTag) {
    userTag = first.userTag;
    sessionId = first.sessionId;
  }
  // Appends beyond DC_BUNDLE_EVENT_LIMIT too, so callers have to ask IsEventLimitReached.
  events.insert(events.end(), newEvents.begin(), newEvents.end());
}

// An empty `os` becomes the record's DeviceOs, or "default" if that is empty too, since ToJson
// would refuse an empty field. `apiKey`, `appVersion` and `deviceTag` are not filled here.
void DataCortexBundleVO::LastChanceToSetMissingData(const QIV::Backend::UserData* user) {
  const auto fillIfEmpty = [](std::string& field, const std::string& playerValue) {
    if (field.empty()) field = playerValue.empty() ? "default" : playerValue;
  };
  const std::string unknown;
  // Has to run before the fields are filled, as `os` is no longer empty afterwards.
  if (os.empty() && (!user || user->DeviceOs.empty()))
    Platform::ReportCrash(
        "Was not able to determine OS properly for Data Cortex",
        std::string(user ? "The player's record has no DeviceOs" : "There is no player's record") +
            "; the device reports: " + Engine::Device::System());
  fillIfEmpty(os, user ? user->DeviceOs : unknown);
  fillIfEmpty(osVersion, user ? user->DeviceOsVersion : unknown);
  fillIfEmpty(deviceType, user ? user->DeviceModel : unknown);
  fillIfEmpty(userTag, user ? user->PlayFabUserId() : unknown);
}

std::vector<DataCortexEventVO> DataCortexBundleVO::RemoveMalformedEvents() {
  std::vector<DataCortexEventVO> removed;
  for (const DataCortexEventVO& event : events) {
    if (!event.IsMalformed()) continue;
    const std::string json = ToCompactJson(event.ToJson());
    if (event.eventType == "economy" && event.spendType == "cash_purchase")
      Platform::ReportCrash("[Error] Removed malformed economy cash_purchase event from data cortex batch",
                            "Malformed Event Json: " + json);
    lib::util::LogHelper::Log("[Error] Removed malformed event from batch", "Malformed Event: " + json,
                              Engine::LogKind::Error);
    removed.push_back(event);
  }
  // A second pass, because erasing inside the loop would invalidate its iterators. The bundle may
  // be left without records.
  std::erase_if(events, [](const DataCortexEventVO& event) { return event.IsMalformed(); });
  return removed;
}

std::optional<std::string> DataCortexBundleVO::ToJson() const {
  if (!apiKey.empty() && !appVersion.empty() && !deviceTag.empty() && !deviceType.empty() && !os.empty() &&
      !osVersion.empty() && ContainsEvents())
    return ToCompactJson(ToJsonObject(*this));

  const std::string name = "[Error] DataCortexBundleVO.ToJson";
  const std::string reason = "Json Object could not be generated because one of the basic data is empty.";
  // Report only whether the key is empty, but never the key itself.
  std::string fields = apiKey.empty() ? "'True'" : "'False'";
  // For example, "'False', '1.2', '', 'M', 'X', '9'" says that the key is set and `deviceTag` is
  // missing. If just the records are missing, no field in the list is empty.
  for (const std::string& field : {appVersion, deviceTag, deviceType, os, osVersion})
    fields += ", '" + field + "'";
  lib::util::LogHelper::Log(name + " : " + reason, fields, Engine::LogKind::Warning);
  Platform::ReportCrash(name, reason + '\n' + fields);
  return {};
}

// Checks no fields, so a bundle that ToJson refuses can still be logged.
std::string DataCortexBundleVO::ToJsonWithoutKey() const {
  Engine::Json object = ToJsonObject(*this);
  object.erase("api_key");
  return ToCompactJson(object);
}

Engine::HttpCall DataCortexBundleVO::MakeTrackingCall(std::string json) {
  const BackendSettings& settings = BackendSettings::Instance();
  // The time is taken when the call is made, so a repeated attempt carries a new one.
  return {.address = Platform::Addresses::Analytics(settings.dcApiUrl) + '/' + settings.dcOrganizationName +
                     "/1/track?current_time=" + Vexo::BackendHelpers::GetIso8601TimeStamp(),
          .headers = {{"Content-Type", "application/json"}},
          .body = std::move(json)};
}

}  // namespace com::kvib::qiv::action::vo::impl
