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
class Play {
 public:
  Play() {
    data = Engine::Load<LevelData>("Levels/3");
    data->SetSeeds(3, std::vector{31});
  }
  void Start() {
    Engine::Random::Visuals().Seed(1);
    level.StartLevel({data});
    Wait();
  }
  void Shoot(int times) {
    for (int i = 0; i < times && level.State() == GameplayService::States::Playing; ++i) {
      player.Shoot(player.ChooseShot().degrees);
      Wait();
    }
  }

 private:
  GameplayService& Load() {
    Engine::OpenContent();
    return QIV::OpenGameFor(hand);
  }
  void Wait() {
    do Engine::StepFrame(1 / 60.);
    while (!player.Ready() && level.State() == GameplayService::States::Playing);
  }
  QIV::Debug::RobotHand hand;
  GameplayService& level = Load();
  QIV::Debug::RobotPlayer player{level, hand};
  Engine::Asset<LevelData> data;
};

const Bench::Figure shotsFigure("30 turns: time to compute them", "ms", Bench::AtMost(1000), [] {
  Play play;
  play.Start();
  return Bench::Microseconds(1, [&] { play.Start(), play.Shoot(15), play.Start(), play.Shoot(15); }) / 1000;
});

/// Lets the robot play every level three times, with the random seeds that the level's file lists.
Bot::Result PlayAllLevels() {
  Engine::OpenContent();
  Engine::Random::Visuals().Seed(1);
  Bot::Game game(1 / 60.);
  Bot::Result all;
  for (const std::string& name : Bot::Game::AllLevels()) {
    const auto level = Engine::Load<LevelData>("Levels/" + name);
    const std::vector<int> seeds = level->Seeds();
    for (std::size_t i = 0; i < 3 && !seeds.empty(); ++i)
      all += game.Play(level, seeds[i % seeds.size()], 200);
  }
  return all;
}

constexpr int mostOfASmallTurn = 7;  // a match and the few bubbles that hang on it
const Bench::Figure idleTurn("median turn: no bubbles freed", "s", Bench::AtMost(0.7),
                             [] { return PlayAllLevels().MedianTurn(0, 0); });
const Bench::Figure smallTurn("median turn: 1 to 7 bubbles freed", "s", Bench::AtMost(1.1),
                              [] { return PlayAllLevels().MedianTurn(1, mostOfASmallTurn); });
const Bench::Figure bigTurn("median turn: 8 or more bubbles freed", "s", Bench::AtMost(1.5),
                            [] { return PlayAllLevels().MedianTurn(mostOfASmallTurn + 1); });
const Bench::Figure deadColors("loaded bubbles whose colour has left the rack", "%", Bench::AtMost(1),
                               [] { return PlayAllLevels().DeadColorPercent(); });

const Bench::Figure frame("full rack at rest: time to compute a frame", "us", Bench::AtMost(1000), [] {
  Play play;
  play.Start();
  return Bench::Microseconds(600, [] { Engine::StepFrame(1 / 60.); });
});

const Bench::Figure heap("50 turns: allocations after warm-up", "", Bench::AtMost(0), [] {
  Play play;
  for (int warm = 0; warm < 2; ++warm) play.Start(), play.Shoot(50);
  play.Start();
  const std::uint64_t before = Engine::Memory::Allocations();
  play.Shoot(50);
  return double(Engine::Memory::Allocations() - before);
});

}  // namespace
