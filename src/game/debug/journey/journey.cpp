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
constexpr std::size_t maxNoteLength = 200;
constexpr float chanceOfGuestsTurn = 0.15f;
constexpr double maxSecondsOfGuestsTurn = 150;  // seconds

/// Writes the game's crash reports into the robot's notes. A report doesn't fail the journey, as the game
/// also sends reports of failed network requests.
class CrashReportNotes : public Platform::ICrashReports {
 public:
  explicit CrashReportNotes(Robot& robot) : robot(robot) {}
  void Send(std::string_view name, std::string_view reason, const Engine::Stack&) override {
    const std::string line = "crash report: " + std::string(name) + ": " + std::string(reason);
    Engine::Log::Info(line);  // so that checks/secrets.cpp looks for secrets in it
    if (!Simulation::Killed()) robot.Note(line.substr(0, maxNoteLength));
  }

 private:
  Robot& robot;
};

class Journey : public Engine::Tracked {
 public:
  explicit Journey(const JourneyOptions& options);
  JourneyReport Make();

 private:
  enum class Purpose {
    Play,
    SendProgress,  // until the backend has all progress, so that another device can continue
    FinishChecks,  // without mishaps, until no check waits for anything
  };
  void TakeTurn(Robot& nextRobot);
  void RunGame(Robot& nextRobot, Purpose nextPurpose);
  void RunWithoutWindow();
  void RunInWindow();
  void PrepareGame();
  void SavePictureOfNewView();
  bool BeforeFrame();
  bool IsDone();
  bool SaveAndCheckSent();
  void FinishRun();
  void ReportLedger();
  void HandleLogLine(const Engine::LogLine& line);

  const JourneyOptions& options;
  const std::function<bool(Robot&)> goal;
  const double frameSeconds;
  const Engine::TemporaryFolder home;
  KnownAccounts accounts;
  Robot player, guest;  // the guest has a second device, and sometimes plays a turn
  Mishaps mishaps;
  StrayTaps strayTaps;
  StepKills stepKills;
  JourneyReport report;
  bool goalReached = false;

  // About the latest run of the game.
  Robot* robot = nullptr;
  Purpose purpose = Purpose::Play;
  bool hasEnded = false;
  std::optional<double> saveStartedAt;  // Robot::PlayTime when the game was paused to make it save
};

Journey::Journey(const JourneyOptions& options)
    : options(options),
      goal(Goal::Parse(options.goal)),
      frameSeconds(frameLengths[static_cast<std::uint32_t>(options.seed) % std::size(frameLengths)]),
      player("player", options.seed, accounts),
      guest("guest", ~options.seed, accounts),
      mishaps(options.seed ^ 0x5bd1e995, options.mishaps) {
  if (!options.shots.empty()) std::filesystem::create_directories(options.shots);
  player.Memory<Thrift>().on = options.goal == "end";
  player.Memory<Handicap>() = Handicap::Of(options.player);
  if (!options.figures.empty() && !player.Memory<Thrift>().on)
    throw std::invalid_argument("figures can only be written for the goal \"end\"");
  for (Robot* each : {&player, &guest}) {
    each->PrintNotes(options.log);
    if (mishaps.Any()) mishaps.ChoosePlayerKind(*each);
  }
}

/// Lets the player and the guest play in turns, until the player reaches the goal or a fault is found. Then
/// runs the game of each once more, to finish the checks.
JourneyReport Journey::Make() {
  while (!goalReached && report.fault.empty()) {
    const bool isGuestsTurn = report.starts > 0 && mishaps.Any() && mishaps.Chance(chanceOfGuestsTurn);
    TakeTurn(isGuestsTurn ? guest : player);
  }
  // Levels are won in order, so the last one shown as won is also the number of wins.
  for (auto& [id, account] : accounts) report.levels += account.memories.Of<LevelsWon>().shown;
  for (Robot* each : {&player, &guest}) {
    if (each->StartNumber() > 0 && report.fault.empty()) RunGame(*each, Purpose::FinishChecks);
    for (const auto& [name, met] : each->Memory<Coverage>().met) report.met[name] |= met;
  }
  if (player.Memory<Thrift>().on) ReportLedger();  // for a player who never pays money
  return report;
}

/// First lets the other device send all its changes to the backend, since both may play the same account.
void Journey::TakeTurn(Robot& nextRobot) {
  if (robot && robot != &nextRobot) RunGame(*robot, Purpose::SendProgress);
  if (&nextRobot == &guest) mishaps.MaybeShareAccount(guest, player);
  if (report.fault.empty()) RunGame(nextRobot, Purpose::Play);
}

/// Checks that the player has progressed fast enough without paying money (see checks/ledger.h). Skips this
/// after mishaps, as they slow the player down.
void Journey::ReportLedger() {
  const Ledger& ledger = player.Memory<Ledger>();
  if (!options.figures.empty()) WriteFigures(ledger, options.player, options.figures);
  const std::string missedTargets = ledger.MissedTargets();
  if (!missedTargets.empty() && !mishaps.Any() && report.fault.empty())
    report.fault = "seed " + std::to_string(options.seed) + ": the player who never pays\n" + missedTargets;
}

/// Runs the game once, until its purpose is reached, a mishap ends the game, or a fault is found.
void Journey::RunGame(Robot& nextRobot, Purpose nextPurpose) {
  robot = &nextRobot;
  purpose = nextPurpose;
  hasEnded = false;
  saveStartedAt.reset();
  if (options.watch)
    RunInWindow();
  else
    RunWithoutWindow();
  // Also report a fault that was found while the game quit.
  if (report.fault.empty() && !robot->Fault().empty()) report.fault = robot->Fault() + '\n';
  if (!report.fault.empty())
    report.fault = "seed " + std::to_string(options.seed) + ", profile " + robot->Profile() + ", start " +
                   std::to_string(robot->StartNumber()) + ": " + report.fault + robot->LastNotes();
}

/// Runs the game as fast as possible, without drawing its frames. If the options ask for pictures,
/// SavePictureOfNewView draws the frames that it saves.
void Journey::RunWithoutWindow() {
  const Engine::TestWorld world({.home = home.Path(),
                                 .profile = robot->Profile(),
                                 .simulation = {.seed = options.seed + report.starts}});
  Engine::StartLogFile(Engine::Files::DataFolder() + "/log.txt");
  std::optional<Engine::OffscreenGraphics> graphics;
  if (!options.shots.empty()) {
    graphics.emplace(options.width, options.height);
    Engine::Screen::SetSafeArea({0, 0, float(options.width), float(options.height - options.notch)});
  }
  Engine::OpenContent();
  PrepareGame();
  Engine::LoadScene(firstScene);
  while (BeforeFrame()) Engine::StepFrame(frameSeconds, /*draw=*/false);
}

void Journey::RunInWindow() {
  const std::string seed = std::to_string(options.seed + report.starts);
  char exactSeconds[32];  // std::to_string would round, and lead to another journey than without a window
  std::snprintf(exactSeconds, sizeof exactSeconds, "%.17g", frameSeconds);
  const char* arguments[] = {
      "journey",    "--data", home.Path().c_str(), "--profile", robot->Profile().c_str(), "--seed",
      seed.c_str(), "--dt",   exactSeconds};
  const auto beforeFrame = [this] {
    Engine::App::SetFrameRate(static_cast<int>(std::lround(1 / frameSeconds)));
    if (!BeforeFrame()) Engine::App::Quit();
  };
  Engine::Run({.name = "Pufflewick",
               .icon = "start/icon",
               .firstScene = firstScene,
               .beforeFirstScene = [this] { PrepareGame(); },
               .beforeFrame = beforeFrame},
              std::size(arguments), arguments);
  if (!hasEnded) robot->Fail("the window was closed, or could not be opened");
}

/// Connects a new run of the game with the robot, the device's clock and the mishaps, before its first scene.
void Journey::PrepareGame() {
  Engine::Log::Quiet(!options.log);
  Engine::Log::OnLine().Add(Engine::Listen<&Journey::HandleLogLine>(this));
  Platform::Provided<Platform::ICrashReports>::Use(std::make_unique<CrashReportNotes>(*robot));
  if (!options.tutorials) FTUE::FTUEService::SwitchOff();
  if (!options.backend.empty()) Platform::Addresses::UseServer(options.backend);
  // Some time has passed since the last run.
  if (report.starts > 0) Engine::Clock::Skip(mishaps.Any() ? mishaps.RandomPauseSeconds(*robot) : 1);
  ++report.starts;
  robot->PrepareForStart(report.starts);
  DeviceClock::RestoreErrors(*robot);
  if (mishaps.Any() && purpose == Purpose::Play)
    mishaps.ResumeAfterStart(*robot);
  else
    Mishaps::EndAll();
}

void Journey::SavePictureOfNewView() {
  const std::optional<std::string> view = robot->TakeNewView();
  if (view && robot == &player && !options.shots.empty() && !Simulation::Killed())
    Engine::WriteScreenshot(options.shots + '/' + *view + ".png");
}

/// Runs the checks, then mishaps, and then lets the robot act. Returns false when this run of the game is
/// over.
bool Journey::BeforeFrame() {
  const bool isPlaying = purpose == Purpose::Play;
  robot->RunChecks(double(Engine::Frame::UnscaledDelta()));
  SavePictureOfNewView();
  const bool isQuitting = Engine::App::AskedToQuit();
  // A stray tap may confirm the dialog that asks whether to quit.
  const bool quitsByStrayTap = isQuitting && options.strayTaps && Sight::IsQuitDialogOpen();
  if (isQuitting && !quitsByStrayTap) robot->Fail("the game has ended by itself");
  if (options.killAtEachStep && robot == &player && isPlaying) stepKills.Update(player);
  if (mishaps.Any() && isPlaying && !Simulation::Killed()) {
    mishaps.Update(*robot, frameSeconds);
    robot->RunChecks(/*seconds=*/0);  // a mishap may have changed something
  }
  if (Simulation::Killed() || !robot->Fault().empty() || isQuitting || IsDone()) {
    FinishRun();
    return false;
  }
  if (options.beforeFrame) options.beforeFrame(*robot);
  if (options.strayTaps && isPlaying) strayTaps.Update(*robot, frameSeconds);
  // Runs that only finish checks or send progress start nothing new.
  robot->Act(/*errands=*/isPlaying);
  return true;
}

/// Whether this run of the game has reached its purpose.
bool Journey::IsDone() {
  if (purpose == Purpose::SendProgress) return SaveAndCheckSent();
  if (purpose == Purpose::FinishChecks) return robot->AreChecksSettled();
  if (robot == &guest) return mishaps.WantsQuit() || Engine::Frame::Time() > maxSecondsOfGuestsTurn;
  goalReached = goal(player) && player.Memory<AccountPlan>().IsAtHome(player);
  return goalReached || (mishaps.Any() && mishaps.WantsQuit());
}

/// Pauses the game once, so that it saves its progress. Returns true when the backend has all of it.
bool Journey::SaveAndCheckSent() {
  constexpr double secondsUntilSaveIsQueued = 1;
  if (!robot->AreChecksSettled()) return false;  // the game may still be sending to the backend
  if (!saveStartedAt) {
    robot->PauseGameFor(/*seconds=*/1);
    saveStartedAt = robot->PlayTime();
  }
  // The checks only settle when the queue is empty. So after this time, the save was sent.
  return robot->PlayTime() > *saveStartedAt + secondsUntilSaveIsQueued;
}

/// Closes the game, unless it was killed, and updates the report.
void Journey::FinishRun() {
  hasEnded = true;
  if (!robot->Fault().empty()) {
    report.fault = robot->Fault() + '\n' + Sight::Describe();
    Simulation::Kill();  // so that the end of this run adds no more notes to the report
  } else if (purpose == Purpose::SendProgress) {
    robot->Note("puts the device away");
    Simulation::Kill();  // loses nothing, as the backend has all progress
  } else if (!Simulation::Killed()) {
    robot->Note("closes the game");
    Engine::App::SetPaused(true);  // makes the game save its progress
    robot->RunChecks(/*seconds=*/0);
  }
  // The kills above only end the run, so they don't count as mishaps.
  const bool wasKilledByMishap =
      Simulation::Killed() && purpose != Purpose::SendProgress && report.fault.empty();
  if (wasKilledByMishap) {
    robot->Note("mishap: killed");
    ++report.kills;
  }
  if (mishaps.Any() && purpose == Purpose::Play) mishaps.ForgetProgressAfterFullDisk(*robot);
  constexpr double millisecondsPerDay = 24 * 3600e3;
  report.days = double(Engine::Clock::TrueUtcMilliseconds() - Simulation::defaultDate) / millisecondsPerDay;
}

/// A line about an error ends the journey.
void Journey::HandleLogLine(const Engine::LogLine& line) {
  if (line.kind == Engine::LogKind::Log || Simulation::Killed()) return;
  if (line.kind == Engine::LogKind::Warning || mishaps.IsExpectedError(line.text))
    return robot->Note("warning: " + line.text.substr(0, maxNoteLength));
  robot->Fail(Prefix(line.kind) + line.text + '\n' + line.stack.Text());
}
}  // namespace

JourneyReport MakeJourney(const JourneyOptions& options) { return Journey(options).Make(); }

}  // namespace QIV::Debug
