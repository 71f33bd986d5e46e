// The player's record and economy on a device of its own, without content, screens or a login: all actions
// wait in the queue, and the test hands in what the backend would have answered.
#pragma once
#include <gtest/gtest.h>

#include <optional>

#include "engine/app/test_world.h"
#include "engine/describe/json.h"
#include "engine/system/clock.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"
#include "game/backend/queue/action_service.h"
#include "game/core/app.h"
#include "game/core/time/date_utilities.h"
#include "game/player/economy/catalog_service.h"
#include "game/player/economy/lives_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/message_dao.h"
#include "game/player/user_service/user_service.h"
#include "platform/crash_reports_for_tests.h"

class PlayerDevice {
 public:
  using UserService = QIV::Backend::UserService;
  using Info = UserService::CombinedInfo;
  static constexpr int day = 86400;

  static UserService& User() { return UserService::Instance(); }
  static auto& Inventory() { return QIV::InventoryService::Instance(); }
  static auto& Catalog() { return QIV::CatalogService::Instance(); }
  static auto& Lives() { return QIV::LivesService::Instance(); }
  static auto& Islands() { return QIV::IslandUpgradeService::Instance(); }
  static auto& Actions() { return QIV::ActionService::Instance(); }
  static std::int64_t Timestamp() { return Vexo::DateUtilities::GetCurrentTimestamp(); }
  static Vexo::DateTime Now() { return Vexo::DateUtilities::ConvertFromUnixTimestamp(Timestamp()); }

  template <class Record>
  static Record FromJson(std::string_view json) {
    Record record;
    Engine::FromJsonText(record, json);
    return record;
  }
  /// Returns how many waiting actions have `name` in the name of their class.
  static int CountQueued(std::string_view name) {
    const std::string entries = Actions().GetActionQueueEntriesAsString();
    int count = 0;
    for (auto at = entries.find(name); at != entries.npos; at = entries.find(name, at + 1)) ++count;
    return count;
  }
  /// Returns the login's answer for an account that has never saved: 500 coins, 50 gems and 5 lives.
  static Info NewAccount() {
    Info info;
    info.AccountInfo.AndroidDeviceInfo.AndroidDeviceId = User().DeviceId();
    info.UserVirtualCurrency = {{"CO", 500}, {"GE", 50}, {"XP", 0}, {"EN", 5}};
    info.UserVirtualCurrencyRechargeTimes = {{"EN", {.RechargeMax = 5}}};
    return info;
  }
  static void LogIn(const Info& info = NewAccount(), bool force = false) {
    User().ImportPlayFabUserData(info, force, /*processUserData*/ true);
    User().OnInventoryResult(info);
  }

  PlayerDevice() { Start(); }

  /// Kills the game, and starts it again so many seconds later. `whileClosed` may change files and settings.
  void Restart(double secondsLater = 0, const std::function<void()>& whileClosed = {}) {
    now = Engine::Clock::TrueUtcMilliseconds() + static_cast<std::int64_t>(secondsLater * 1000);
    world->Kill();
    world.reset();
    Start(whileClosed);
  }
  /// Runs a frame that takes no time.
  void Step() { world->Step(0); }
  void SkipTime(double seconds) { Engine::Clock::Skip(seconds); }
  std::string Path(std::string_view file) const {
    return Engine::Files::DataFolder() + '/' + std::string(file);
  }
  /// Returns the names of the crash reports since the last call.
  std::vector<std::string> TakeReports() {
    std::vector<std::string> names = reports->Take();
    for (std::string& name : names) name.resize(name.find(" | "));
    return names;
  }

 private:
  void Start(const std::function<void()>& beforeServices = {}) {
    world.emplace(Engine::TestWorld::Options{.home = home.Path(), .simulation = {now, 1}});
    reports.emplace();
    if (beforeServices) beforeServices();
    world->Place("App +DelayedEventCaller");
    Vexo::App::Instance();
    Step();
    Actions().Init();
    Catalog().Initialize();
    Lives().Initialize();
    Inventory().Initialize();
    Islands().Model().LoadUserIslandUpgradeDataFromDisk();
    if (!Islands().HasUserData()) Islands().CreateInitialIslandUpgradeUserData();
    QIV::MessageService::Instance().Initialize(std::make_unique<MessageDAO>());
    User().Initialize();
  }

  std::int64_t now = Engine::Simulation::defaultDate;
  Engine::TemporaryFolder home;
  std::optional<Engine::TestWorld> world;
  std::optional<CrashReportsForTests> reports;
};

/// Makes the device's members available to TEST_F.
class PlayerTest : public testing::Test, public PlayerDevice {
 protected:
  using Texts = std::vector<std::string>;
};
