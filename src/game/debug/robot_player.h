// Plays levels as a fair player would: the shot that takes most off the rack, with whichever loaded bubble,
// else a place that spoils little. A bubble that is good for nothing goes to the charge bar. It plans no turn
// ahead, and no shot with more bounces than the aim line shows. Without a handicap it never misses.
#pragma once
#include <cstdint>
#include <limits>
#include <string_view>

#include "engine/base/random.h"
#include "game/debug/robot_hand.h"
#include "game/gameplay/level/gameplay_service.h"

namespace QIV::Debug {

/// What a person gets wrong.
struct Handicap {
  float astray = 0;       // degrees by which the aim deviates (standard deviation); each bounce adds as much
  float noticedFrom = 0;  // degrees of room from which a shot is always noticed; with a bounce four times
  float secondBest = 0;   // how often the second best shot is taken: 0 … 1

  /// Of a "robot", who has none, and of people: "careful", "casual" and "careless". Throws at another name.
  static Handicap Of(std::string_view player);
};

class RobotPlayer {
 public:
  struct Shot {
    float degrees = 0;  // to the right of straight up
    int bounces = 0;
    Gameplay::RackHexField* field = nullptr;  // where it will settle
    int room = 0;                             // degrees that lead there
  };

  struct Move {
    enum class Kind { Shoot, Swap, Sacrifice } kind = Kind::Shoot;
    Shot shot{};
  };

  /// The same luck gives the same mistakes.
  RobotPlayer(Gameplay::GameplayService& level, RobotHand& hand, const Handicap& handicap = {},
              std::int32_t luck = 0)
      : level(level), hand(hand), handicap(handicap) {
    this->luck.Seed(luck);
  }

  /// The launcher takes a shot now, and the rack stands still.
  bool Ready() const;
  /// After a swap it is asked again when it is ready.
  Move Decide() const;
  void Make(const Move& move);
  /// The best shot of the first bubble.
  Shot Choose() const;
  /// From below the launcher it aims the other way round: a quick pull that ends on the charge bar.
  void Shoot(float degrees, bool fromBelow = false);
  Shot Foresee(float degrees) const;

 private:
  struct Rated {
    Shot shot;
    int worth;
  };
  void FindShots() const;
  void OverlookShots(Engine::Random& chance) const;
  /// Of those worth less than `below`.
  Rated BestShotOf(const Gameplay::ILaunchableBubble& bubble,
                   int below = std::numeric_limits<int>::max()) const;
  float WhereTheFingerLifts(const Shot& shot, Engine::Random& chance) const;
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
  Handicap handicap;
  mutable Engine::Random luck;
  // scratch
  mutable std::vector<Shot> angles, shots;  // for each degree; one for each stretch that ends in one field
  mutable std::vector<Gameplay::RackHexField*> taken;  // by the shot that is looked at
  mutable std::vector<const Gameplay::RackHexField*> open;
  mutable std::vector<bool> reached;
};

}  // namespace QIV::Debug
