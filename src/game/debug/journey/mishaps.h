// The bad luck of a journey: a seed decides what happens to the phone and its network, and when.
#pragma once
#include "game/debug/journey/mishap_deck.h"
#include "game/debug/journey/robot.h"

namespace QIV::Debug {

class Mishaps {
 public:
  /// Names as in MishapDeck; without any, nothing happens.
  Mishaps(std::int32_t seed, std::string_view names);
  bool Any() const { return deck.has_value(); }

  /// Before the first start: what kind of player it is.
  void Meets(Robot& robot);
  /// Before a second device has its turn: it may want to play the first one's account, or its own again.
  void TakesTurn(Robot& second, Robot& first);
  /// After each start. The services are sound again; network and disk go on as they were.
  void GameStarts(Robot& robot);
  /// Also when it is killed.
  void GameEnds(Robot& robot);
  /// Before each frame. A kill shows in Simulation::Killed, at once or some writes later.
  void Step(Robot& robot, double seconds);
  /// With a full disk the action queue says at each save that it can't.
  bool Explains(std::string_view error) const {
    return sinceFullDisk < 1 && error.starts_with("[ActionService.SaveQueue]");
  }
  /// The player closes the game.
  bool WantsQuit() const { return wantsQuit; }
  /// From a second to days.
  double SecondsAway(Robot& robot);
  bool Chance(float probability) { return random.Float() < probability; }

  /// The network, the services and the disk work, and will.
  static void Calm();

 private:
  /// Something that lasts a while. The game may wait for its end, but not for long once it is over.
  struct Spell {
    const char* nameOfEnd;
    void (*end)();
    double secondsLeft = 0;
  };

  void EndSpells(Robot& robot, double seconds, bool atOnce);
  void Strike(Robot& robot);
  bool SparesChallenge(Robot& robot);
  void SkipToEndOfEvent(Robot& robot);
  void GoOffline(Robot& robot, float longest);
  void DisturbLesson(Robot& robot);
  void LeaveOffer(Robot& robot);
  void DisturbService(Robot& robot);
  void SlowServices(Robot& robot);
  void PutBoxOnTheWay(Robot& robot);
  void FillDisk(Robot& robot);
  void WantOtherAccount(Robot& robot);
  void WantWayBack(Robot& robot, double seconds);

  Engine::Random random;
  std::optional<MishapDeck> deck;
  double untilNext = 0;
  Spell offline, faults, fullDisk;
  double sinceFullDisk = 1e9;  // seconds
  bool wantsQuit = false;
  int lastLesson = 0;
  bool offerStands = false;
};

}  // namespace QIV::Debug
