// Plays levels as a careful beginner would: the shot that takes most off the rack, else a place that spoils
// little.
#pragma once
#include "game/debug/robot_hand.h"
#include "game/gameplay/level/gameplay_service.h"

namespace QIV::Debug {

class RobotPlayer {
 public:
  struct Shot {
    float degrees = 0;  // to the right of straight up
    int bounces = 0;
    Gameplay::RackHexField* field = nullptr;  // where it will settle
  };

  RobotPlayer(Gameplay::GameplayService& level, RobotHand& hand) : level(level), hand(hand) {}

  /// The launcher takes a shot now, and the rack stands still.
  bool Ready() const;
  Shot Choose() const;
  /// From below the launcher it aims the other way round.
  void Shoot(float degrees, bool fromBelow = false);
  Shot Foresee(float degrees) const;

 private:
  int Worth(const Shot& shot) const;
  int WorthAgainstBoss(const Gameplay::RackHexField& field) const;
  void FindMatch(Gameplay::RackHexField& field, Gameplay::BubbleType type) const;
  void FindStruck(const Gameplay::RackHexField& field) const;
  void FindBlast(Gameplay::RackHexField& center, int radius) const;
  template <class Tell>
  void FindFalling(Tell&& tell) const;

  Gameplay::GameplayService& level;
  RobotHand& hand;
  // scratch
  mutable std::vector<Shot> shots;
  mutable std::vector<Gameplay::RackHexField*> taken;  // by the shot that is looked at
  mutable std::vector<const Gameplay::RackHexField*> open;
  mutable std::vector<bool> reached;
};

}  // namespace QIV::Debug
