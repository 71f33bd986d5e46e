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

constexpr int startAnew = -1;  // passed to App::Quit to restart the game

volatile std::sig_atomic_t askedToEnd = 0;  // by a signal

void TakeSignal(int signal) {
  askedToEnd = 1;
  std::signal(signal, SIG_DFL);  // a second signal ends a program that hangs
}

/// Connects closed standard streams to /dev/null. Otherwise the log would be written into the next file or
/// connection that the program opens.
void OpenStandardStreams() {
  int number;
  do number = open("/dev/null", O_RDWR);
  while (number >= 0 && number <= STDERR_FILENO);
  close(number);
}

struct Options {
  bool headless = false, offscreen = false, debug = false;
  int frames = 0, seed = -1, width = 0, height = 0;
  double frameLength = 0;
  std::string profile, data, script, record, show, shot, check;

  std::vector<Option> List();
  bool Windowed() const { return !headless && !offscreen; }
};

std::vector<Option> Options::List() {
  auto size = [this](const std::string& text) {
    if (std::sscanf(text.c_str(), "%dx%d", &width, &height) != 2 || width < 1 || height < 1)
      throw std::invalid_argument("expected a width and height such as 1080x1920, got \"" + text + '"');
  };
  return {
      Takes("--profile", "NAME", "plays as another player, whose saved files are separate", profile),
      Takes("--data", "FOLDER", "saves the files of all players in this folder", data),
      {"--size", "1080x1920", "width and height of the picture in pixels", size},
      Takes("--show", "PATH", "shows only this template or scene", show),
      Takes("--shot", "FILE.png", "saves a picture after 90 frames, or after --frames. Opens no window",
            shot),
      Takes("--offscreen", "draws without a window, as fast as possible", offscreen),
      Takes("--headless", "draws nothing, and runs as fast as possible. Without --frames, it never ends",
            headless),
      Takes("--frames", "COUNT", "ends after this many frames", frames),
      Takes("--dt", "SECONDS", "the game time that passes in each frame", frameLength),
      Takes("--seed", "NUMBER",
            "always uses the same random numbers. Without a window, also the same ids and date", seed),
      Takes("--script", "FILE", "plays back touches and keys from this file", script),
      Takes("--record", "FILE", "saves all touches and keys in this file, for --script", record),
      Takes("--check", "FOLDER", "only checks the packed content in this folder", check),
      Takes("--debug", "turns on the developers' tools. F1 opens the object viewer", debug),
  };
}

std::string ReadFile(const std::string& path) {
  if (auto text = Files::Read(path)) return std::move(*text);
  throw std::runtime_error("can't read " + path);
}
void WriteFile(const std::string& path, std::string_view bytes) {
  if (!Files::Write(path, bytes)) throw std::runtime_error("can't write " + path);
}

std::string messageOfCrash;  // what ReportCrashOfShown prints

/// Called if a template or scene crashes that is shown without the rest of the game.
void ReportCrashOfShown(int) {
  std::fputs(messageOfCrash.c_str(), stderr);
  std::_Exit(1);
}

/// Shows the scene or template at this path. For a template, it also creates a camera.
void ShowAlone(const std::string& path) {
  messageOfCrash = '"' + path + "\" crashed. It may need the running game. --debug shows where it crashed\n";
  if (!App::DebugBuild()) std::signal(SIGSEGV, ReportCrashOfShown);
  const auto tree = Load<ObjectTree>(path);
  if (!tree) {
    LoadScene(path);
    StepScenes();  // loads it now, so that mistakes are found
    if (World::Current().FindScene(path)) return;
    throw std::runtime_error('"' + path + "\" isn't a template or scene, or has mistakes");
  }
  SceneObject& eye = World::Current().Make("Camera");
  eye.SetTag(Camera::mainTag);
  eye.Add<Camera>().SetHalfHeight(9.6f);
  eye.GetTransform().SetPosition({0, 0, -100});
  Instantiate(tree->Root()).SetActive(true);
}

class Session {
 public:
  Session(const Program& program, const Options& options);
  void Play();

 private:
  void PlayFrames();
  void OpenProfile();
  void BeginSimulation();
  void OpenScreen();
  void OpenFirstScene();
  double NextFrame();
  void TakeDevelopersKeys();
  void ShowNewContent();

  const Program& program;
  const Options& options;
  std::optional<Window> window;
  Pace pace;
};

Session::Session(const Program& program, const Options& options) : program(program), options(options) {
  const bool trial = program.isTrial && program.isTrial();
  App::SetDebugBuild(program.debug || options.debug || trial);
  // A run without a window uses temporary files, unless it names a profile or folder.
  if (!trial && (options.Windowed() || !options.profile.empty() || !options.data.empty())) OpenProfile();
  if (!options.Windowed() || program.beforeFrame) BeginSimulation();
  OpenContent(program.bundle);
  if (options.Windowed()) CheckOpenContent();
  if (options.seed >= 0) {
    Random::Rules().Seed(options.seed);
    Random::Visuals().Seed(options.seed);
  }
  OpenScreen();
  if (!options.script.empty()) InputScript::Start(options.script, ReadFile(options.script));
  if (!options.record.empty()) InputScript::Record();
  if (program.beforeFirstScene) program.beforeFirstScene();
  OpenFirstScene();
}

/// If no folder can be made, the game runs on temporary files and tells the player so.
void Session::OpenProfile() {
  const std::string name = options.profile.empty() ? "player" : options.profile;
  const auto result =
      options.data.empty() ? Files::OpenProfile(program.name, name) : Files::UseFolder(options.data, name);
  if (result == Files::ProfileResult::Opened && !options.data.empty())
    KeepLog(Files::DataFolder() + "/log.txt");
  if (result == Files::ProfileResult::BadName)
    throw std::runtime_error("a profile name can't contain \"/\" or begin with a dot: \"" + name + '"');
  if (result == Files::ProfileResult::InUse)
    throw std::runtime_error(program.name + " is already running with the profile \"" + name +
                             "\". Close it, or choose another --profile");
}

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
  if (options.Windowed()) {
    const auto icon = Load<Sprite>(program.icon);
    window.emplace(program.name, options.width, options.height, icon ? icon->Page().Unpacked() : Bitmap());
    Audio::OpenDevice();
  } else {
    Window::Hide();
    window.emplace(program.name, width, height);
  }
}

void Session::OpenFirstScene() {
  if (options.show.empty())
    LoadScene(program.firstScene);
  else
    ShowAlone(options.show);
}

double Session::NextFrame() {
  const double length = options.frameLength > 0 ? options.frameLength : 1. / App::FrameRate();
  if (!options.Windowed()) return length;
  const double measured = pace.Wait(App::FrameRate());
  return options.frameLength > 0 ? length : measured;
}

void Session::TakeDevelopersKeys() {
  if (Input::WentDown(Key::F1) && window) window->Viewer()->Toggle();
  if (Input::WentDown(Key::F5) && PackAgain(program.bundle)) ShowNewContent();
}

void Session::ShowNewContent() {
  World& world = World::Current();
  if (!options.show.empty()) {
    world.RemoveScenes();
    world.SetActiveScene(world.AddScene(options.show));
    ShowAlone(options.show);
  } else if (program.debug) {  // a tool, which has only one scene
    LoadScene(program.firstScene);
  } else {  // restarts the game, as its later scenes can't be loaded alone
    if (window) window->LeaveOpen();
    App::Quit(startAnew);
  }
}

void Session::Play() {
  try {
    PlayFrames();
    if (!options.shot.empty()) WriteShot(options.shot);
    if (!options.record.empty()) WriteFile(options.record, InputScript::Recorded());
  } catch (...) {
    App::End();  // while the window and all that the scenes use still exist
    throw;
  }
  App::End();
}

void Session::PlayFrames() {
  int frames = 0;
  while (!App::AskedToQuit() && !askedToEnd && (!options.frames || frames < options.frames)) {
    if (window) window->TakeEvents();
    if (App::Paused()) {
      pace.Restart();
      continue;
    }
    const double length = NextFrame();
    if (window && window->Viewer() && !window->Viewer()->LetsFramePass()) {
      Input::Step();
      Stage::DrawFrame();
    } else {
      if (program.beforeFrame) program.beforeFrame();
      if (App::AskedToQuit() && program.beforeFrame) break;
      StepFrame(length);
      ++frames;
    }
    if (App::DebugBuild()) TakeDevelopersKeys();
    if (window) window->Present();
  }
}

int RunOnce(const Program& program, int count, const char* const* words) {
  const State state;
  Options options;
  std::vector<Option> list = options.List();
  list.insert(list.end(), program.options.begin(), program.options.end());
  if (!ReadCommandLine(list, count, words)) return 2;
  if (options.headless && (options.offscreen || !options.shot.empty())) {
    std::fputs("--headless can't be combined with --shot or --offscreen\n", stderr);
    return 2;
  }
  if (!options.shot.empty()) {
    options.offscreen = true;
    if (!options.frames) options.frames = 90;  // enough for all screens to open
  }
  ReportCrashes();
  try {
    if (!options.check.empty()) return CheckContent(options.check, program.bundle) ? 0 : 1;
    std::signal(SIGINT, TakeSignal);
    std::signal(SIGTERM, TakeSignal);
    if (options.Windowed()) std::signal(SIGPIPE, SIG_IGN);  // so that a closed log pipe doesn't end the game
    std::signal(SIGXFSZ, SIG_IGN);  // a file size limit is then reported like a full disk
    Session(program, options).Play();
    // Without a window, no player is told that a save has failed, so the exit code reports it.
    const bool lostUnseen = !options.Windowed() && Files::HasFailedToSave();
    return App::ExitCode() == 0 && lostUnseen ? 1 : App::ExitCode();
  } catch (const std::exception& fault) {
    std::fprintf(stderr, "%s\n", fault.what());
    return 1;
  }
}

}  // namespace

int Run(const Program& program, int count, const char* const* words) {
  OpenStandardStreams();
  // Reset only here: a signal that arrives during a restart (F5) must still end the program.
  askedToEnd = 0;
  int exitCode = startAnew;
  while (exitCode == startAnew) exitCode = RunOnce(program, count, words);
  return exitCode;
}

}  // namespace Engine
