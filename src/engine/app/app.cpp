/*
 * Keeps the pause, focus and quit state of the program in one AppState and calls the listeners
 * when a pause or the end comes. Quit only records the request and the exit code; End does the
 * work. SetPaused(true) runs the listeners and then blocks until settings and files are saved, and
 * End normally goes through that same pause before it destroys the scenes.
 */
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
struct AppState {
  Signal<bool> onPause, onFocus;
  Signal<> onAway, onQuit;
  bool paused = false, askedToQuit = false, quitting = false, debugBuild = false;
  int frameRate = 60, exitCode = 0;
};
AppState& CurrentApp() { return State::Get<AppState>(); }
}  // namespace

Signal<bool>& App::OnPause() { return CurrentApp().onPause; }
Signal<>& App::OnAway() { return CurrentApp().onAway; }
Signal<bool>& App::OnFocus() { return CurrentApp().onFocus; }
Signal<>& App::OnQuit() { return CurrentApp().onQuit; }

void App::Quit(int exitCode) {
  CurrentApp().askedToQuit = true;
  CurrentApp().exitCode = exitCode;
}
bool App::AskedToQuit() { return CurrentApp().askedToQuit; }
int App::ExitCode() { return CurrentApp().exitCode; }
bool App::Quitting() { return CurrentApp().quitting; }

bool App::DebugBuild() { return CurrentApp().debugBuild; }
void App::SetDebugBuild(bool value) {
  CurrentApp().debugBuild = value;
  DebugLines::Show(value);
}

int App::FrameRate() { return CurrentApp().frameRate; }
// 0 or a negative rate becomes 1, and 144 becomes 60.
void App::SetFrameRate(int framesPerSecond) { CurrentApp().frameRate = std::clamp(framesPerSecond, 1, 60); }

bool App::Paused() { return CurrentApp().paused; }
void App::SetPaused(bool paused) {
  // std::exchange stores the new value and returns the old one, so a repeated call with the same
  // value ends here and listeners hear of each change once.
  if (std::exchange(CurrentApp().paused, paused) == paused) return;
  Audio::SetPaused(paused);
  CurrentApp().onPause(paused);
  if (!paused) return;
  // Saves everything now, as a phone may end a paused program.
  CurrentApp().onAway();  // listeners save what onPause has changed
  Settings::Save();
  Files::WhenSaved().wait();
}

void App::SimulateBackground(double seconds) {
  SetPaused(true);
  // Skipped between the two calls, so that listeners called with false already find the time gone
  // by.
  Clock::Skip(seconds);
  SetPaused(false);
}

void App::End() {
  if (CurrentApp().quitting) return;
  const bool killed = Simulation::Killed();
  if (killed) Log::Quiet(true);  // all further saves fail, which needn't be logged
  // Comes before `quitting` is set, so listeners of this pause still see Quitting() as false. If
  // the program is already paused, they aren't called again.
  if (!killed) SetPaused(true);
  CurrentApp().quitting = true;
  if (!killed) CurrentApp().onQuit();
  World& world = World::Current();
  // By index, as a behaviour may still add objects when it is destroyed.
  for (std::size_t scene = world.Scenes().size(); scene-- > 0;)
    for (std::size_t root = 0; root < world.Scenes()[scene]->Roots().size(); ++root)
      Destroy(world.Scenes()[scene]->Roots()[root].get());
  world.FreeDestroyed();
  // Saves a second time, as onQuit listeners and destroyed behaviours may have changed settings
  // since the pause.
  Settings::Save();
  Files::WhenSaved().wait();  // until everything is on the disk
}

}  // namespace Engine
