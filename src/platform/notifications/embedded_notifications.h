// Notifications on a desktop. None shows after the game is closed: no process stays behind.
#pragma once
#include <vector>

#include "platform/notifications/notifications.h"
#include "platform/stored_record.h"

namespace Platform {

class NotificationAlarm;

/// Keeps them in notifications.json. While the game is minimised, the desktop shows each at its time, if it
/// offers that. Without IPermissions::postNotifications there is no token and nothing is kept.
class EmbeddedNotifications : public Engine::Tracked, public INotifications {
 public:
  /// None when another one is provided.
  static EmbeddedNotifications* Current();

  EmbeddedNotifications();
  ~EmbeddedNotifications() override;
  void RegisterForPush(const Engine::Listener<const std::string&>& onToken) override;
  void Schedule(const Notification& notification) override;
  void Cancel(int id) override;

  /// Those whose time is still to come, the earliest first.
  const std::vector<Notification>& Scheduled();
  /// The newest of those whose time came before they were cancelled, the earliest first.
  const std::vector<Notification>& Fired();

 private:
  struct Lists {
    static void Describe(Engine::Description<Lists>& d) { d.Fields<&Lists::scheduled, &Lists::fired>(); }
    std::vector<Notification> scheduled, fired;
  };
  /// False when none is due.
  bool MoveDueToFired();
  void Changed();
  void OnPause(bool paused);
  void OnAway();

  StoredRecord<Lists> lists{"notifications.json"};
  std::unique_ptr<NotificationAlarm> alarm;  // while the game is away
  bool saveIsPosted = false;
};

}  // namespace Platform
