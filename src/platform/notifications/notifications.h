// Notifications that the device shows while the game is away.
#pragma once
#include <cstdint>
#include <string>

#include "engine/base/listener.h"
#include "engine/describe/description.h"
#include "platform/provided.h"

namespace Platform {

struct Notification {
  static void Describe(Engine::Description<Notification>& d) {
    d.Fields<&Notification::id, &Notification::localTime, &Notification::title, &Notification::text,
             &Notification::onlyOnTime>();
  }
  int id = 0;
  std::int64_t localTime = 0;  // on the player's clock, milliseconds since 1970
  std::string title{}, text{};
  bool onlyOnTime = false;  // dropped if the device is asleep at `localTime`
};

class INotifications {
 public:
  virtual ~INotifications() = default;
  /// The listener gets the push token in a later frame, and again whenever it changes.
  virtual void RegisterForPush(const Engine::Listener<const std::string&>& onToken) = 0;
  /// If a notification with the same id is already scheduled, replaces it.
  virtual void Schedule(const Notification& notification) = 0;
  /// An unknown id is harmless.
  virtual void Cancel(int id) = 0;

  /// See EmbeddedNotifications.
  static std::unique_ptr<INotifications> Embedded();
};

}  // namespace Platform
