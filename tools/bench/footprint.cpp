// Measures what the whole game needs of a device: disk space, time to start, and memory.
#include <filesystem>
#include <stdexcept>

#include "bench/bench.h"
#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/app/tap_targets.h"
#include "engine/app/test_world.h"
#include "engine/audio/audio.h"
#include "engine/render/graphics.h"
#include "engine/scene/scenes.h"
#include "engine/system/files.h"
#include "engine/system/temporary_folder.h"
#include "game/app/start_screen_ui.h"
#include "game/core/service_locator.h"
#include "game/gameplay/level/gameplay_service.h"
#include "game/tutorial/game_ftue_service.h"

namespace {

using Engine::TapTargets, Engine::TestWorld;
using QIV::ServiceLocator;
using Stopwatch = std::chrono::steady_clock;

constexpr int phoneWidth = 1080, phoneHeight = 1920;

double SecondsSince(Stopwatch::time_point then) {
  return std::chrono::duration<double>(Stopwatch::now() - then).count();
}

/// Returns the seconds until the start screen is shown. Frames shorter than 1/60 s count as 1/60 s.
double RunToStartScreen() {
  constexpr double shortestFrame = 1 / 60., timeout = 60;
  double seconds = 0, lastFrame = shortestFrame;
  const auto isStartScreenShown = [] {
    const auto* screen = Engine::World::Current().Find<QIV::UI::StartScreenUI>();
    return screen && screen->Active();
  };
  while (!isStartScreenShown()) {
    if (seconds > timeout) throw std::runtime_error("the start screen doesn't appear");
    const auto frameStart = Stopwatch::now();
    if (const auto accept = TapTargets::Find("Terms/Accept")) TapTargets::Tap(accept->pixel);
    Engine::StepFrame(lastFrame);  // moves the game on by the time that the last frame took
    if (Engine::Graphics::Drawing()) Engine::Graphics::Wait();
    lastFrame = std::max(SecondsSince(frameStart), shortestFrame);
    seconds += lastFrame;
  }
  return seconds;
}

void OpenFirstScene() {
  QIV::FTUE::FTUEService::SwitchOff();  // tutorials would get in the way of the shots
  Engine::OpenContent();
  Engine::LoadScene("PreBoot");
}

/// Returns the seconds from the start of the game to its start screen, for a player who has started it
/// before.
double SecondsOfLaterStart() {
  const Engine::TemporaryFolder home;
  const auto startGame = [&home] {
    const auto began = Stopwatch::now();
    TestWorld world({.home = home.Path()});
    const Engine::OffscreenGraphics graphics(phoneWidth, phoneHeight, Engine::Graphics::Quality::AsInWindow);
    OpenFirstScene();
    const double secondsToOpen = SecondsSince(began);
    return secondsToOpen + RunToStartScreen();
  };
  startGame();  // the first start isn't measured
  // Take the best time, as other programs use the machine too.
  return std::min({startGame(), startGame(), startGame()});
}

/// Returns how much memory the game uses after it has shot two bubbles in each of 40 levels. Draws only every
/// tenth frame.
double MegabytesAfterFortyLevels() {
  TestWorld world;
  const Engine::OffscreenGraphics graphics(phoneWidth, phoneHeight, Engine::Graphics::Quality::AsInWindow);
  OpenFirstScene();
  RunToStartScreen();
  const auto play = [](int seconds) {
    for (int frame = 0; frame < seconds * 20; ++frame) {
      Engine::StepFrame(1 / 20., /*draw=*/frame % 10 == 0);
      Engine::Graphics::Wait();  // without this, frames pile up in the driver
    }
  };
  play(10);  // waits for the island, which opens by itself for a new player
  ServiceLocator::GetGameService()->StartGameplay({}, {}, QIV::Gameplay::GameplayMode::Standard);
  play(10);
  auto& level = dynamic_cast<QIV::Gameplay::GameplayService&>(*ServiceLocator::GetGameService()->Gameplay());
  int turns = 0;
  for (int number = 1; number <= 40; ++number) {
    level.StartLevel({Engine::Load<QIV::Gameplay::LevelData>("Levels/" + std::to_string(number))});
    play(7);
    for (const float x : {400.f, 700.f}) {
      TapTargets::Tap({x, 1200});
      play(2);
    }
    turns += level.CurrentTurn();
  }
  if (turns < 40)
    throw std::runtime_error("only " + std::to_string(turns) + " shots were possible in 40 levels");
  Engine::Audio::FinishUnpacking();
  return double(Engine::Memory::Resident()) / 1e6;
}

const Bench::Figure bundle("bundle game: size", "MB", Bench::AtMost(40), [] {
  return double(std::filesystem::file_size(Engine::Files::Package() + "/android/game")) / 1e6;
});
const Bench::Figure start("second start: time to the start screen", "s", Bench::AtMost(1),
                          SecondsOfLaterStart, Bench::Process::Own);
const Bench::Figure memory("40 levels drawn in software: memory", "MB", Bench::AtMost(300),
                           MegabytesAfterFortyLevels, Bench::Process::Own);

}  // namespace
