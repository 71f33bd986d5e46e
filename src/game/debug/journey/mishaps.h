// The bad luck of a journey: a seed decides what happens to the phone and its network, and when.
#pragma once
#include "game/debug/journey/robot.h"

namespace QIV::Debug {

class Mishaps {
 public:
  explicit Mishaps(std::int32_t seed);

  /// After each start. Network and services are sound again, unless an offline spell goes on.
  void GameStarts();
  /// Before each frame. A kill shows in Simulation::Killed, at once or some writes later.
  void Step(Robot& robot, double seconds);
  /// The player closes the game.
  bool WantsQuit() const { return wantsQuit; }
  /// From a second to days.
  double SecondsAway(Robot& robot);
  bool Chance(float probability) { return random.Float() < probability; }

  /// The network and the services work, and will.
  static void Calm();

 private:
  void Strike(Robot& robot);
  bool SparesChallenge(Robot& robot);
  void SkipToEndOfChallenge(Robot& robot);
  void DisturbService(Robot& robot);

  Engine::Random random;
  double untilNext = 0, offlineFor = 0, faultsFor = 0;
  bool wantsQuit = false;
};

}  // namespace QIV::Debug
