// Notifications that call the player back, and the device's push token.
#pragma once
#include "game/core/listeners/event_list.h"
#include "game/util/time_helper.h"

namespace com::kvib::lib::notification {

/// ServiceLocator::GetNotificationService finds it. Its making and every return from the background cancel
/// all notifications, so their owners schedule them anew at each pause.
class NotificationService : public Engine::Tracked {
 public:
  using TokenListener = Engine::Listener<const std::string&>;
  static constexpr const char* KEY_ANDROID_LOCAL_NOTIF_ID = "CurrentAndroidLocalNotifId";

  explicit NotificationService(const vo::NotificationSettingsVO& settings);

  /// Does nothing for a player who has said no to notifications.
  /// `fireDate` is on the player's clock. One that falls into the sleep window comes at the window's end, or
  /// with `discardDuringSleep` not at all. Such a one doesn't come late either, after the device has slept.
  void ScheduleLocalNotification(Vexo::DateTime fireDate, std::string_view message,
                                 bool discardDuringSleep = false);
  void CancelAndClearLocalNotifications();

  /// Asks the device for a push token.
  void RegisterForNotifications();
  /// Empty until the device has told it. It belongs into no log.
  static const std::string& AndroidDeviceToken();
  /// Called at once if the token is known, else whenever one is told.
  static void SubscribeForAndroidTokenUpdate(const TokenListener& listener);
  /// The backend translates the key and pushes the text to that player.
  void SendPushNotification(const std::string& playFabId, const std::string& translationKey);

 private:
  Vexo::DateTime OutsideSleepWindow(Vexo::DateTime date) const;
  void OnApplicationPause(bool paused);
  void OnRegistered(const std::string& token);

  vo::NotificationSettingsVO settings;
};

}  // namespace com::kvib::lib::notification

namespace QIV {
using com::kvib::lib::notification::NotificationService;
}
