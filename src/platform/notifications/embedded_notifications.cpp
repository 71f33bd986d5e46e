#include "platform/notifications/embedded_notifications.h"

#include <algorithm>
#include <condition_variable>
#include <mutex>

#include "engine/app/app.h"
#include "engine/system/clock.h"
#include "engine/system/crypto.h"
#include "engine/system/device.h"
#include "platform/later.h"
#include "platform/permissions.h"

namespace Platform {

namespace {
constexpr std::size_t keptFired = 50;
// Timers stop while the device sleeps, so one long wait could end too late. Wait at most this long, and then
// check the clock again.
constexpr std::chrono::milliseconds longestWait = std::chrono::seconds(30);
constexpr std::int64_t onTimeTolerance = 60'000;  // milliseconds

std::int64_t LocalNow() {
  const std::int64_t utc = Engine::Clock::UtcMilliseconds();
  return utc + Engine::Clock::LocalOffsetSeconds(utc / 1000) * 1000;
}

bool MayNotify() { return Provided<IPermissions>::Get().IsGranted(IPermissions::postNotifications); }
}  // namespace

/// Shows notifications from a thread of its own, as the game runs no frames while it is minimised.
class NotificationAlarm {
 public:
  /// The notifications must be sorted, earliest first.
  explicit NotificationAlarm(std::vector<Notification> notifications)
      : notifications(std::move(notifications)), thread(Engine::StartWorker([this] { ShowEach(); })) {}
  ~NotificationAlarm() {
    {
      const std::lock_guard lock(guard);
      ending = true;
    }
    ended.notify_one();
    thread.join();
  }

 private:
  void ShowEach() {
    for (const Notification& notification : notifications) {
      if (!WaitUntil(notification.localTime)) return;
      if (notification.onlyOnTime && LocalNow() > notification.localTime + onTimeTolerance) continue;
      Engine::Device::Notify(notification.title, notification.text);
    }
  }
  bool WaitUntil(std::int64_t localTime) {
    std::unique_lock lock(guard);
    while (!ending && LocalNow() < localTime)
      ended.wait_for(lock, std::min(std::chrono::milliseconds(localTime - LocalNow()), longestWait));
    return !ending;
  }

  const std::vector<Notification> notifications;
  std::mutex guard;
  std::condition_variable ended;
  bool ending = false;
  std::thread thread;
};

std::unique_ptr<INotifications> INotifications::Embedded() {
  return std::make_unique<EmbeddedNotifications>();
}

EmbeddedNotifications* EmbeddedNotifications::Current() {
  return dynamic_cast<EmbeddedNotifications*>(&Provided<INotifications>::Get());
}

EmbeddedNotifications::EmbeddedNotifications() {
  Engine::App::OnPause().Add(Engine::Listen<&EmbeddedNotifications::OnPause>(this));
  Engine::App::OnAway().Add(Engine::Listen<&EmbeddedNotifications::OnAway>(this));
}

EmbeddedNotifications::~EmbeddedNotifications() = default;

void EmbeddedNotifications::RegisterForPush(const Engine::Listener<const std::string&>& onToken) {
  if (!MayNotify()) return;
  // Make the token from the device's id: then it stays the same without being stored.
  const std::string token = Engine::Crypto::Hex(Engine::Crypto::Sha256("push token " + Engine::Device::Id()));
  Later(this, 0, [onToken, token] { onToken(token); });
}

void EmbeddedNotifications::Schedule(const Notification& notification) {
  if (!MayNotify()) return;
  MoveDueToFired();
  auto& scheduled = lists->scheduled;
  std::erase_if(scheduled, [&](const Notification& other) { return other.id == notification.id; });
  scheduled.insert(std::ranges::upper_bound(scheduled, notification.localTime, {}, &Notification::localTime),
                   notification);
  Changed();
}

void EmbeddedNotifications::Cancel(int id) {
  const bool moved = MoveDueToFired();
  if (std::erase_if(lists->scheduled, [&](const Notification& one) { return one.id == id; }) || moved)
    Changed();
}

const std::vector<Notification>& EmbeddedNotifications::Scheduled() {
  if (MoveDueToFired()) Changed();
  return lists->scheduled;
}

const std::vector<Notification>& EmbeddedNotifications::Fired() {
  if (MoveDueToFired()) Changed();
  return lists->fired;
}

bool EmbeddedNotifications::MoveDueToFired() {
  auto &scheduled = lists->scheduled, &fired = lists->fired;
  const auto future = std::ranges::upper_bound(scheduled, LocalNow(), {}, &Notification::localTime);
  if (future == scheduled.begin()) return false;
  fired.insert(fired.end(), scheduled.begin(), future);
  scheduled.erase(scheduled.begin(), future);
  if (fired.size() > keptFired) fired.erase(fired.begin(), fired.end() - keptFired);
  return true;
}

/// Saves once for all changes of a frame. When the game is paused, OnAway saves them.
void EmbeddedNotifications::Changed() {
  if (Engine::App::Paused() || std::exchange(saveIsPosted, true)) return;
  Later(this, 0, [this] {
    saveIsPosted = false;
    lists.Save();
  });
}

void EmbeddedNotifications::OnPause(bool paused) {
  if (!paused) alarm.reset();
}

void EmbeddedNotifications::OnAway() {
  MoveDueToFired();
  lists.Save();
  if (Engine::Device::CanNotify()) alarm = std::make_unique<NotificationAlarm>(lists->scheduled);
}

}  // namespace Platform
