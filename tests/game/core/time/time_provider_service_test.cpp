#include "game/core/time/time_provider_service.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include "engine/app/app.h"
#include "engine/app/step_frame.h"
#include "engine/app/test_world.h"
#include "engine/system/clock.h"
#include "engine/system/device.h"
#include "engine/system/files.h"
#include "engine/system/settings.h"
#include "engine/system/udp.h"
#include "game/account_game.h"
#include "game/backend/actions/reward_actions.h"
#include "game/core/app.h"
#include "game/core/time/time_exchange.h"
#include "game/util/file_helper.h"
#include "platform/service_settings.h"
#include "platform/time_server.h"

namespace com::kvib::lib::time {
namespace {

using namespace std::chrono;
using Engine::Clock;
using Platform::ServiceSettings;

constexpr const char* password = "Mq8#Vd4nRw7!Lp2xGt5&Hy9kBs6^Fc3";

std::string Reply(std::string_view request, std::string_view time) {
  std::string packet(48, '\0');
  packet[0] = 0x1c, packet[1] = 2;
  packet.replace(24, 8, request.substr(40, 8));
  packet.replace(40, time.size(), time);
  return packet;
}

std::string ReplyWithUtc(std::string_view request, std::int64_t secondsSince1970) {
  constexpr std::int64_t from1900To1970 = 2'208'988'800;
  const std::int64_t since1900 = secondsSince1970 + from1900To1970;
  std::string time(8, '\0');  // the seconds in four bytes, the most significant first, and then a fraction
  for (int i = 0; i < 4; ++i) time[std::size_t(i)] = static_cast<char>(since1900 >> (24 - 8 * i));
  return Reply(request, time);
}

void SetServerPort(int port) {
  ServiceSettings::Set(TimeProviderService::hostSetting, "127.0.0.1");
  ServiceSettings::Set(TimeProviderService::portSetting, std::to_string(port));
}

/// A device with its disk. Each run of the game on it is a world of its own.
class ServerTime : public testing::Test {
 protected:
  /// Unless `killed`, the game ends with a pause, as on a phone.
  void Run(const std::function<void(TimeProviderService&)>& play, bool killed = false) {
    Engine::TestWorld world;
    this->world = &world;
    Engine::Log::Quiet(true);
    Clock::Skip(double(secondsPassed));
    Clock::SetDeviceError(clockError * 1000, uptimeError * 1000);
    SetServerPort(port);
    if (!bootNote.empty()) Engine::Settings::SetText("TimeProviderService/Boot", bootNote);
    const std::string file = Engine::Files::DataFolder() + "/tpsvc.dat";
    if (!disk.empty()) Engine::Files::Write(file, disk);
    world.Place("Game").Add<Vexo::App>();
    world.Step();
    auto& service = TimeProviderService::Instance();
    bool called = false;
    service.Initialize([&] { called = true; });
    EXPECT_TRUE(called) << "Initialize must call back before it returns";
    play(service);
    EXPECT_EQ(service.ServerTimeUtc(), DateTime(milliseconds(Clock::ServerUtcMilliseconds())))
        << "the embedded services must have the same time";
    if (!killed) Engine::App::SetPaused(true);
    disk = Engine::Files::Read(file).value();
    bootNote = Engine::Settings::Text("TimeProviderService/Boot");
  }
  /// Waits for the server's time, which comes at once except on busy machines.
  bool AwaitServerTime(const TimeProviderService& service) {
    for (int i = 0; i < 500 && !service.IsServerTimeAvailable(); ++i) world->Step(0.1);
    return service.IsServerTimeAvailable();
  }
  static double ErrorInSeconds(const TimeProviderService& service) {
    return duration<double>(service.ServerTimeUtc() - DateTime(milliseconds(Clock::TrueUtcMilliseconds())))
        .count();
  }
  /// Sets the device's uptime at the next run, in seconds. Without this, it is as if the device had been
  /// switched on in 1970.
  void SetUptime(std::int64_t seconds) {
    constexpr std::int64_t usualUptime = Engine::Simulation::defaultDate / 1000;
    uptimeError = seconds - (usualUptime + secondsPassed);
  }

  const Platform::TimeServer server;
  int port = server.Port();
  std::int64_t secondsPassed = 0, clockError = 0, uptimeError = 0;  // all in seconds, at the next run
  std::string disk, bootNote;
  Engine::TestWorld* world = nullptr;
};

// The game gets the time from the server once. From then on, it calculates the time from the device's uptime,
// which begins at 0 again after a reboot, and from the device's clock, which the player can set.
//
// Each Run starts the game on the same device: `secondsPassed` after the first start, with a clock that is
// wrong by `clockError` seconds.
TEST_F(ServerTime, StaysRightWhenTheClockIsSetAndAfterReboots) {
  clockError = -7000;
  Run([&](auto& service) {
    EXPECT_TRUE(AwaitServerTime(service));
    EXPECT_NEAR(ErrorInSeconds(service), 0, 0.5)
        << "the time must be right although the device's clock is wrong";
    Clock::SetDeviceError(/*utcMilliseconds=*/90'000'000, /*bootMilliseconds=*/0);
    EXPECT_NEAR(ErrorInSeconds(service), 0, 0.5)
        << "the time must stay right when the player sets the device's clock";
  });
  port = 1;  // from here on no server answers, and the service has only its own file

  // Before each run, somebody sets the clock forward by 28 hours.
  for (const bool killed : {false, true, false}) {
    secondsPassed += 600;
    clockError += 100'000;
    Run(
        [&](auto& service) {
          EXPECT_FALSE(service.IsServerTimeAvailable());
          EXPECT_NEAR(ErrorInSeconds(service), 0, 0.5)
              << "the time must stay right when the clock was set before a restart";
        },
        killed);
  }
  // Before each run, the device is rebooted.
  for (const int uptime : {20, 50}) {  // seconds
    secondsPassed += 1000;
    SetUptime(uptime);
    Run([&](auto& service) {
      constexpr double tolerance = 2.5;  // each of the two reboots may cost a second, by rounding
      EXPECT_NEAR(ErrorInSeconds(service), 0, tolerance) << "the time must stay right after a reboot";
    });
  }
}

TEST_F(ServerTime, IsTheDevicesTimeUntilTheServerAnswersForTheFirstTime) {
  port = 1;  // where no server answers
  Run([&](auto& service) {
    EXPECT_FALSE(service.IsServerTimeAvailable());
    EXPECT_NEAR(ErrorInSeconds(service), 0, 0.5);
    const auto savedState =
        util::FileHelper::ReadEncryptedJsonFile(Engine::Files::DataFolder() + "/tpsvc.dat", password);
    // The names in the file must stay, as players have it on their devices.
    EXPECT_TRUE(
        savedState->starts_with(R"({"IsNtpSyncSuccessAtleastOnce":false,"SystemUptimeOffsetMillis":)"))
        << *savedState;
    setenv("TZ", "Asia/Tokyo", 1);  // 9 h ahead of UTC
    EXPECT_EQ(round<minutes>(service.DeviceTimeNow() - service.ServerTimeUtc()), 9h);
    unsetenv("TZ");

    SetServerPort(server.Port());  // from now on, the server answers
    EXPECT_TRUE(AwaitServerTime(service)) << "the service must ask again, 10 s after its first try";
  });
}

TEST_F(ServerTime, IsNoLongerAvailableWhenTheServerLosesItsOwnTime) {
  const Engine::UdpServer withoutTime(0, [](auto request) { return Reply(request, /*time=*/""); });
  Run([&](auto& service) {
    ASSERT_TRUE(AwaitServerTime(service));
    SetServerPort(withoutTime.Port());
    for (int i = 0; i < 20 && service.IsServerTimeAvailable(); ++i)
      world->Play(160, 1);  // until the service asks again, after 150 s. Once, except on busy machines
    EXPECT_FALSE(service.IsServerTimeAvailable());
    EXPECT_NEAR(ErrorInSeconds(service), 0, 0.5) << "the last good server time must go on";
  });
}

/// Runs in real time, because a simulation would get the server's answer at once.
TEST_F(ServerTime, ArrivesWhileTheGameIsRunning) {
  Clock::SetDeviceError(/*utcMilliseconds=*/90'000'000, /*bootMilliseconds=*/0);  // 25 h fast
  SetServerPort(port);
  Engine::World::Current().Make("Game").Add<Vexo::App>();
  Engine::StepFrame(0, /*draw=*/false);
  auto& service = TimeProviderService::Instance();
  service.Initialize();
  for (const double end = Clock::RealSeconds() + 20;
       !service.IsServerTimeAvailable() && Clock::RealSeconds() < end; usleep(1000))
    Engine::StepFrame(0.1, /*draw=*/false);  // without an answer it asks again after 10 s of game time
  EXPECT_NEAR(ErrorInSeconds(service), 0, 5);
}

/// The player has set the device's clock back by a day.
TEST(ServerTimeInTheGame, TheDailyFreeGemsFollowTheServersTimeAndNotTheDevices) {
  const Engine::UdpServer timeServer(0, [](std::string_view request) {
    constexpr std::int64_t deviceTime = Engine::Simulation::defaultDate / 1000, day = 86'400;
    return ReplyWithUtc(request, deviceTime + day);
  });
  AccountGame game;
  game.Launch();
  SetServerPort(timeServer.Port());
  ASSERT_TRUE(game.Load());
  ASSERT_TRUE(game.Until([] { return TimeProviderService::Instance().IsServerTimeAvailable(); }));

  milliseconds timeLeft;
  EXPECT_TRUE(game.User().IsDailyFreeDiamondsAllowed(timeLeft));
  game.Queue().ExecuteImmediate(std::make_shared<QIV::PlayFabGrantDailyFreeDiamondsAction>());
  ASSERT_TRUE(game.EmptyQueue());
  // The gems were granted on the server's date. The device's date is another one, and would allow them again.
  EXPECT_TRUE(game.Until([&] { return !game.User().IsDailyFreeDiamondsAllowed(timeLeft); }, 5));
}

TEST(TimeExchange, RejectsRepliesThatAreDamagedOrAnswerAnotherRequest) {
  const std::string_view time("\xe8\x00\x00\x00\x80\x00\x00\x00", 8);  // 0xe8000000 seconds and a half
  // Returns a good reply in which one byte is changed.
  const auto replyWith = [&](std::string_view request, std::size_t at, char value) {
    std::string packet = Reply(request, time);
    packet[at] = value;
    return packet;
  };
  const struct {
    const char* name;
    std::function<std::string(std::string_view request)> serve;
    std::int64_t seconds;  // -1: the reply is rejected
  } cases[] = {
      // Byte 0 says who sends the packet, and byte 1 how good the clock is. The request's time is repeated
      // from byte 24 on. The server's time begins at byte 40. Its 32-bit seconds overflow in 2036.
      {"sound", [&](auto r) { return Reply(r, time); }, 0xe8000000},
      {"after the seconds have overflowed", [&](auto r) { return replyWith(r, 40, 0x10); }, 0x110000000},
      {"zeros", [&](auto) { return std::string(48, '\0'); }, -1},
      {"short", [&](auto r) { return Reply(r, time).substr(0, 47); }, -1},
      {"from a client", [&](auto r) { return replyWith(r, 0, 0x1b); }, -1},
      {"the server refuses to answer", [&](auto r) { return replyWith(r, 1, 0); }, -1},
      {"unsynchronised server", [&](auto r) { return replyWith(r, 1, 16); }, -1},
      {"to another question", [&](auto r) { return replyWith(r, 24, static_cast<char>(r[40] + 1)); }, -1},
  };
  std::vector<std::unique_ptr<Engine::UdpServer>> servers;
  std::vector<TimeExchange> exchanges;
  for (auto& c : cases) {
    servers.push_back(std::make_unique<Engine::UdpServer>(0, c.serve));
    exchanges.emplace_back("127.0.0.1", servers.back()->Port());
  }
  for (std::size_t i = 0; i < std::size(cases); ++i) {
    auto answer = exchanges[i].Result();
    for (int again = 0; again < 20 && !answer && cases[i].seconds >= 0; ++again)  // on a busy machine
      answer = TimeExchange("127.0.0.1", servers[i]->Port()).Result();
    const bool isAccepted = cases[i].seconds >= 0;
    EXPECT_EQ(answer.has_value(), isAccepted) << cases[i].name;
    if (answer && isAccepted) {
      EXPECT_EQ(answer->millisecondsSince1900, cases[i].seconds * 1000 + 500) << cases[i].name;
    }
  }
}

// Without an answer, an exchange gives up after 0.25 s, and is done. Wait() must return long before that. On
// a busy machine, even a short wait can take longer, so the test tries it up to 20 times.
TEST(TimeExchange, WaitEndsEvenIfTheServerNeverAnswers) {
  const Engine::UdpServer silent(0, [](auto) { return std::string(); });
  bool waitEndedBeforeExchange = false;
  for (int attempt = 0; attempt < 20 && !waitEndedBeforeExchange; ++attempt) {
    const TimeExchange exchange("127.0.0.1", silent.Port());
    exchange.Wait(/*seconds=*/0.015);
    waitEndedBeforeExchange = !exchange.Done();
  }
  EXPECT_TRUE(waitEndedBeforeExchange);
}

}  // namespace
}  // namespace com::kvib::lib::time
