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
constexpr std::size_t maxFired = 50;  // how many past notifications are kept
// Timers stop while the device sleeps, so one long wait could end too late. Wait at most this long, and then
// check the clock again.
constexpr std::chrono::milliseconds maxWait = std::chrono::seconds(30);
constexpr std::int64_t onTimeTolerance = 60'000;  // milliseconds

std::int64_t LocalMilliseconds() {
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
      : notifications(std::move(notifications)), thread(Engine::StartWorker([this] { ShowAllWhenDue(); })) {}
  ~NotificationAlarm() {
    {
      const std::lock_guard lock(mutex);
      isStopping = true;
    }
    stopSignal.notify_one();
    thread.join();
  }

 private:
  void ShowAllWhenDue() {
    for (const Notification& notification : notifications) {
      if (!WaitUntil(notification.localTime)) return;
      if (notification.onlyOnTime && LocalMilliseconds() > notification.localTime + onTimeTolerance) continue;
      Engine::Device::Notify(notification.title, notification.text);
    }
  }
  /// Returns false if the game resumes or ends before that time.
  bool WaitUntil(std::int64_t localTime) {
    std::unique_lock lock(mutex);
    while (!isStopping && LocalMilliseconds() < localTime)
      stopSignal.wait_for(lock,
                          std::min(std::chrono::milliseconds(localTime - LocalMilliseconds()), maxWait));
    return !isStopping;
  }

  const std::vector<Notification> notifications;
  std::mutex mutex;
  std::condition_variable stopSignal;
  bool isStopping = false;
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
  CallLater(this, [onToken, token] { onToken(token); });
}

void EmbeddedNotifications::Schedule(const Notification& notification) {
  if (!MayNotify()) return;
  MoveDueNotifications();  // first, as the new notification must not replace one that is already due
  auto& scheduled = lists->scheduled;
  std::erase_if(scheduled, [&](const Notification& other) { return other.id == notification.id; });
  scheduled.insert(std::ranges::upper_bound(scheduled, notification.localTime, {}, &Notification::localTime),
                   notification);
  SaveInLaterFrame();
}

void EmbeddedNotifications::Cancel(int id) {
  const bool hasMoved = MoveDueNotifications();  // first, as what is due can't be cancelled
  const auto cancelled =
      std::erase_if(lists->scheduled, [&](const Notification& scheduled) { return scheduled.id == id; });
  if (hasMoved || cancelled > 0) SaveInLaterFrame();
}

const std::vector<Notification>& EmbeddedNotifications::Scheduled() {
  if (MoveDueNotifications()) SaveInLaterFrame();
  return lists->scheduled;
}

const std::vector<Notification>& EmbeddedNotifications::Fired() {
  if (MoveDueNotifications()) SaveInLaterFrame();
  return lists->fired;
}

bool EmbeddedNotifications::MoveDueNotifications() {
  auto &scheduled = lists->scheduled, &fired = lists->fired;
  const auto firstNotDue =
      std::ranges::upper_bound(scheduled, LocalMilliseconds(), {}, &Notification::localTime);
  if (firstNotDue == scheduled.begin()) return false;
  fired.insert(fired.end(), scheduled.begin(), firstNotDue);
  scheduled.erase(scheduled.begin(), firstNotDue);
  if (fired.size() > maxFired) fired.erase(fired.begin(), fired.end() - maxFired);
  return true;
}

/// Saves once for all changes of a frame. When the game is paused, OnAway saves them.
void EmbeddedNotifications::SaveInLaterFrame() {
  if (Engine::App::Paused() || saveIsPosted) return;
  saveIsPosted = true;
  CallLater(this, [this] {
    saveIsPosted = false;
    lists.Save();
  });
}

void EmbeddedNotifications::OnPause(bool paused) {
  if (!paused) alarm.reset();
}

void EmbeddedNotifications::OnAway() {
  MoveDueNotifications();
  lists.Save();
  if (Engine::Device::CanNotify()) alarm = std::make_unique<NotificationAlarm>(lists->scheduled);
}

}  // namespace Platform
