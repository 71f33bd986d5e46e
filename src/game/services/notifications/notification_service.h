// Notifications that invite the player back, and the device's push token.
#pragma once
#include "game/core/listeners/event_list.h"
#include "game/util/time_helper.h"

namespace com::kvib::lib::notification {

/// Cancels all notifications when the game starts or resumes. So schedule them again each time the game is
/// paused.
class NotificationService : public Engine::Tracked {
 public:
  using TokenListener = Engine::Listener<const std::string&>;
  static constexpr const char* KEY_ANDROID_LOCAL_NOTIF_ID = "CurrentAndroidLocalNotifId";

  explicit NotificationService(const vo::NotificationSettingsVO& settings);

  /// `fireDate` is in the player's local time. If it is in the nightly sleep window, the notification is
  /// delayed until the window's end or, with `discardAtNight`, dropped. Does nothing if the player has
  /// declined notifications.
  void ScheduleLocalNotification(Vexo::DateTime fireDate, std::string_view message,
                                 bool discardAtNight = false);
  void CancelAndClearLocalNotifications();

  /// Asks the device for a push token.
  void RegisterForNotifications();
  /// Empty until the device has provided it. Never log it.
  static const std::string& AndroidDeviceToken();
  /// Calls the listener as soon as the token is known.
  static void SubscribeForAndroidTokenUpdate(const TokenListener& listener);
  /// The backend translates the key and pushes the text to that player.
  void SendPushNotification(const std::string& playFabId, const std::string& translationKey);

 private:
  Vexo::DateTime MoveOutOfSleepWindow(Vexo::DateTime date) const;
  void OnApplicationPause(bool paused);
  void OnRegistered(const std::string& token);

  vo::NotificationSettingsVO settings;
};

}  // namespace com::kvib::lib::notification

namespace QIV {
using com::kvib::lib::notification::NotificationService;
}
