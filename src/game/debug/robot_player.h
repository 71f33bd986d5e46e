// Plays levels as a careful beginner would: the largest match in reach, else a place that spoils little.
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

  /// The launcher takes a shot now.
  bool Ready() const;
  Shot Choose() const;
  /// From below the launcher it aims the other way round.
  void Shoot(float degrees, bool fromBelow = false);
  Shot Foresee(float degrees) const;

 private:
  int Worth(const Shot& shot) const;
  int MatchSize(const Gameplay::RackHexField& field, Gameplay::BubbleType type) const;

  Gameplay::GameplayService& level;
  RobotHand& hand;
  mutable std::vector<const Gameplay::RackHexField*> group;
};

}  // namespace QIV::Debug
