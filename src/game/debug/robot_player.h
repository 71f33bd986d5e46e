// Plays levels as a fair player would: the shot that takes most off the rack, with whichever loaded bubble,
// else a place that spoils little. A bubble that is good for nothing goes to the charge bar. It plans no turn
// ahead, and no shot with more bounces than the aim line shows.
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

  struct Move {
    enum class Kind { Shoot, Swap, Sacrifice } kind = Kind::Shoot;
    Shot shot{};
  };

  RobotPlayer(Gameplay::GameplayService& level, RobotHand& hand) : level(level), hand(hand) {}

  /// The launcher takes a shot now, and the rack stands still.
  bool Ready() const;
  /// After a swap it is asked again when it is ready.
  Move Decide() const;
  void Make(const Move& move);
  /// The best shot of the first bubble.
  Shot Choose() const;
  /// From below the launcher it aims the other way round.
  void Shoot(float degrees, bool fromBelow = false);
  Shot Foresee(float degrees) const;

 private:
  struct Rated {
    Shot shot;
    int worth;
  };
  void FindShots() const;
  Rated BestShotOf(const Gameplay::ILaunchableBubble& bubble) const;
  bool SacrificePays(int worthOfShot) const;
  Gameplay::Charger& ChargeBar() const { return dynamic_cast<Gameplay::Charger&>(*level.UI()->Charger()); }
  int Worth(const Shot& shot, const Gameplay::ILaunchableBubble& bubble) const;
  int WorthAgainstBoss(const Gameplay::RackHexField& field, const Gameplay::ILaunchableBubble& bubble) const;
  void FindMatch(Gameplay::RackHexField& field, Gameplay::BubbleType type) const;
  void FindStruck(const Gameplay::RackHexField& field) const;
  void FindBlast(Gameplay::RackHexField& center, int radius) const;
  template <class Tell>
  void FindFalling(Tell&& tell) const;

  Gameplay::GameplayService& level;
  RobotHand& hand;
  // scratch
  mutable std::vector<Shot> angles, shots;  // for each degree; one for each stretch that ends in one field
  mutable std::vector<Gameplay::RackHexField*> taken;  // by the shot that is looked at
  mutable std::vector<const Gameplay::RackHexField*> open;
  mutable std::vector<bool> reached;
};

}  // namespace QIV::Debug
