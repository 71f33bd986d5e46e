/*
 * Lets a robot play the real game, to measure both the program and the design of its levels. The
 * figures for computing time and allocations replay level 3 with fixed seeds, so that each run
 * does the same work. The figures for turn lengths and dead colours play all levels, and each of
 * them plays them anew.
 */
#include "bench/bench.h"
#include "bot/game.h"
#include "engine/app/content.h"
#include "engine/app/step_frame.h"
#include "engine/scene/template.h"
#include "game/app/robot_game.h"
#include "game/debug/robot_player.h"

namespace {

using namespace QIV::Gameplay;

/// A robot plays level 3, with the same seed each time.
class RobotOnLevel3 {
 public:
  RobotOnLevel3() {
    data = Engine::Load<LevelData>("Levels/3");
    data->SetSeeds(3, std::vector{31});
  }
  void StartLevel() {
    // Seeds the visuals again at each start, so that earlier games don't change this one.
    Engine::Random::Visuals().Seed(1);
    level.StartLevel({data});
    PlayUntilReadyOrOver();
  }
  void Shoot(int times) {
    // Stops early once the level is won or lost, so fewer shots than `times` may be made.
    for (int i = 0; i < times && level.State() == GameplayService::States::Playing; ++i) {
      player.Shoot(player.ChooseShot().degrees);
      PlayUntilReadyOrOver();
    }
  }

 private:
  GameplayService& OpenGame() {
    Engine::OpenContent();
    return QIV::OpenGameFor(hand);
  }
  void PlayUntilReadyOrOver() {
    // Steps at least one frame before it asks, so that a shot made just now can take effect first.
    do Engine::StepFrame(1 / 60.);
    while (!player.Ready() && level.State() == GameplayService::States::Playing);
  }
  // The order of these members matters: `OpenGame` uses `hand`, and `player` needs both `hand` and
  // `level`.
  QIV::Debug::RobotHand hand;
  GameplayService& level = OpenGame();
  QIV::Debug::RobotPlayer player{level, hand};
  Engine::Asset<LevelData> data;
};

const Bench::Figure shotsFigure("30 turns: time to compute them", "ms", Bench::AtMost(1000), [] {
  RobotOnLevel3 robot;
  robot.StartLevel();
  return Bench::MillisecondsPerCall(/*calls=*/1, [&] {
    // One call is 2 × 15 turns, so the limit of 1000 ms leaves about 33 ms for a turn.
    for (int level = 0; level < 2; ++level) robot.StartLevel(), robot.Shoot(15);
  });
});

/// Lets the robot play every level three times, with the random seeds that the level's file lists. Returns
/// the results of all games together.
Bot::Result PlayAllLevels() {
  Engine::OpenContent();
  Engine::Random::Visuals().Seed(1);
  constexpr int gamesPerLevel = 3, maxTurns = 200;
  Bot::Game game(/*secondsPerFrame=*/1 / 60.);
  Bot::Result total;
  for (const std::string& name : Bot::Game::AllLevels()) {
    const auto level = Engine::Load<LevelData>("Levels/" + name);
    const std::vector<int> seeds = level->Seeds();
    // Reuses seeds when a level lists fewer than three: with two, the games take the first, the
    // second and the first again. A level without seeds is skipped.
    for (std::size_t i = 0; i < gamesPerLevel && !seeds.empty(); ++i)
      total += game.Play(level, seeds[i % seeds.size()], maxTurns);
  }
  return total;
}

constexpr int largestSmallTurn = 7;  // a match and the few bubbles that hang on it
const Bench::Figure idleTurn("median turn: no bubbles freed", "s", Bench::AtMost(0.7),
                             [] { return PlayAllLevels().MedianTurn(0, 0); });
const Bench::Figure smallTurn("median turn: 1 to 7 bubbles freed", "s", Bench::AtMost(1.1),
                              [] { return PlayAllLevels().MedianTurn(1, largestSmallTurn); });
const Bench::Figure bigTurn("median turn: 8 or more bubbles freed", "s", Bench::AtMost(1.5),
                            [] { return PlayAllLevels().MedianTurn(largestSmallTurn + 1); });
const Bench::Figure deadColors("loaded bubbles whose colour has left the rack", "%", Bench::AtMost(1),
                               [] { return PlayAllLevels().DeadColorPercent(); });

const Bench::Figure frame("full rack at rest: time to compute a frame", "us", Bench::AtMost(1000), [] {
  RobotOnLevel3 robot;
  robot.StartLevel();
  return Bench::MicrosecondsPerCall(/*calls=*/600, [] { Engine::StepFrame(1 / 60.); });
});

const Bench::Figure heap("50 turns: allocations after warm-up", "", Bench::AtMost(0), [] {
  RobotOnLevel3 robot;
  for (int warmUp = 0; warmUp < 2; ++warmUp) robot.StartLevel(), robot.Shoot(50);
  // Starts the level before the counter is read, so that only the shots count, not the setup.
  robot.StartLevel();
  const std::uint64_t before = Engine::Memory::Allocations();
  robot.Shoot(50);
  return double(Engine::Memory::Allocations() - before);
});

}  // namespace
