/*
 * Schedules local notifications under consecutive ids, and hands the device's push token to those
 * who wait for it. The last id used is kept in the settings, where scheduling and cancelling both
 * read it. The constructor and each resume cancel what is scheduled. On the push side, the token
 * arrives through OnRegistered and is kept in state that the static methods share. Pushes to other
 * players go through a cloud script.
 */
#include "game/services/notifications/notification_service.h"

#include <nlohmann/json.hpp>

#include "engine/system/clock.h"
#include "engine/system/settings.h"
#include "game/backend/backend_client.h"
#include "game/core/app.h"
#include "game/core/build_info.h"
#include "game/player/user_service/user_service.h"
#include "platform/notifications/notifications.h"

namespace com::kvib::lib::notification {

using Notifications = Platform::Provided<Platform::INotifications>;

namespace {
// Kept in Engine::State rather than in the service, so the static methods reach it without a
// NotificationService.
struct PushRegistration {
  std::string token;
  EventList<const std::string&> onTokenReceived;
};

// One below the first id: the first notification after a reset gets -1 + 1 = 0.
constexpr int noNotificationId = -1;

/// Ids are counted from 0 since the last CancelAndClearLocalNotifications.
int LastNotificationId() {
  return static_cast<int>(
      Engine::Settings::Int(NotificationService::KEY_ANDROID_LOCAL_NOTIF_ID, noNotificationId));
}

std::chrono::minutes SinceMidnight(const vo::MomentVO& moment) {
  return std::chrono::hours(moment.hour) + std::chrono::minutes(moment.minute);
}
}  // namespace

NotificationService::NotificationService(const vo::NotificationSettingsVO& settings) : settings(settings) {
  Vexo::App::OnApplicationPauseEvent().RegisterListener(
      Engine::Listen<&NotificationService::OnApplicationPause>(this));
  CancelAndClearLocalNotifications();
}

void NotificationService::ScheduleLocalNotification(Vexo::DateTime fireDate, std::string_view message,
                                                    bool discardAtNight) {
  using QIV::SoftNotificationOptIn, QIV::Backend::UserService;
  if (UserService::Instance().softNotificationOptIn == SoftNotificationOptIn::softOptOut) return;
  const Vexo::DateTime allowedDate = MoveOutOfSleepWindow(fireDate);
  // A changed date means that `fireDate` was in the sleep window.
  if (discardAtNight && allowedDate != fireDate) return;
  const int id = LastNotificationId() + 1;
  // Converts server time to the time of the device's clock, which may be set wrong.
  const std::int64_t deviceClockOffset =
      Engine::Clock::UtcMilliseconds() - Engine::Clock::ServerUtcMilliseconds();
  Notifications::Get().Schedule({.id = id,
                                 .localTime = allowedDate.time_since_epoch().count() + deviceClockOffset,
                                 .title = std::string(gen::buildsystem::BuildInfo::DisplayName),
                                 .text = std::string(message),
                                 .onlyOnTime = discardAtNight});
  // Without this, CancelAndClearLocalNotifications would not reach the new notification, and the
  // next one would get the same id.
  Engine::Settings::SetInt(KEY_ANDROID_LOCAL_NOTIF_ID, id);
}

void NotificationService::CancelAndClearLocalNotifications() {
  const int lastId = LastNotificationId();
  if (lastId == noNotificationId) return;
  // The ids have no gaps, so counting down reaches each one: a last id of 2 cancels 2, 1 and 0.
  for (int id = lastId; id >= 0; --id) Notifications::Get().Cancel(id);
  Engine::Settings::SetInt(KEY_ANDROID_LOCAL_NOTIF_ID, noNotificationId);
}

/// Moves a date in the sleep window to the window's end. The window runs from an evening to the next morning.
Vexo::DateTime NotificationService::MoveOutOfSleepWindow(Vexo::DateTime date) const {
  const auto &start = settings.localNotificationSleepTimeStart, &end = settings.localNotificationSleepTimeEnd;
  // Equal times mean an empty window. Without this test, a window from 08:00 to 08:00 would move
  // 09:00 to 08:00 of the next day.
  if (!start || !end || SinceMidnight(*start) == SinceMidnight(*end)) return date;
  // With a window from 22:00 to 08:00, 23:30 becomes 08:00 of the next day, 03:00 becomes 08:00 of
  // the same day, and 08:00 itself stays.
  const auto midnight = std::chrono::floor<std::chrono::days>(date);
  const bool isInEvening = date - midnight >= SinceMidnight(*start);
  const bool isInMorning = date - midnight < SinceMidnight(*end);
  if (isInEvening) return midnight + std::chrono::days(1) + SinceMidnight(*end);
  return isInMorning ? midnight + SinceMidnight(*end) : date;
}

void NotificationService::OnApplicationPause(bool paused) {
  if (!paused) CancelAndClearLocalNotifications();
}

// ---- push

void NotificationService::RegisterForNotifications() {
  Notifications::Get().RegisterForPush(Engine::Listen<&NotificationService::OnRegistered>(this));
}

const std::string& NotificationService::AndroidDeviceToken() {
  return Engine::State::Get<PushRegistration>().token;
}

void NotificationService::SubscribeForAndroidTokenUpdate(const TokenListener& listener) {
  auto& registration = Engine::State::Get<PushRegistration>();
  // A listener that comes after the token is served at once and isn't registered.
  if (!registration.token.empty()) return listener(registration.token);
  registration.onTokenReceived.RegisterListener(listener);
}

void NotificationService::OnRegistered(const std::string& token) {
  auto& registration = Engine::State::Get<PushRegistration>();
  // Stored before the calls, so that a listener that reads AndroidDeviceToken gets the new token.
  registration.token = token;
  registration.onTokenReceived.CallListeners(token);
}

void NotificationService::SendPushNotification(const std::string& playFabId,
                                               const std::string& translationKey) {
  const auto log = [](const std::string& text) {
    Engine::Log::Info("[Pufflewick] Send Push Notif. " + text);
  };
  log("playfab id: " + playFabId + " | message: " + translationKey);
  QIV::Backend::BackendClient::Instance().ExecuteCloudScript(
      "SendPushNotif", {{"Recipient", playFabId}, {"Key", translationKey}},
      [log](const QIV::Backend::ExecuteCloudScriptResult& result) {
        // The call can succeed while the script itself fails. Such a failure arrives here, in
        // result.Error. The second callback handles a failed call.
        if (result.Error.empty()) return log("Success.");
        log("Error: " + result.Error + " | " + result.ErrorMessage);
        if (!result.StackTrace.empty()) Engine::Log::Info(result.StackTrace);
        for (const std::string& line : result.Logs) Engine::Log::Info(line);
      },
      [log](const QIV::Backend::PlayFabError& error) { log("Failed. Error : " + error.ToString()); });
}

}  // namespace com::kvib::lib::notification
