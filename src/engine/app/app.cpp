#include "engine/app/app.h"

#include "engine/base/state.h"
#include "engine/render/debug_lines.h"
#include "engine/scene/world.h"
#include "engine/system/clock.h"
#include "engine/system/settings.h"

namespace Engine {

namespace {
struct Running {
  Signal<bool> onPause, onFocus;
  Signal<> onQuit;
  bool paused = false, asked = false, quitting = false, debug = false;
  int frameRate = 60, exitCode = 0;
};
Running& Now() { return State::Part<Running>(); }
}  // namespace

Signal<bool>& App::OnPause() { return Now().onPause; }
Signal<bool>& App::OnFocus() { return Now().onFocus; }
Signal<>& App::OnQuit() { return Now().onQuit; }

void App::Quit(int exitCode) {
  Now().asked = true;
  Now().exitCode = exitCode;
}
bool App::AskedToQuit() { return Now().asked; }
int App::ExitCode() { return Now().exitCode; }
bool App::Quitting() { return Now().quitting; }

bool App::DebugBuild() { return Now().debug; }
void App::SetDebugBuild(bool value) {
  Now().debug = value;
  DebugLines::Show(value);
}

int App::FrameRate() { return Now().frameRate; }
void App::SetFrameRate(int framesPerSecond) { Now().frameRate = std::clamp(framesPerSecond, 1, 60); }

bool App::Paused() { return Now().paused; }
void App::SetPaused(bool paused) {
  if (std::exchange(Now().paused, paused) == paused) return;
  Now().onPause(paused);
  if (paused) Settings::Save();  // a phone may never come back to us
}

void App::Away(double seconds) {
  SetPaused(true);
  Clock::Skip(seconds);
  SetPaused(false);
}

void App::End() {
  if (Now().quitting) return;
  SetPaused(true);
  Now().quitting = true;
  Now().onQuit();
  World& world = World::Current();
  for (std::size_t i = world.Scenes().size(); i-- > 0;)
    for (std::size_t k = 0; k < world.Scenes()[i]->Roots().size(); ++k)
      Destroy(world.Scenes()[i]->Roots()[k].get());
  world.Bury();
  Settings::Save();
}

}  // namespace Engine
