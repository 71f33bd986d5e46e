/*
 * Sends a stored bundle, again and again, until the server answers 200 or no records are left.
 * CanExecute tells whether an attempt may start, Send completes the bundle and posts it, and
 * HandleReply ends the action or goes through TryAgain to Retry. The attempt count and time in
 * `record` link the rounds: Send updates them, and CanExecute uses them to space the attempts.
 */
#include "game/services/analytics/data_cortex_send_action.h"

#include "engine/system/device.h"
#include "game/backend/queue/action_factory.h"
#include "game/core/time/time_provider_service.h"
#include "game/player/records/backend_settings.h"
#include "game/player/user_service/user_service.h"
#include "game/util/log_helper.h"
#include "platform/crash_reports.h"

namespace com::kvib::qiv::action {

static const util::ActionFactory::Registered<vo::impl::DataCortexBundleVO> persistedBundle;

static constexpr int statusDelivered = 200, statusBadRequest = 400;

bool DataCortexSendAction::CanExecute() const {
  if (Engine::Device::Network() == Engine::Reachability::None ||
      !QIV::Backend::UserService::Instance().IsUserServiceInitialized())
    return false;
  // A first attempt has no earlier time to parse, so the count is tested first. After an attempt
  // at 12:00:00, the next may start at 12:00:30.
  return record.numberOfSendAttempts == 0 ||
         QIV::ServerNow() >= Vexo::ParseDateTime(record.lastSendAttemptTime) + SEND_RETRY_MIN_WAIT_IN_SEC;
}

/// Posts the records to the analytics server. Counts and dates each attempt, as CanExecute needs both.
void DataCortexSendAction::Send() {
  if (!record.ContainsEvents()) return EndSilently();
  // The key isn't stored with the bundle, and ToJson returns nothing without it.
  record.apiKey = QIV::Backend::BackendSettings::Instance().DcApiKey();
  record.LastChanceToSetMissingData(&QIV::Backend::UserService::Instance());
  // Counted before the JSON is made, so a bundle that yields none also waits before its next
  // attempt.
  ++record.numberOfSendAttempts;
  record.lastSendAttemptTime = Vexo::ToIso8601(QIV::ServerNow());

  auto json = record.ToJson();
  if (!json) {
    lib::util::LogHelper::Log("BundleJson Object is Null", "Cannot Generate Json", Engine::LogKind::Warning);
    Platform::ReportCrash("[Error] DataCortexSendAction.SendTracking : No Json",
                          "The bundle could not be sent because it is Null. There is NO Json.");
    return TryAgain("Json is NULL in Tracking Action! Bundle Not Sent!");
  }
  Request(record.MakeTrackingCall(std::move(*json)),
          [this](const Engine::HttpReply& reply) { HandleReply(reply); });
}

void DataCortexSendAction::HandleReply(const Engine::HttpReply& reply) {
  if (reply.Status() == statusDelivered) return Succeed();
  // The JSON is taken before malformed records are removed, so the report shows what the server
  // refused.
  const std::string status = std::to_string(reply.Status()), json = record.ToJsonWithoutKey();
  // The server refuses the whole bundle if a single event is malformed.
  if (reply.Status() == statusBadRequest) record.RemoveMalformedEvents();
  Platform::ReportCrash(
      "[Error] DataCortexSendAction.SendTracking : HTTP Error",
      "HTTP status code: '" + status + "' | error msg: '" + reply.error + "' | JSON: " + json);
  lib::util::LogHelper::Log("Data Cortex Send Failed! Error: " + status + ", " + reply.error, json,
                            Engine::LogKind::Error);
  TryAgain("HTTP status code: " + status + " | error msg: '" + reply.error + "' ");
}

/// The error listeners hear of each failed attempt.
void DataCortexSendAction::TryAgain(const std::string& error) {
  onError.CallListeners(error);
  Retry();
}

}  // namespace com::kvib::qiv::action
