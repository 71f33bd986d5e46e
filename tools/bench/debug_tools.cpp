#include "bench/bench.h"
#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/render/graphics.h"
#include "game/debug/hud/console_widget.h"
#include "game/debug/hud/hud_delegate.h"

namespace {

using Quillmoor::Log::Widget::ConsoleWidget;

/// Fills the log console with this many lines, and then logs one more line in each frame. Returns how many
/// microseconds such a frame takes.
double MicrosecondsOfConsoleFrame(int lines) {
  Engine::TestWorld world;
  const Engine::OffscreenGraphics graphics(1080, 1920);
  Engine::OpenContent();
  Engine::Log::Quiet(true);
  auto& menu = Engine::Template<Quillmoor::Log::HUDDelegate>::Load("debug/HUD").Instantiate();
  auto& console =
      Engine::Template<ConsoleWidget>::Load("debug/Console").Instantiate({.parent = &menu.WidgetsRoot()});
  console.ShowFullscreen();
  for (int i = 0; i < lines; ++i) Engine::Log::Info("line " + std::to_string(i));
  world.Step();
  return Bench::MicrosecondsPerCall(/*calls=*/10, [&] {
    Engine::Log::Info("one more line");
    world.Step();
    Engine::Graphics::Wait();
  });
}

const Bench::Figure console("log console: slowdown from 50 to 900 lines", "times", Bench::AtMost(1.3),
                            [] { return MicrosecondsOfConsoleFrame(900) / MicrosecondsOfConsoleFrame(50); });

}  // namespace
