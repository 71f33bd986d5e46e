// The whole game on a device of its own, from the icon on, with the packed content.
//
//   WholeGame game;
//   ASSERT_TRUE(game.Start());          // accepts the terms, and waits until loading is over
//   ASSERT_TRUE(game.Tap("Play"));
//   game.Kill();
//   game.Wait(WholeGame::day);
//   ASSERT_TRUE(game.Start());          // on the same folder
#pragma once
#include <gtest/gtest.h>

#include <functional>
#include <optional>

#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/app/tap_targets.h"
#include "engine/app/test_world.h"
#include "engine/scene/scenes.h"
#include "engine/system/clock.h"
#include "engine/system/temporary_folder.h"
#include "game/core/service_locator.h"
#include "game/events/live_events.h"
#include "game/tutorial/game_ftue_service.h"
#include "game/ui/loading_screen_progress.h"

class WholeGame : public Engine::Tracked {
 public:
  static constexpr double day = 24 * 3600;

  /// Ids and chances follow the seed.
  explicit WholeGame(std::int32_t seed = 1) : seed(seed) {}

  /// Take effect at the next launch.
  bool withTutorials = false, withChallenges = false;

  /// Ends the game that runs, and opens the first scene without running a frame: the moment for Faults,
  /// SetNetwork and settings. All profiles share the embedded services.
  void Launch(const std::string& profile = "player") {
    Quit();
    world.emplace(Engine::TestWorld::Options{home.Path(), profile, {now, seed}});
    if (!Engine::Files::Exists(BundleList()) && !checkedBundles.empty())
      Engine::Files::Write(BundleList(), checkedBundles);
    Engine::Log::OnLine().Add(Engine::Listen<&WholeGame::Logged>(this));
    if (!withTutorials) QIV::FTUE::FTUEService::SwitchOff();
    if (!withChallenges) QIV::LiveEvents::Instance().SwitchChallengesOff();
    Engine::OpenContent();
    Engine::LoadScene("PreBoot");
  }
  /// After Launch: accepts the terms if it is asked to, and plays until the loading bar has gone.
  testing::AssertionResult Load() {
    return Until([this] {
             if (CanTap("Terms/Accept")) Tap("Terms/Accept");
             return QIV::ServiceLocator::GetGameService() && !Vexo::LoadingScreenProgress::IsActive();
           })
           << "while loading";
  }
  testing::AssertionResult Start(const std::string& profile = "player") {
    Launch(profile);
    return Load();
  }

  /// Closes the game as a player does: with pause and quit.
  void Quit() {
    if (world) {
      now = Engine::Clock::TrueUtcMilliseconds();
      if (checkedBundles.empty()) checkedBundles = Engine::Files::Read(BundleList()).value_or("");
    }
    world.reset();
  }
  /// Kills the game: nothing is saved. Simulation::Kill(n) kills it later, after n more file writes.
  void Kill() {
    world->Kill();
    Quit();
  }
  /// Lets time pass while the game is closed. While it runs, use Engine::App::SimulateBackground.
  void Wait(double seconds) { now += static_cast<std::int64_t>(seconds * 1000); }

  void Step(double seconds = 1 / 60.) { Engine::StepFrame(seconds, false); }
  void Play(double seconds, double frame = 1 / 60.) {
    for (double past = 0; past < seconds - 1e-9; past += frame) Step(frame);
  }
  /// Plays until `holds`. Fails after so many seconds of game time, and says what could be tapped.
  testing::AssertionResult Until(const std::function<bool()>& holds, double seconds = 60) {
    for (double past = 0; !holds(); past += 1 / 60.) {
      if (past >= seconds) return Failure();
      Step();
    }
    return testing::AssertionSuccess();
  }

  /// Names as in engine/app/tap_targets.h: "Play", "SettingsUI/Close".
  static bool CanTap(std::string_view name) { return Engine::TapTargets::Find(name).has_value(); }
  /// Waits until the target stands still and a finger reaches it, and taps it.
  testing::AssertionResult Tap(std::string_view name, double seconds = 20) {
    std::optional<Engine::TapTarget> target;
    auto found = Until(
        [&] {
          const auto before = std::exchange(target, Engine::TapTargets::Find(name));
          return target && before && glm::distance(target->pixel, before->pixel) < 1;
        },
        seconds);
    if (!found) return found << "while waiting for " << name;
    Engine::TapTargets::Tap(target->pixel);
    Step(), Step();
    return found;
  }

  /// Returns the profile's folder, even while the game is closed.
  std::string Folder(const std::string& profile = "player") const { return home.Path() + '/' + profile; }
  const std::string& Home() const { return home.Path(); }
  /// Returns the errors and exceptions in the log, over all starts.
  const std::vector<std::string>& Errors() const { return errors; }

 private:
  void Logged(const Engine::LogLine& line) {
    const bool error = line.kind != Engine::LogKind::Log && line.kind != Engine::LogKind::Warning;
    if (error && !Engine::Simulation::Killed()) errors.push_back(line.text);
  }
  static std::string BundleList() { return Engine::Files::DataFolder() + "/known_bundles.txt"; }
  static testing::AssertionResult Failure() {
    auto failure = testing::AssertionFailure() << "timed out; a tap can reach:\n";
    for (const auto& target : Engine::TapTargets::All()) failure << "  " << target.path << '\n';
    return failure;
  }

  /// The bundle list, which only the first game checks: the hashes take a tenth of all tests' time.
  inline static std::string checkedBundles;
  const std::int32_t seed;
  std::int64_t now = Engine::Simulation::defaultDate;
  std::vector<std::string> errors;
  Engine::TemporaryFolder home;
  std::optional<Engine::TestWorld> world;
};
