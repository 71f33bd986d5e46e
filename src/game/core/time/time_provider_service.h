// The server's time: the last answer of a time server, plus the device's uptime since then. So it is usually
// right even if the player has set the device's clock wrong.
#pragma once
#include <functional>

#include "engine/scene/routine.h"
#include "game/core/listeners/event_list.h"
#include "game/core/singleton.h"
#include "game/core/time/time_exchange.h"
#include "game/util/date_time.h"

namespace Platform {
class TimeServer;
}

namespace com::kvib::lib::time {

using Vexo::DateTime;

/// What TimeProviderService saves to its file. All times are in milliseconds.
struct TimeProviderServiceVO {
  static void Describe(Engine::Description<TimeProviderServiceVO>& d);
  bool IsNtpSyncSuccessAtleastOnce = false;
  std::int64_t SystemUptimeOffsetMillis = 0;  // uptime at the last server answer; 0 after a reboot
  /// The time between the last server answer and the latest reboot. 0 if the device wasn't rebooted after
  /// that answer.
  std::int64_t ElapsedUptimeSinceLastNTPSyncMillis = 0;
  std::int64_t LastSystemRebootTimeMillis = 0;  // since 1900, by the device's clock; 0: unknown
  std::int64_t BaseServerTimeUtcMillis = 0;     // server time at the last answer, since 1900
};

/// Asks a time server every 150 s, or every 10 s until it has answered. The setting `time_server` names the
/// server. Without this setting, release builds ask a public server. Debug builds ask a server inside the
/// game, so that developers can skip time.
class TimeProviderService : public Vexo::Singleton<TimeProviderService> {
 public:
  static constexpr DateTime START_OF_TIME_UTC = Vexo::startOfTime;
  static constexpr std::string_view hostSetting = "time_server", portSetting = "time_server_port";

  TimeProviderService();
  ~TimeProviderService() override;

  /// Called once, by the application object. Waits at most 0.75 s for the server's first answer. Then calls
  /// back, even without an answer.
  void Initialize(const std::function<void()>& onTimeServiceInitComplete = {});

  /// Uses the device's clock until the time server has answered for the first time.
  DateTime ServerTimeUtc() const;
  /// The server time in the player's time zone.
  DateTime DeviceTimeNow() const { return DeviceTimeIn({}); }
  /// What DeviceTimeNow will return after this time, even if daylight saving time begins or ends until then.
  DateTime DeviceTimeIn(DateTime::duration time) const;
  /// Whether the server's last answer contained a time.
  bool IsServerTimeAvailable() const { return isServiceInSyncWithNTPTime; }
  EventList<>& EventOnNtpSyncDone() { return onNtpSyncDone; }

  /// Saves the state, and stops asking the server until the game resumes.
  void SaveServiceState();

 private:
  void LoadState();
  void SetServerTime(const TimeExchange::Answer& answer);
  void StoreBootTime();
  /// Also stores the boot time.
  void Save();
  void CorrectAfterReboot();
  void AddTimeBeforeReboot(std::int64_t lastBoot, std::int64_t thisBoot);
  /// Tells Engine::Clock the server time.
  void UpdateEngineClock() const;
  void StartSync(bool waitForFirstAnswer);
  /// Asks the server again and again, until the routine is stopped.
  Engine::Routine SyncWithServer(bool waitForFirstAnswer);
  /// Sends a question to the time server. `exchange` receives the answer.
  void StartExchange();
  /// Asks the server and waits for the answer, or takes the time from the device if no server is set.
  std::optional<TimeExchange::Answer> AskAndWait();
  void ApplyAnswer(const std::optional<TimeExchange::Answer>& answer);
  void OnApplicationPaused(bool isPaused);
  void OnApplicationQuit();

  const std::string saveFilePath;
  TimeProviderServiceVO state;
  bool isServiceInSyncWithNTPTime = false;
  EventList<> onNtpSyncDone;
  Engine::RoutineHandle syncRoutine;
  std::unique_ptr<TimeExchange> exchange;             // the current exchange, or the last one
  std::unique_ptr<Platform::TimeServer> debugServer;  // the server inside debug builds
};

}  // namespace com::kvib::lib::time

namespace QIV {
using com::kvib::lib::time::TimeProviderService;

inline Vexo::DateTime ServerNow() { return TimeProviderService::Instance().ServerTimeUtc(); }
}  // namespace QIV
