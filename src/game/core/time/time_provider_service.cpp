#include "game/core/time/time_provider_service.h"

#include "engine/app/app.h"
#include "engine/system/clock.h"
#include "engine/system/device.h"
#include "engine/system/files.h"
#include "engine/system/settings.h"
#include "engine/system/simulation.h"
#include "game/core/app.h"
#include "game/core/routine_service.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_exchange.h"
#include "game/util/file_helper.h"
#include "platform/crash_reports.h"
#include "platform/service_settings.h"
#include "platform/time_server.h"

namespace com::kvib::lib::time {

void TimeProviderServiceVO::Describe(Engine::Description<TimeProviderServiceVO>& d) {
  using V = TimeProviderServiceVO;
  d.Fields<&V::IsNtpSyncSuccessAtleastOnce, &V::SystemUptimeOffsetMillis,
           &V::ElapsedUptimeSinceLastNTPSyncMillis, &V::LastSystemRebootTimeMillis,
           &V::BaseServerTimeUtcMillis>();
}

using Engine::Clock;
using Engine::Settings;
using Platform::ServiceSettings;

namespace {
constexpr std::string_view publicServers = "pool.ntp.org", ntpPort = "123";
constexpr double maxSecondsUntilFirstAnswer = 0.75;
constexpr float secondsBetweenSyncs = 150, secondsBetweenRetries = 10;

constexpr const char* bootTimeAndIdKey = "TimeProviderService/Boot";
std::string Password() {
  return ServiceSettings::Text("time_file_password", "Mq8#Vd4nRw7!Lp2xGt5&Hy9kBs6^Fc3");
}

std::int64_t ToMillisecondsSince1900(std::int64_t millisecondsSince1970) {
  return millisecondsSince1970 - Vexo::startOfTime.time_since_epoch().count();
}
/// The setting that identifies a boot: its time, and the id that the system gives it.
std::string TimeAndIdOfBoot(std::int64_t rebootTime) {
  return std::to_string(rebootTime) + ' ' + Clock::BootId();
}

/// Whether the device wasn't rebooted since the game stored the boot time `lastBoot`. A later boot time alone
/// is no proof of a reboot, as it also changes when the player sets the device's clock.
bool IsSameBoot(std::int64_t lastBoot, std::int64_t thisBoot) {
  const std::string storedTimeAndId = Settings::Text(bootTimeAndIdKey);
  const bool hasBootId =
      storedTimeAndId.starts_with(std::to_string(lastBoot) + ' ') && !Clock::BootId().empty();
  if (hasBootId) return storedTimeAndId == TimeAndIdOfBoot(lastBoot);
  constexpr std::int64_t maxVariation = 1000;  // milliseconds, by which measured boot times may vary
  return thisBoot - lastBoot <= maxVariation;
}
}  // namespace

TimeProviderService::TimeProviderService() : saveFilePath(Engine::Files::DataFolder() + "/tpsvc.dat") {
  LoadState();
}
TimeProviderService::~TimeProviderService() = default;

void TimeProviderService::LoadState() {
  if (Engine::Files::Exists(saveFilePath)) {
    const auto text = util::FileHelper::ReadEncryptedJsonFile(saveFilePath, Password());
    try {
      if (text && !text->empty()) return Engine::FromJsonText(state, *text);
    } catch (const std::exception& fault) {
      Engine::Log::Error(saveFilePath + ": " + fault.what());
    }
  }
  // Without a usable file, begin with the time of the device's clock.
  state = {};
  SetServerTime({.millisecondsSince1900 = ToMillisecondsSince1900(Clock::UtcMilliseconds()),
                 .uptimeMilliseconds = Clock::BootMilliseconds()});
  Save();
}

/// From now on, the server time is the answer's time plus the device's uptime since then.
void TimeProviderService::SetServerTime(const TimeExchange::Answer& answer) {
  state.BaseServerTimeUtcMillis = answer.millisecondsSince1900;
  state.SystemUptimeOffsetMillis = answer.uptimeMilliseconds;
  state.ElapsedUptimeSinceLastNTPSyncMillis = 0;  // CorrectAfterReboot adds the time before a reboot
}

/// Stores when the device was booted, so that CorrectAfterReboot notices the next reboot.
void TimeProviderService::StoreBootTime() {
  // Rounds the uptime down, so that the stored boot time is up to a second too late. This is intended:
  // measured boot times vary slightly, and one that is later than the stored one may look like a reboot.
  const std::int64_t uptime = Clock::BootMilliseconds() / 1000 * 1000;
  state.LastSystemRebootTimeMillis = ToMillisecondsSince1900(Clock::UtcMilliseconds() - uptime);
  Settings::SetText(bootTimeAndIdKey, TimeAndIdOfBoot(state.LastSystemRebootTimeMillis));
}

void TimeProviderService::Save() {
  StoreBootTime();
  if (!util::FileHelper::WriteEncryptedJsonFile(Engine::ToJsonText(state), Password(), saveFilePath))
    Platform::ReportCrash("[NetworkTimeProviderService.saveDataToDiskAsJson]",
                          "Unable to Save Encrypted file to disk | Path: '" + saveFilePath + "' ");
}

/// Called when the game starts. The device's uptime shows how long ago the server sent its last answer. But a
/// reboot sets the uptime to 0, so the time before the reboot must be added.
void TimeProviderService::CorrectAfterReboot() {
  const std::int64_t lastBoot = state.LastSystemRebootTimeMillis;
  if (lastBoot <= 0) return;  // unknown
  const std::int64_t thisBoot = ToMillisecondsSince1900(Clock::UtcMilliseconds() - Clock::BootMilliseconds());
  if (IsSameBoot(lastBoot, thisBoot)) return;
  AddTimeBeforeReboot(lastBoot, thisBoot);
  Save();  // also stores the time of this boot, so that the next call doesn't add the same time again
}

/// Adds the time from the server's last answer to this boot. If the server hasn't answered since the last
/// boot, the time before that boot was already added, so this only adds the time since then.
void TimeProviderService::AddTimeBeforeReboot(std::int64_t lastBoot, std::int64_t thisBoot) {
  const std::int64_t uptimeAtAnswer = state.SystemUptimeOffsetMillis;  // 0 if none came since the last boot
  const std::int64_t lastAnswerOrBoot = lastBoot + uptimeAtAnswer;
  const std::int64_t timeToAdd = thisBoot - lastAnswerOrBoot;
  const bool wasClockSetBack = timeToAdd < 0;
  if (!wasClockSetBack) state.ElapsedUptimeSinceLastNTPSyncMillis += timeToAdd;
  state.SystemUptimeOffsetMillis = 0;  // the server hasn't answered since this boot
}

void TimeProviderService::Initialize(const std::function<void()>& onTimeServiceInitComplete) {
  Vexo::App::OnApplicationQuitEvent().RegisterListener(
      Engine::Listen<&TimeProviderService::OnApplicationQuit>(this));
  Vexo::App::OnApplicationPauseEvent().RegisterListener(
      Engine::Listen<&TimeProviderService::OnApplicationPaused>(this));
  CorrectAfterReboot();
  UpdateEngineClock();
  StartSync(/*waitForFirstAnswer=*/true);
  if (onTimeServiceInitComplete) onTimeServiceInitComplete();
}

DateTime TimeProviderService::ServerTimeUtc() const {
  return START_OF_TIME_UTC +
         std::chrono::milliseconds(state.BaseServerTimeUtcMillis + state.ElapsedUptimeSinceLastNTPSyncMillis +
                                   Clock::BootMilliseconds() - state.SystemUptimeOffsetMillis);
}

void TimeProviderService::UpdateEngineClock() const {
  Clock::SetServerUtc(ServerTimeUtc().time_since_epoch().count());
}

DateTime TimeProviderService::DeviceTimeIn(DateTime::duration time) const {
  const DateTime utc = ServerTimeUtc() + time;
  const auto seconds = std::chrono::floor<std::chrono::seconds>(utc.time_since_epoch()).count();
  return utc + std::chrono::seconds(Clock::LocalOffsetSeconds(seconds));
}

void TimeProviderService::StartSync(bool waitForFirstAnswer) {
  if (auto* service = Vexo::ServiceLocator::GetRoutineService())
    syncRoutine = service->StartRoutine(SyncWithServer(waitForFirstAnswer));
}

Engine::Routine TimeProviderService::SyncWithServer(bool waitForFirstAnswer) {
  for (;;) {
    const bool online = Engine::Device::Network() != Engine::Reachability::None;
    if (online && Engine::Simulation::Running()) {  // a simulated run must not depend on the network's speed
      ApplyAnswer(AskAndWait());
    } else if (online) {
      StartExchange();
      if (waitForFirstAnswer) exchange->Wait(maxSecondsUntilFirstAnswer);  // blocks the game
      waitForFirstAnswer = false;
      co_await Engine::Until([this] { return exchange->Done(); });
      ApplyAnswer(exchange->Result());
    }
    co_await Engine::Seconds(isServiceInSyncWithNTPTime ? secondsBetweenSyncs : secondsBetweenRetries);
  }
}

void TimeProviderService::StartExchange() {
  std::string host = ServiceSettings::Text(hostSetting);
  int port = std::atoi(ServiceSettings::Text(portSetting, ntpPort).c_str());
  if (host.empty() && Engine::App::DebugBuild()) {  // with a server of their own, developers can skip time
    if (!debugServer) debugServer = std::make_unique<Platform::TimeServer>();
    host = "127.0.0.1";
    port = debugServer->Port();
  } else if (host.empty()) {
    host = publicServers;
  }
  exchange = std::make_unique<TimeExchange>(host, port);
}

std::optional<TimeExchange::Answer> TimeProviderService::AskAndWait() {
  if (ServiceSettings::Text(hostSetting).empty())
    return TimeExchange::Answer{ToMillisecondsSince1900(Clock::TrueUtcMilliseconds()),
                                Clock::BootMilliseconds()};
  StartExchange();
  return exchange->Result();
}

void TimeProviderService::ApplyAnswer(const std::optional<TimeExchange::Answer>& answer) {
  if (!answer) return;
  isServiceInSyncWithNTPTime = answer->millisecondsSince1900 != 0;  // 0 if the server doesn't know the time
  if (!isServiceInSyncWithNTPTime) return;
  SetServerTime(*answer);
  state.IsNtpSyncSuccessAtleastOnce = true;
  UpdateEngineClock();
  Save();
  try {
    onNtpSyncDone.CallListeners();
  } catch (const std::exception& fault) {
    Platform::ReportCrash(std::string("[Error] TimeProviderService : ") + fault.what(), fault.what(),
                          Engine::StackOfThrow());
  }
}

void TimeProviderService::SaveServiceState() {
  Save();
  if (auto* service = Vexo::ServiceLocator::GetRoutineService()) service->StopRoutine(syncRoutine);
}

void TimeProviderService::OnApplicationPaused(bool isPaused) {
  if (isPaused)
    SaveServiceState();
  else
    StartSync(/*waitForFirstAnswer=*/false);
}

void TimeProviderService::OnApplicationQuit() {
  SaveServiceState();
  onNtpSyncDone.Clear();
}

}  // namespace com::kvib::lib::time
