#include "engine/app/app.h"

#include "engine/audio/audio.h"
#include "engine/base/state.h"
#include "engine/render/debug_lines.h"
#include "engine/scene/world.h"
#include "engine/system/clock.h"
#include "engine/system/files.h"
#include "engine/system/settings.h"
#include "engine/system/simulation.h"

namespace Engine {

namespace {
struct Running {
  Signal<bool> onPause, onFocus;
  Signal<> onAway, onQuit;
  bool paused = false, askedToQuit = false, quitting = false, debugBuild = false;
  int frameRate = 60, exitCode = 0;
};
Running& RunningState() { return State::Get<Running>(); }
}  // namespace

Signal<bool>& App::OnPause() { return RunningState().onPause; }
Signal<>& App::OnAway() { return RunningState().onAway; }
Signal<bool>& App::OnFocus() { return RunningState().onFocus; }
Signal<>& App::OnQuit() { return RunningState().onQuit; }

void App::Quit(int exitCode) {
  RunningState().askedToQuit = true;
  RunningState().exitCode = exitCode;
}
bool App::AskedToQuit() { return RunningState().askedToQuit; }
int App::ExitCode() { return RunningState().exitCode; }
bool App::Quitting() { return RunningState().quitting; }

bool App::DebugBuild() { return RunningState().debugBuild; }
void App::SetDebugBuild(bool value) {
  RunningState().debugBuild = value;
  DebugLines::Show(value);
}

int App::FrameRate() { return RunningState().frameRate; }
void App::SetFrameRate(int framesPerSecond) { RunningState().frameRate = std::clamp(framesPerSecond, 1, 60); }

bool App::Paused() { return RunningState().paused; }
void App::SetPaused(bool paused) {
  if (std::exchange(RunningState().paused, paused) == paused) return;
  Audio::SetPaused(paused);
  RunningState().onPause(paused);
  if (!paused) return;
  // Saves everything now, as a phone may end a paused program.
  RunningState().onAway();  // listeners save what onPause has changed
  Settings::Save();
  Files::WhenSaved().wait();
}

void App::SimulateBackground(double seconds) {
  SetPaused(true);
  Clock::Skip(seconds);
  SetPaused(false);
}

void App::End() {
  if (RunningState().quitting) return;
  const bool killed = Simulation::Killed();
  if (killed) Log::Quiet(true);  // all further saves fail, which needn't be logged
  if (!killed) SetPaused(true);
  RunningState().quitting = true;
  if (!killed) RunningState().onQuit();
  World& world = World::Current();
  // By index, as a behaviour may still add objects when it is destroyed.
  for (std::size_t scene = world.Scenes().size(); scene-- > 0;)
    for (std::size_t root = 0; root < world.Scenes()[scene]->Roots().size(); ++root)
      Destroy(world.Scenes()[scene]->Roots()[root].get());
  world.FreeDestroyed();
  Settings::Save();
  Files::WhenSaved().wait();  // until everything is on the disk
}

}  // namespace Engine
