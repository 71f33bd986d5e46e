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
  JourneyReport Run();

 private:
  enum class Purpose {
    Play,
    SendProgress,  // until the backend has all progress, so that another device can continue
    FinishChecks,  // without mishaps, until no check waits for anything
  };
  bool IsGuestsTurn();
  void TakeTurn(Robot& nextRobot);
  int CountLevelsWon();
  void RunGame(Robot& nextRobot, Purpose nextPurpose);
  void RunWithoutWindow();
  void RunInWindow();
  bool HasMishapsInThisRun() const { return mishaps.AreEnabled() && purpose == Purpose::Play; }
  void PrepareGame();
  void SkipTimeSinceLastRun();
  void ConnectWithGame();
  void SavePictureOfNewView();
  bool BeforeFrame();
  void CheckReasonToQuit();
  void CauseMishaps();
  bool IsDone();
  bool SaveAndCheckSent();
  void FinishRun();
  void CloseGame();
  void CheckProgressWithoutPaying();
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
  player.DeviceMemory<ThriftyMode>().isOn = options.goal == "end";
  player.DeviceMemory<Handicap>() = Handicap::Of(options.player);
  if (!options.figures.empty() && !player.DeviceMemory<ThriftyMode>().isOn)
    throw std::invalid_argument("figures can only be written for the goal \"end\"");
  for (Robot* each : {&player, &guest}) {
    each->PrintNotes(options.log);
    if (mishaps.AreEnabled()) mishaps.ChoosePlayerKind(*each);
  }
}

/// Lets the player and the guest play in turns, until the player reaches the goal or a fault is found. Then
/// runs the game of each once more, to finish the checks.
JourneyReport Journey::Run() {
  while (!goalReached && report.fault.empty()) TakeTurn(IsGuestsTurn() ? guest : player);
  report.levels = CountLevelsWon();
  for (Robot* each : {&player, &guest}) {
    const bool hasPlayed = each->StartNumber() > 0;
    if (hasPlayed && report.fault.empty()) RunGame(*each, Purpose::FinishChecks);
    // Adds the screens, purchases and so on that a robot can meet, and whether this one has.
    for (const auto& [name, wasMet] : each->DeviceMemory<Coverage>().met) report.met[name] |= wasMet;
  }
  const bool playerNeverPays = player.DeviceMemory<ThriftyMode>().isOn;
  if (playerNeverPays) CheckProgressWithoutPaying();
  return report;
}

/// A guest with a second device only plays in journeys with mishaps. The player always takes the first turn.
bool Journey::IsGuestsTurn() {
  const bool hasPlayerBegun = report.starts > 0;
  return mishaps.AreEnabled() && hasPlayerBegun && mishaps.Chance(chanceOfGuestsTurn);
}

/// Counts the levels that were won in all accounts.
int Journey::CountLevelsWon() {
  int levels = 0;
  for (auto& [id, account] : accounts) {
    const int lastLevelWon = account.memories.Of<LevelsWon>().lastWinShown;
    levels += lastLevelWon;  // levels are won in order, so this is also the number of wins
  }
  return levels;
}

/// First lets the other device send all its changes to the backend, since both may play the same account.
void Journey::TakeTurn(Robot& nextRobot) {
  if (robot && robot != &nextRobot) RunGame(*robot, Purpose::SendProgress);
  if (&nextRobot == &guest) mishaps.MaybeShareAccount(guest, player);
  if (report.fault.empty()) RunGame(nextRobot, Purpose::Play);
}

/// Writes the figures that the options ask for. Fails the journey if the player has progressed too slowly
/// without paying money (see checks/ledger.h), unless mishaps have slowed the player down.
void Journey::CheckProgressWithoutPaying() {
  const Ledger& ledger = player.DeviceMemory<Ledger>();
  if (!options.figures.empty()) WriteFigures(ledger, options.player, options.figures);
  const std::string missedTargets = ledger.MissedTargets();
  if (!missedTargets.empty() && !mishaps.AreEnabled() && report.fault.empty())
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

/// Called before the first scene of each run of the game.
void Journey::PrepareGame() {
  ConnectWithGame();
  const bool hasRunBefore = report.starts > 0;
  if (hasRunBefore) SkipTimeSinceLastRun();
  ++report.starts;
  robot->PrepareForStart(report.starts);
  DeviceClock::RestoreErrors(*robot);  // the device's clock stays as wrong as it was in the last run
  if (HasMishapsInThisRun())
    mishaps.ResumeAfterStart(*robot);  // the network may still be off, or the disk full
  else
    Mishaps::EndAll();  // so that the game can send its progress and finish its checks
}

/// In a journey with mishaps, the player may stay away for days between two runs of the game.
void Journey::SkipTimeSinceLastRun() {
  const double seconds = mishaps.AreEnabled() ? mishaps.RandomPauseSeconds(*robot) : 1;
  Engine::Clock::Skip(seconds);
}

void Journey::ConnectWithGame() {
  Engine::Log::Quiet(!options.log);
  Engine::Log::OnLine().Add(Engine::Listen<&Journey::HandleLogLine>(this));
  Platform::Provided<Platform::ICrashReports>::Use(std::make_unique<CrashReportNotes>(*robot));
  if (!options.tutorials) FTUE::FTUEService::SwitchOff();
  if (!options.backend.empty()) Platform::Addresses::UseServer(options.backend);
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
  if (isQuitting) CheckReasonToQuit();
  if (isPlaying) CauseMishaps();
  const bool isOver = Simulation::Killed() || !robot->Fault().empty() || isQuitting || IsDone();
  if (isOver) {
    FinishRun();
    return false;
  }
  if (options.beforeFrame) options.beforeFrame(*robot);
  if (options.strayTaps && isPlaying) strayTaps.Update(*robot, frameSeconds);
  // In other runs, the robot only closes what is open, and starts nothing new, such as a level or a purchase.
  robot->Act(/*errands=*/isPlaying);
  return true;
}

/// Fails the journey if the game quits by itself. But a stray tap may confirm the dialog for quitting.
void Journey::CheckReasonToQuit() {
  const bool quitsByStrayTap = options.strayTaps && Sight::IsQuitDialogOpen();
  if (!quitsByStrayTap) robot->Fail("the game has ended by itself");
}

/// Lets the options' mishaps happen, which may kill the game.
void Journey::CauseMishaps() {
  if (options.killAtEachStep && robot == &player) stepKills.Update(player);
  if (!mishaps.AreEnabled() || Simulation::Killed()) return;
  mishaps.Update(*robot, frameSeconds);
  robot->RunChecks(/*seconds=*/0);  // a mishap may have changed something
}

/// Whether this run of the game has reached its purpose.
bool Journey::IsDone() {
  if (purpose == Purpose::SendProgress) return SaveAndCheckSent();
  if (purpose == Purpose::FinishChecks) return robot->AreChecksSettled();
  if (robot == &guest) return mishaps.WantsQuit() || Engine::Frame::Time() > maxSecondsOfGuestsTurn;
  goalReached = goal(player) && player.DeviceMemory<AccountPlan>().IsAtHome(player);
  return goalReached || mishaps.WantsQuit();
}

/// Makes the game save its progress, and waits until the game has sent it. Returns true when the backend has
/// all progress.
bool Journey::SaveAndCheckSent() {
  // The check of the balances only settles when the game has nothing left to send.
  const bool isSending = !robot->AreChecksSettled();
  if (isSending) return false;
  if (!saveStartedAt) {
    robot->PauseGameFor(/*seconds=*/1);  // a game that is paused saves its progress
    saveStartedAt = robot->PlayTime();
    return false;
  }
  // The game begins to send within a second after the pause. If it isn't sending later, it has finished.
  constexpr double maxSecondsUntilSending = 1;
  return robot->PlayTime() > *saveStartedAt + maxSecondsUntilSending;
}

/// Ends this run of the game, and updates the report.
void Journey::FinishRun() {
  hasEnded = true;
  if (!robot->Fault().empty()) {
    report.fault = robot->Fault() + '\n' + Sight::Describe();
    Simulation::Kill();  // so that the end of this run adds no more notes to the report
  } else if (purpose == Purpose::SendProgress) {
    robot->Note("puts the device away");
    Simulation::Kill();  // loses nothing, as the backend has all progress
  } else {
    CloseGame();
  }
  // If the disk was full, the game may have lost progress. The robot then forgets that progress, too.
  if (HasMishapsInThisRun()) mishaps.ForgetProgressAfterFullDisk(*robot);
  constexpr double millisecondsPerDay = 24 * 3600e3;
  report.days = double(Engine::Clock::TrueUtcMilliseconds() - Simulation::defaultDate) / millisecondsPerDay;
}

/// Closes the game, unless a mishap has killed it. A mishap may also kill it while it saves its progress.
void Journey::CloseGame() {
  if (!Simulation::Killed()) {
    robot->Note("closes the game");
    Engine::App::SetPaused(true);     // makes the game save its progress
    robot->RunChecks(/*seconds=*/0);  // the pause may have changed the player's progress
  }
  if (Simulation::Killed()) {
    robot->Note("mishap: killed");
    ++report.kills;
  }
}

/// A line about an error ends the journey.
void Journey::HandleLogLine(const Engine::LogLine& line) {
  if (line.kind == Engine::LogKind::Log || Simulation::Killed()) return;
  if (line.kind == Engine::LogKind::Warning || mishaps.IsExpectedError(line.text))
    return robot->Note("warning: " + line.text.substr(0, maxNoteLength));
  robot->Fail(Prefix(line.kind) + line.text + '\n' + line.stack.Text());
}
}  // namespace

JourneyReport RunJourney(const JourneyOptions& options) { return Journey(options).Run(); }

}  // namespace QIV::Debug
