#include "engine/app/run.h"

#include <fcntl.h>
#include <unistd.h>

#include <csignal>
#include <cstdio>
#include <optional>

#include "engine/app/app.h"
#include "engine/app/content.h"
#include "engine/app/pace.h"
#include "engine/app/reload.h"
#include "engine/app/script_commands.h"
#include "engine/app/step_frame.h"
#include "engine/app/window.h"
#include "engine/assets/bundle.h"
#include "engine/audio/audio.h"
#include "engine/base/random.h"
#include "engine/base/state.h"
#include "engine/input/input_script.h"
#include "engine/render/camera.h"
#include "engine/render/screen.h"
#include "engine/render/sprite.h"
#include "engine/render/stage.h"
#include "engine/scene/scenes.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"
#include "engine/system/clock.h"
#include "engine/system/files.h"
#include "engine/system/log_file.h"
#include "engine/system/simulation.h"

namespace Engine {

namespace {

constexpr int restartExitCode = -1;  // App::Quit(restartExitCode) restarts the game

volatile std::sig_atomic_t endSignalled = 0;  // 1 after SIGINT or SIGTERM

void EndAfterSignal(int signal) {
  endSignalled = 1;
  std::signal(signal, SIG_DFL);  // a second signal ends a program that hangs
}

/// Connects closed standard streams to /dev/null. Otherwise the log would be written into the next file or
/// connection that the program opens.
void OpenStandardStreams() {
  int descriptor;
  do descriptor = open("/dev/null", O_RDWR);
  while (descriptor >= 0 && descriptor <= STDERR_FILENO);
  close(descriptor);
}

struct Options {
  bool headless = false, offscreen = false, debug = false;
  int frames = 0;             // 0: until the player quits
  int seed = -1;              // below 0: different in each run
  int width = 0, height = 0;  // 0: chosen by the engine
  double frameLength = 0;     // 0: measured, or without a window 1 / App::FrameRate()
  std::string profile, data, script, record, shot, check;
  std::string shownAlone;  // path of the only template or scene to show; empty: runs the whole program

  std::vector<Option> List();
  bool Windowed() const { return !headless && !offscreen; }
};

std::vector<Option> Options::List() {
  auto readSize = [this](const std::string& text) {
    if (std::sscanf(text.c_str(), "%dx%d", &width, &height) != 2 || width < 1 || height < 1)
      throw std::invalid_argument("expected a width and height such as 1080x1920, got \"" + text + '"');
  };
  return {
      MakeOption("--profile", "NAME", "plays as another player, whose saved files are separate", profile),
      MakeOption("--data", "FOLDER", "saves the files of all players in this folder", data),
      {"--size", "1080x1920", "width and height of the picture in pixels", readSize},
      MakeOption("--show", "PATH", "shows only this template or scene", shownAlone),
      MakeOption("--shot", "FILE.png", "saves a picture after 90 frames, or after --frames. Opens no window",
                 shot),
      MakeOption("--offscreen", "draws without a window, as fast as possible", offscreen),
      MakeOption("--headless", "draws nothing, and runs as fast as possible. Without --frames, it never ends",
                 headless),
      MakeOption("--frames", "COUNT", "ends after this many frames", frames),
      MakeOption("--dt", "SECONDS", "the game time that passes in each frame", frameLength),
      MakeOption("--seed", "NUMBER",
                 "always uses the same random numbers. Without a window, also the same ids and date", seed),
      MakeOption("--script", "FILE", "plays back touches and keys from this file", script),
      MakeOption("--record", "FILE", "saves all touches and keys in this file, for --script", record),
      MakeOption("--check", "FOLDER", "only checks the packed content in this folder", check),
      MakeOption("--debug", "turns on the developers' tools. F1 opens the object viewer", debug),
  };
}

std::string ReadFile(const std::string& path) {
  if (auto text = Files::Read(path)) return std::move(*text);
  throw std::runtime_error("can't read " + path);
}
void WriteFile(const std::string& path, std::string_view bytes) {
  if (!Files::Write(path, bytes)) throw std::runtime_error("can't write " + path);
}

std::string crashMessage;  // what ReportCrashAndExit prints

/// Called if a template or scene crashes that is shown without the rest of the game.
void ReportCrashAndExit(int) {
  std::fputs(crashMessage.c_str(), stderr);
  std::_Exit(1);
}

/// Shows the scene or template at this path. For a template, it also creates a camera.
void ShowAlone(const std::string& path) {
  crashMessage = '"' + path + "\" crashed. It may need the running game. --debug shows where it crashed\n";
  if (!App::DebugBuild()) std::signal(SIGSEGV, ReportCrashAndExit);
  const auto objectTemplate = Load<ObjectTree>(path);
  if (!objectTemplate) {
    LoadScene(path);
    StepScenes();  // loads it now, so that mistakes are found
    if (World::Current().FindScene(path)) return;
    throw std::runtime_error('"' + path + "\" isn't a template or scene, or has mistakes");
  }
  SceneObject& cameraObject = World::Current().Make("Camera");
  cameraObject.SetTag(Camera::mainTag);
  cameraObject.Add<Camera>().SetHalfHeight(9.6f);  // half of 1920 pixels, at 100 pixels per unit
  cameraObject.GetTransform().SetPosition({0, 0, -100});
  Instantiate(objectTemplate->Root()).SetActive(true);
}

/// One run of the program, from opening its files and window to App::End.
class Session {
 public:
  Session(const Program& program, const Options& options);
  void Play();

 private:
  void PlayFrames();
  void OpenProfile();
  void SetUpClocksAndRandom();
  void BeginSimulation();
  void OpenScreen();
  void OpenFirstScene();
  double WaitForNextFrame();
  void HandleDeveloperKeys();
  void RestartWithNewContent();
  void RestartProgram();

  const Program& program;
  const Options& options;
  std::optional<Window> window;
  Pace pace;
};

Session::Session(const Program& program, const Options& options) : program(program), options(options) {
  const bool isTrial = program.isTrial && program.isTrial();
  App::SetDebugBuild(program.isDeveloperTool || options.debug || isTrial);
  const bool hasChosenProfile = !options.profile.empty() || !options.data.empty();
  const bool keepsFiles = !isTrial && (options.Windowed() || hasChosenProfile);
  if (keepsFiles) OpenProfile();  // or else all files are temporary, as in a trial with ./play --level 3
  SetUpClocksAndRandom();
  OpenContent(program.bundle);
  if (options.Windowed()) CheckOpenContent();
  OpenScreen();
  if (!options.script.empty()) InputScript::Start(options.script, ReadFile(options.script));
  if (!options.record.empty()) InputScript::Record();
  if (program.beforeFirstScene) program.beforeFirstScene();
  OpenFirstScene();
}

/// Opens the folder with the player's files. If the folder can't be created, this function changes nothing:
/// the files stay temporary, and the game tells the player so.
void Session::OpenProfile() {
  const std::string name = options.profile.empty() ? "player" : options.profile;
  const auto result =
      options.data.empty() ? Files::OpenProfile(program.name, name) : Files::UseFolder(options.data, name);
  // Files::OpenProfile starts the log itself, but Files::UseFolder doesn't.
  if (result == Files::ProfileResult::Opened && !options.data.empty())
    StartLogFile(Files::DataFolder() + "/log.txt");
  if (result == Files::ProfileResult::BadName)
    throw std::runtime_error("a profile name can't contain \"/\" or begin with a dot: \"" + name + '"');
  if (result == Files::ProfileResult::InUse)
    throw std::runtime_error(program.name + " is already running with the profile \"" + name +
                             "\". Close it, or choose another --profile");
}

/// A run without a window, or with a robot as its player, is simulated: its clocks follow the frames, so that
/// it can be repeated. All other runs use the real time.
void Session::SetUpClocksAndRandom() {
  const bool isPlayedByRobot = program.beforeFrame != nullptr;
  if (!options.Windowed() || isPlayedByRobot) {
    BeginSimulation();  // also uses the seed
  } else if (options.seed >= 0) {
    Random::Gameplay().Seed(options.seed);
    Random::Visuals().Seed(options.seed);
  }
}

/// With a seed, the ids and the date are also the same in each run.
void Session::BeginSimulation() {
  if (options.seed >= 0)
    Simulation::Begin({.seed = options.seed});
  else
    Simulation::Begin({.utcMilliseconds = Clock::TrueUtcMilliseconds()});
}

void Session::OpenScreen() {
  const int width = options.width ? options.width : Screen::Width();
  const int height = options.height ? options.height : Screen::Height();
  if (options.headless) return Screen::SetSize(width, height);
  if (options.Windowed()) {  // without a --size, the window fits the desktop
    const auto icon = Load<Sprite>(program.icon);
    window.emplace(program.name, options.width, options.height, icon ? icon->Page().Unpacked() : Bitmap());
    Audio::OpenDevice();
  } else {
    Window::Hide();                               // makes the next window invisible
    window.emplace(program.name, width, height);  // needed for drawing
  }
}

void Session::OpenFirstScene() {
  if (options.shownAlone.empty())
    LoadScene(program.firstScene);
  else
    ShowAlone(options.shownAlone);
}

/// Returns the length of the next frame in seconds. If there is a window, waits until the frame is due.
double Session::WaitForNextFrame() {
  const double frameTime = options.frameLength > 0 ? options.frameLength : 1. / App::FrameRate();
  if (!options.Windowed()) return frameTime;
  const double measured = pace.Wait(App::FrameRate());
  return options.frameLength > 0 ? frameTime : measured;
}

void Session::HandleDeveloperKeys() {
  if (Input::WentDown(Key::F1) && window) window->Viewer()->Toggle();
  if (Input::WentDown(Key::F5) && ReloadContent(program.bundle)) RestartWithNewContent();
}

/// Called after ReloadContent. Restarts the game, or what else is running, with the new content.
void Session::RestartWithNewContent() {
  World& world = World::Current();
  if (!options.shownAlone.empty()) {
    world.RemoveScenes();
    // An empty scene, in which ShowAlone creates the objects of a template.
    world.SetActiveScene(world.AddScene(options.shownAlone));
    ShowAlone(options.shownAlone);
  } else if (program.isDeveloperTool) {  // has only one scene
    LoadScene(program.firstScene);
  } else {
    RestartProgram();  // as the game's later scenes can't be loaded alone
  }
}

/// Ends this Session. Run then starts another one, which takes over the window.
void Session::RestartProgram() {
  if (window) window->LeaveToNextWindow();
  App::Quit(restartExitCode);
}

void Session::Play() {
  try {
    PlayFrames();
    if (!options.shot.empty()) WriteScreenshot(options.shot);
    if (!options.record.empty()) WriteFile(options.record, InputScript::Recorded());
  } catch (...) {
    App::End();  // while the window and all that the scenes use still exist
    throw;
  }
  App::End();
}

void Session::PlayFrames() {
  int framesRun = 0;
  const auto mustEnd = [&] {
    return App::AskedToQuit() || endSignalled || (options.frames && framesRun >= options.frames);
  };
  while (!mustEnd()) {
    if (window) window->TakeEvents();
    if (App::Paused()) {  // TakeEvents waits meanwhile
      pace.Restart();
      continue;
    }
    const double frameTime = WaitForNextFrame();
    // A developer can pause the game in the object viewer.
    const bool isHeldByViewer = window && window->Viewer() && !window->Viewer()->ShouldRunFrame();
    if (isHeldByViewer) {
      Input::Step();  // for HandleDeveloperKeys
      Stage::DrawFrame();
    } else {
      if (program.beforeFrame) {
        program.beforeFrame();
        if (App::AskedToQuit()) break;
      }
      StepFrame(frameTime);
      ++framesRun;
    }
    if (App::DebugBuild()) HandleDeveloperKeys();
    if (window) window->Present();
  }
}

/// Sets the options from the command line. Returns false after printing what is wrong with it.
bool ReadOptions(Options& options, const Program& program, int argumentCount, const char* const* arguments) {
  std::vector<Option> list = options.List();
  list.insert(list.end(), program.options.begin(), program.options.end());
  if (!ReadCommandLine(list, argumentCount, arguments)) return false;
  if (options.headless && (options.offscreen || !options.shot.empty())) {
    std::fputs("--headless can't be combined with --shot or --offscreen\n", stderr);
    return false;
  }
  if (!options.shot.empty()) {
    options.offscreen = true;
    if (!options.frames) options.frames = 90;  // enough for all screens to open
  }
  return true;
}

void SetSignalHandlers(const Options& options) {
  std::signal(SIGINT, EndAfterSignal);
  std::signal(SIGTERM, EndAfterSignal);
  if (options.Windowed()) std::signal(SIGPIPE, SIG_IGN);  // so that a closed log pipe doesn't end the game
  std::signal(SIGXFSZ, SIG_IGN);  // a file size limit is then reported like a full disk
}

/// Runs the program until it ends or must restart. Returns the exit code, or restartExitCode.
int RunOnce(const Program& program, int argumentCount, const char* const* arguments) {
  const State state;  // holds all data of the engine, so a restart begins anew
  Options options;
  if (!ReadOptions(options, program, argumentCount, arguments)) return 2;
  ReportCrashes();
  try {
    if (!options.check.empty()) return CheckContent(options.check, program.bundle) ? 0 : 1;
    SetSignalHandlers(options);
    Session(program, options).Play();
    // Without a window, no player is told that a save has failed, so the exit code reports it.
    const bool hasLostDataUnseen = !options.Windowed() && Files::HasFailedToSave();
    return App::ExitCode() == 0 && hasLostDataUnseen ? 1 : App::ExitCode();
  } catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}

}  // namespace

int Run(const Program& program, int argumentCount, const char* const* arguments) {
  OpenStandardStreams();
  // Reset only here: a signal that arrives during a restart (F5) must still end the program.
  endSignalled = 0;
  int exitCode = restartExitCode;
  while (exitCode == restartExitCode) exitCode = RunOnce(program, argumentCount, arguments);
  return exitCode;
}

}  // namespace Engine
