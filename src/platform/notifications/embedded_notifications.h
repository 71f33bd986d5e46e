// Notifications on a desktop. They can't be shown after the game is closed, as no part of it keeps running.
#pragma once
#include <vector>

#include "platform/notifications/notifications.h"
#include "platform/stored_record.h"

namespace Platform {

class NotificationAlarm;

/// Stores notifications in notifications.json. While the game is minimised, each notification is shown on the
/// desktop at its time, if the system can do this. Without the permission IPermissions::postNotifications,
/// nothing is stored, and there is no push token.
class EmbeddedNotifications : public Engine::Tracked, public INotifications {
 public:
  /// Null when another provider is in use.
  static EmbeddedNotifications* Current();

  EmbeddedNotifications();
  ~EmbeddedNotifications() override;
  void RegisterForPush(const Engine::Listener<const std::string&>& onToken) override;
  void Schedule(const Notification& notification) override;
  void Cancel(int id) override;

  /// The notifications that aren't due yet, earliest first.
  const std::vector<Notification>& Scheduled();
  /// The notifications that are already due, earliest first. Only the newest ones are kept.
  const std::vector<Notification>& Fired();

 private:
  struct Lists {
    static void Describe(Engine::Description<Lists>& d) { d.Fields<&Lists::scheduled, &Lists::fired>(); }
    std::vector<Notification> scheduled, fired;
  };
  /// Moves the notifications whose time has come from `scheduled` to `fired`. Returns false if there are
  /// none.
  bool MoveDueNotifications();
  void SaveInLaterFrame();
  void OnPause(bool paused);
  void OnAway();

  StoredRecord<Lists> lists{"notifications.json"};
  std::unique_ptr<NotificationAlarm> alarm;  // only while the game is paused
  bool saveIsPosted = false;
};

}  // namespace Platform
