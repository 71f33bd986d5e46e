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
  bool paused = false, asked = false, quitting = false, debug = false;
  int frameRate = 60, exitCode = 0;
};
Running& RunningState() { return State::Get<Running>(); }
}  // namespace

Signal<bool>& App::OnPause() { return RunningState().onPause; }
Signal<>& App::OnAway() { return RunningState().onAway; }
Signal<bool>& App::OnFocus() { return RunningState().onFocus; }
Signal<>& App::OnQuit() { return RunningState().onQuit; }

void App::Quit(int exitCode) {
  RunningState().asked = true;
  RunningState().exitCode = exitCode;
}
bool App::AskedToQuit() { return RunningState().asked; }
int App::ExitCode() { return RunningState().exitCode; }
bool App::Quitting() { return RunningState().quitting; }

bool App::DebugBuild() { return RunningState().debug; }
void App::SetDebugBuild(bool value) {
  RunningState().debug = value;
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
  RunningState().onAway();
  Settings::Save();
  Files::Saved().wait();  // a phone may end a paused program
}

void App::Away(double seconds) {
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
  for (std::size_t i = world.Scenes().size(); i-- > 0;)
    for (std::size_t k = 0; k < world.Scenes()[i]->Roots().size(); ++k)
      Destroy(world.Scenes()[i]->Roots()[k].get());
  world.FreeDestroyed();
  Settings::Save();
  Files::Saved().wait();
}

}  // namespace Engine
