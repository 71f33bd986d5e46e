// Measures how long a frame waits for the disk while the game saves coins, a building and a won level. The
// game runs in real time, as a Simulation would skip the flushes. Each flush takes at least 25 ms, as on a
// slow disk.
#include <sys/syscall.h>
#include <unistd.h>

#include <atomic>
#include <ctime>
#include <fstream>
#include <thread>

#include "bench/bench.h"
#include "engine/app/app.h"
#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/app/tap_targets.h"
#include "engine/scene/scenes.h"
#include "game/core/service_locator.h"
#include "game/core/time/time_provider_service.h"
#include "game/events/live_events.h"
#include "game/gameplay/contracts/i_gameplay_service.h"
#include "game/player/islands/island_upgrade_service.h"
#include "game/player/user_service/user_service.h"
#include "game/tutorial/game_ftue_service.h"
#include "game/ui/loading_screen.h"
#include "platform/service_settings.h"

namespace {
std::atomic<bool> flushesAreSlow = false;
std::atomic<int> slowFlushes = 0;
}  // namespace

/// Replaces the function of the C library.
extern "C" int fsync(int file) {
  const auto end = std::chrono::steady_clock::now() + std::chrono::milliseconds(25);
  const int result = static_cast<int>(syscall(SYS_fsync, file));
  if (flushesAreSlow) {
    std::this_thread::sleep_until(end);
    ++slowFlushes;
  }
  return result;
}

namespace SavingFigures {

namespace {

using QIV::IslandUpgradeService;
using QIV::ServiceLocator;
using QIV::Backend::UserService;

constexpr double secondsPerFrame = 1 / 60.;
constexpr std::chrono::milliseconds pauseAfterFrame(
    4);  // pause after each frame, instead of 16 ms at normal speed

/// Measures how long this thread sleeps. Waiting for a processor that other programs use doesn't count.
class SleepMeter {
 public:
  double Milliseconds() const { return Now() - Awake() - asleepBefore; }

 private:
  static double Now() {
    const std::chrono::duration<double, std::milli> now = std::chrono::steady_clock::now().time_since_epoch();
    return now.count();
  }
  static double Awake() {
    timespec cpuTime{};
    clock_gettime(CLOCK_THREAD_CPUTIME_ID, &cpuTime);
    double ran = 0, waitedForProcessor = 0;  // in nanoseconds, like tv_nsec
    std::ifstream("/proc/thread-self/schedstat") >> ran >> waitedForProcessor;
    return double(cpuTime.tv_sec) * 1e3 + (double(cpuTime.tv_nsec) + waitedForProcessor) / 1e6;
  }
  double asleepBefore = Now() - Awake();  // this difference only grows while the thread sleeps
};

class Game {
 public:
  Game() {
    using com::kvib::lib::time::TimeProviderService;
    // Don't ask a time server on the internet.
    Platform::ServiceSettings::Set(TimeProviderService::hostSetting, "127.0.0.1");
    Engine::OpenContent();
    QIV::FTUE::FTUEService::SwitchOff();
    QIV::LiveEvents::Instance().SwitchChallengesOff();
    Engine::LoadScene("PreBoot");
    PlayUntil([] {
      if (const auto accept = Engine::TapTargets::Find("Terms/Accept"))
        Engine::TapTargets::Tap(accept->pixel);
      return ServiceLocator::GetMetagameService() && !Vexo::LoadingScreen::IsActive();
    });
    Play(3);
  }
  ~Game() { Engine::App::End(); }

  void EarnCoins() {
    Step([] { UserService::Instance().AddCoins(1000); });
    Play(1);
  }
  void BuildUpgrade() {
    Step([] {
      IslandUpgradeService& upgrades = IslandUpgradeService::Instance();
      for (const auto& major : upgrades.GetIslandUpgradeData()->Major)
        if (upgrades.IsUpgradeAvailable(major.Id, /*isMajor=*/true))
          return upgrades.UnlockUpgrade(major.Id, /*isMajor=*/true);
      throw std::runtime_error("no upgrade is available");
    });
    Play(1);
  }
  void WinLevelAndReturn() {
    QIV::IGameService& game = *ServiceLocator::GetGameService();
    const int level = UserService::Instance().CurrentLevel;
    game.StartGameplay({}, {}, QIV::Gameplay::GameplayMode::Standard);
    PlayUntil([&] {
      using States = QIV::Gameplay::IGameplayService::States;
      return game.Gameplay()->State() == States::Playing && !Vexo::LoadingScreen::IsActive();
    });
    Play(1);
    Step([&] { game.Gameplay()->InstantWin(); });
    PlayUntil([&] { return UserService::Instance().CurrentLevel > level; });
    Play(1);
    game.StartMetagame(/*levelWon=*/true);
    PlayUntil([] { return Vexo::LoadingScreen::IsActive(); });
    PlayUntil([] { return !Vexo::LoadingScreen::IsActive(); });
    Play(1);
  }
  /// Returns the most milliseconds that a frame has slept since the last call.
  double LongestSleepSinceLastCall() { return std::exchange(longestSleep, 0); }

 private:
  void Step(const std::function<void()>& playersAction = [] {}) {
    const SleepMeter sleep;
    playersAction();
    Engine::StepFrame(secondsPerFrame, /*draw=*/false);
    longestSleep = std::max(longestSleep, sleep.Milliseconds());
    std::this_thread::sleep_for(pauseAfterFrame);
  }
  void Play(double seconds) {
    for (double played = 0; played < seconds; played += secondsPerFrame) Step();
  }
  void PlayUntil(const std::function<bool()>& condition) {
    for (int frames = 0; !condition(); ++frames) {
      if (frames > 3600) throw std::runtime_error("the game is stuck");
      Step();
    }
  }

  double longestSleep = 0;
};

/// Returns the most milliseconds that a frame waits for the disk while the game saves. Takes the median of
/// three rounds, as another program that uses the disk may disturb one of them.
double MillisecondsOfLongestWait() {
  setenv("TMPDIR", "/var/tmp", /*overwrite=*/1);  // on a disk, while /tmp may be in memory
  Game game;
  game.LongestSleepSinceLastCall();  // forgets how long frames slept while the game started
  flushesAreSlow = true;             // from now on, fsync() above takes at least 25 ms, as on a slow disk
  std::array<double, 3> longestSleeps{};
  for (double& longestOfRound : longestSleeps) {
    game.EarnCoins();
    game.BuildUpgrade();
    game.WinLevelAndReturn();
    longestOfRound = game.LongestSleepSinceLastCall();
    const int flushesInRound = slowFlushes.exchange(0);  // counted by fsync()
    if (flushesInRound < 10) throw std::runtime_error("the game has written fewer than 10 files to the disk");
  }
  std::ranges::sort(longestSleeps);
  return longestSleeps[1];
}

const Bench::Figure wait("saving: longest wait of a frame for the disk", "ms", Bench::AtMost(2),
                         MillisecondsOfLongestWait, Bench::Process::Own);

}  // namespace

}  // namespace SavingFigures
