#include "game/debug/journey/journey.h"

#include <filesystem>

#include "engine/app/app.h"
#include "engine/app/content.h"
#include "engine/app/run.h"
#include "engine/app/script_commands.h"
#include "engine/app/step_frame.h"
#include "engine/app/test_world.h"
#include "engine/render/graphics.h"
#include "engine/render/screen.h"
#include "engine/scene/frame.h"
#include "engine/scene/scenes.h"
#include "engine/system/clock.h"
#include "engine/system/files.h"
#include "engine/system/log_file.h"
#include "engine/system/temporary_folder.h"
#include "game/debug/journey/account_plan.h"
#include "game/debug/journey/checks/coverage.h"
#include "game/debug/journey/checks/levels_won.h"
#include "game/debug/journey/device_clock.h"
#include "game/debug/journey/ledger_figures.h"
#include "game/debug/journey/mishaps.h"
#include "game/debug/journey/rule.h"
#include "game/debug/journey/step_kills.h"
#include "game/debug/journey/stray_taps.h"
#include "game/debug/journey/thrift.h"
#include "game/debug/robot_player.h"
#include "game/tutorial/game_ftue_service.h"
#include "platform/addresses.h"
#include "platform/crash_reports.h"

namespace QIV::Debug {

using Engine::Simulation;

namespace {
constexpr const char* firstScene = "PreBoot";
constexpr double frameLengths[] = {1 / 60., 1 / 30., 1 / 30., 1 / 20.};  // the seed picks one
constexpr std::size_t longestNote = 200;
constexpr float chanceOfGuestsTurn = 0.15f;
constexpr double longestGuestsTurn = 150;  // seconds

/// Writes the game's crash reports into the robot's notes. A report doesn't fail the journey, as the game
/// also sends reports of failed network requests.
class CrashReportNotes : public Platform::ICrashReports {
 public:
  explicit CrashReportNotes(Robot& robot) : robot(robot) {}
  void Send(std::string_view name, std::string_view reason, const Engine::Stack&) override {
    const std::string line = "crash report: " + std::string(name) + ": " + std::string(reason);
    Engine::Log::Info(line);  // so that checks/secrets.cpp looks for secrets in it
    if (!Simulation::Killed()) robot.Note(line.substr(0, longestNote));
  }

 private:
  Robot& robot;
};

class Journey : public Engine::Tracked {
 public:
  explicit Journey(const JourneyOptions& options);
  JourneyReport Make();

 private:
  enum class Purpose { Play, LayAside, Settle };
  void TakeTurn(Robot& whose);
  void RunGame(Robot& whose, Purpose purpose);
  void RunUnseen();
  void RunInWindow();
  void GameStarts();
  /// Returns false when this run of the game is over.
  bool BeforeFrame();
  bool IsDone();
  bool IsLaidAside();
  void GameEnds();
  void CloseLedger();
  void Logged(const Engine::LogLine& line);

  const JourneyOptions& options;
  const std::function<bool(Robot&)> goal;
  const double frame;
  const Engine::TemporaryFolder home;
  KnownAccounts accounts;
  Robot player, guest;
  Mishaps mishaps;
  StrayTaps strayTaps;
  StepKills stepKills;
  JourneyReport report;
  bool goalReached = false;

  // About the latest run of the game.
  Robot* robot = nullptr;
  Purpose purpose = Purpose::Play;
  bool ended = false;
  std::optional<double> savedAt;  // Robot::Time when the game was paused to make it save
};

Journey::Journey(const JourneyOptions& options)
    : options(options),
      goal(Goal::Parse(options.goal)),
      frame(frameLengths[static_cast<std::uint32_t>(options.seed) % std::size(frameLengths)]),
      player("player", options.seed, accounts),
      guest("guest", ~options.seed, accounts),
      mishaps(options.seed ^ 0x5bd1e995, options.mishaps) {
  if (!options.shots.empty()) std::filesystem::create_directories(options.shots);
  player.Memory<Thrift>().on = options.goal == "end";
  player.Memory<Handicap>() = Handicap::Of(options.player);
  if (!options.figures.empty() && !player.Memory<Thrift>().on)
    throw std::invalid_argument("figures can only be written for the goal \"end\"");
  for (Robot* each : {&player, &guest}) {
    each->Echo(options.log);
    if (mishaps.Any()) mishaps.Meets(*each);
  }
}

JourneyReport Journey::Make() {
  while (!goalReached && report.fault.empty()) {
    const bool guestsTurn = report.starts > 0 && mishaps.Any() && mishaps.Chance(chanceOfGuestsTurn);
    TakeTurn(guestsTurn ? guest : player);
  }
  for (auto& [id, account] : accounts) report.levels += account.memories.Of<LevelsWon>().shown;
  for (Robot* each : {&player, &guest}) {
    if (each->Starts() > 0 && report.fault.empty()) RunGame(*each, Purpose::Settle);
    for (const auto& [name, met] : each->Memory<Coverage>().met) report.met[name] |= met;
  }
  if (player.Memory<Thrift>().on) CloseLedger();
  return report;
}

/// First lets the other device send all its changes to the backend, since both may play the same account.
void Journey::TakeTurn(Robot& whose) {
  if (robot && robot != &whose) RunGame(*robot, Purpose::LayAside);
  if (&whose == &guest) mishaps.TakesTurn(guest, player);
  if (report.fault.empty()) RunGame(whose, Purpose::Play);
}

/// Checks that the player has progressed fast enough without paying money (see checks/ledger.h). Skips this
/// after mishaps, as they slow the player down.
void Journey::CloseLedger() {
  const Ledger& ledger = player.Memory<Ledger>();
  if (!options.figures.empty()) WriteFigures(ledger, options.player, options.figures);
  if (const std::string broken = ledger.BrokenPromises();
      !broken.empty() && !mishaps.Any() && report.fault.empty())
    report.fault = "seed " + std::to_string(options.seed) + ": the player who never pays\n" + broken;
}

void Journey::RunGame(Robot& whose, Purpose why) {
  robot = &whose;
  purpose = why;
  ended = false;
  savedAt.reset();
  if (options.watch)
    RunInWindow();
  else
    RunUnseen();
  // Also report a fault that was found while the game quit.
  if (report.fault.empty() && !robot->Fault().empty()) report.fault = robot->Fault() + '\n';
  if (!report.fault.empty())
    report.fault = "seed " + std::to_string(options.seed) + ", profile " + robot->Profile() + ", start " +
                   std::to_string(robot->Starts()) + ": " + report.fault + robot->LastNotes();
}

void Journey::RunUnseen() {
  const Engine::TestWorld world({.home = home.Path(),
                                 .profile = robot->Profile(),
                                 .simulation = {.seed = options.seed + report.starts}});
  Engine::KeepLog(Engine::Files::DataFolder() + "/log.txt");
  std::optional<Engine::OffscreenGraphics> graphics;
  if (!options.shots.empty()) {
    graphics.emplace(options.width, options.height);
    Engine::Screen::SetSafeArea({0, 0, float(options.width), float(options.height - options.notch)});
  }
  Engine::OpenContent();
  GameStarts();
  Engine::LoadScene(firstScene);
  while (BeforeFrame()) Engine::StepFrame(frame, /*draw=*/false);
}

void Journey::RunInWindow() {
  const std::string seed = std::to_string(options.seed + report.starts);
  char length[32];
  std::snprintf(length, sizeof length, "%.17g", frame);
  const char* words[] = {
      "journey", "--data", home.Path().c_str(), "--profile", robot->Profile().c_str(), "--seed", seed.c_str(),
      "--dt",    length};
  const auto beforeFrame = [this] {
    Engine::App::SetFrameRate(static_cast<int>(std::lround(1 / frame)));
    if (!BeforeFrame()) Engine::App::Quit();
  };
  Engine::Run({.name = "Pufflewick",
               .icon = "start/icon",
               .firstScene = firstScene,
               .beforeFirstScene = [this] { GameStarts(); },
               .beforeFrame = beforeFrame},
              std::size(words), words);
  if (!ended) robot->Fail("the window was closed, or could not be opened");
}

void Journey::GameStarts() {
  Engine::Log::Quiet(!options.log);
  Engine::Log::OnLine().Add(Engine::Listen<&Journey::Logged>(this));
  Platform::Provided<Platform::ICrashReports>::Use(std::make_unique<CrashReportNotes>(*robot));
  if (!options.tutorials) FTUE::FTUEService::SwitchOff();
  if (!options.backend.empty()) Platform::Addresses::UseServer(options.backend);
  if (report.starts++ > 0) Engine::Clock::Skip(mishaps.Any() ? mishaps.SecondsAway(*robot) : 1);
  robot->GameStarts(report.starts);
  DeviceClock::GameStarts(*robot);
  if (mishaps.Any() && purpose == Purpose::Play)
    mishaps.GameStarts(*robot);
  else
    Mishaps::EndAll();
}

bool Journey::BeforeFrame() {
  robot->RunChecks(double(Engine::Frame::UnscaledDelta()));
  if (const auto view = robot->TakeNewView(); view && robot == &player && !options.shots.empty())
    if (!Simulation::Killed()) Engine::WriteShot(options.shots + '/' + *view + ".png");
  const bool quits = Engine::App::AskedToQuit();
  if (quits && !(options.strayTaps && Sight::AsksWhetherToQuit()))
    robot->Fail("the game has ended by itself");
  if (options.killAtEachStep && robot == &player && purpose == Purpose::Play) stepKills.Step(player);
  if (mishaps.Any() && purpose == Purpose::Play && !Simulation::Killed()) {
    mishaps.Step(*robot, frame);
    robot->RunChecks(0);  // a mishap may have changed something
  }
  if (Simulation::Killed() || !robot->Fault().empty() || quits || IsDone()) {
    GameEnds();
    return false;
  }
  if (options.beforeFrame) options.beforeFrame(*robot);
  if (options.strayTaps && purpose == Purpose::Play) strayTaps.Step(*robot, frame);
  robot->Act(/*errands=*/purpose == Purpose::Play);
  return true;
}

bool Journey::IsDone() {
  if (purpose == Purpose::LayAside) return IsLaidAside();
  if (purpose == Purpose::Settle) return robot->ChecksAreSettled();
  if (robot == &guest) return mishaps.WantsQuit() || Engine::Frame::Time() > longestGuestsTurn;
  goalReached = goal(player) && player.Memory<AccountPlan>().IsHome(player);
  return goalReached || (mishaps.Any() && mishaps.WantsQuit());
}

/// Pauses the game once, so that it saves. Returns true when the backend has the save.
bool Journey::IsLaidAside() {
  constexpr double secondsUntilSaveIsQueued = 1;
  if (!robot->ChecksAreSettled()) return false;
  if (!savedAt) {
    robot->GoAway(1);
    savedAt = robot->Time();
  }
  return robot->Time() > *savedAt + secondsUntilSaveIsQueued;
}

void Journey::GameEnds() {
  ended = true;
  if (!robot->Fault().empty()) {
    report.fault = robot->Fault() + '\n' + Sight::Describe();
    Simulation::Kill();  // so that the end of this run adds no more notes to the report
  } else if (purpose == Purpose::LayAside) {
    robot->Note("puts the device away");
    Simulation::Kill();
  } else if (!Simulation::Killed()) {
    robot->Note("closes the game");
    Engine::App::SetPaused(true);
    robot->RunChecks(0);
  }
  if (Simulation::Killed() && purpose != Purpose::LayAside && report.fault.empty()) {
    robot->Note("mishap: killed");
    ++report.kills;
  }
  if (mishaps.Any() && purpose == Purpose::Play) mishaps.GameEnds(*robot);
  report.days = double(Engine::Clock::TrueUtcMilliseconds() - Simulation::defaultDate) / (24 * 3600e3);
}

void Journey::Logged(const Engine::LogLine& line) {
  if (line.kind == Engine::LogKind::Log || Simulation::Killed()) return;
  if (line.kind == Engine::LogKind::Warning || mishaps.Explains(line.text))
    return robot->Note("warning: " + line.text.substr(0, longestNote));
  robot->Fail(Prefix(line.kind) + line.text + '\n' + line.stack.Text());
}
}  // namespace

JourneyReport MakeJourney(const JourneyOptions& options) { return Journey(options).Make(); }

}  // namespace QIV::Debug
