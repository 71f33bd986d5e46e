// Plays levels like a fair player: chooses the loaded bubble and the shot that remove most from the rack, or
// else a shot that does little harm. Puts useless bubbles into the charge bar. Doesn't plan ahead, and aims
// no shot with more bounces than the aim line shows. Aims perfectly unless it has a handicap.
#pragma once
#include <cstdint>
#include <limits>
#include <string_view>

#include "engine/base/random.h"
#include "game/debug/robot_hand.h"
#include "game/gameplay/level/gameplay_service.h"

namespace QIV::Debug {

/// Lets the robot make mistakes like a human player.
struct Handicap {
  float aimDeviation = 0;  // standard deviation of the aim in degrees; one bounce doubles it
  /// Shots at a target that is narrower than this are sometimes overlooked (see Shot::targetWidth). For shots
  /// that bounce, the limit is four times as high.
  float overlookedTargetWidth = 0;
  float chanceOfSecondBest = 0;  // how often the second best shot is taken: 0 … 1

  /// The handicap of a "careful", "casual" or "careless" player; a "robot" has none. Throws for other names.
  static Handicap Of(std::string_view player);
};

class RobotPlayer {
 public:
  struct Shot {
    float degrees = 0;  // 0 is straight up, 90 is to the right
    int bounces = 0;
    Gameplay::RackHexField* field = nullptr;  // where the bubble will settle
    int targetWidth = 0;                      // how many degrees of aim hit `field`
  };

  struct Move {
    enum class Kind { Shoot, Swap, Sacrifice } kind = Kind::Shoot;
    Shot shot{};
  };

  /// `seed` decides which mistakes the robot makes.
  RobotPlayer(Gameplay::GameplayService& level, RobotHand& hand, const Handicap& handicap = {},
              std::int32_t seed = 0)
      : level(level), hand(hand), handicap(handicap) {
    random.Seed(seed);
  }

  /// Whether the launcher accepts a shot now, and the rack stands still.
  bool Ready() const;
  /// Chooses whether to shoot, to swap the bubbles, or to put the loaded bubble into the charge bar
  /// ("sacrifice"). After a swap, wait until Ready() is true, and call this again.
  Move DecideMove() const;
  void MakeMove(const Move& move);
  /// The best shot for the active bubble.
  Shot ChooseShot() const;
  /// Shoots by touching a point above the launcher, in the direction of the shot. With `likeSlingshot`, the
  /// finger instead pulls the bubble down, and lets go on the HUD.
  void Shoot(float degrees, bool likeSlingshot = false);
  /// Follows a shot at this angle, with its bounces off the walls, to the field where it will settle. If the
  /// shot never reaches a bubble or the top row, its `field` is null.
  Shot TraceShot(float degrees) const;

 private:
  struct RatedShot {
    Shot shot;
    int worth;
  };
  void FindShots() const;
  void OverlookShots(Engine::Random& random) const;
  /// Considers only shots worth less than `worthLimit`.
  RatedShot BestShotFor(const Gameplay::ILaunchableBubble& bubble,
                        int worthLimit = std::numeric_limits<int>::max()) const;
  float DegreesWithHumanError(const Shot& shot, Engine::Random& random) const;
  bool IsSacrificeUseful(int worthOfShot) const;
  bool IsSwapUseful(int worthOfShot) const;
  Gameplay::Charger& ChargeBar() const { return dynamic_cast<Gameplay::Charger&>(*level.UI()->Charger()); }
  int Worth(const Shot& shot, const Gameplay::ILaunchableBubble& bubble) const;
  int WorthAgainstBoss(const Gameplay::RackHexField& field, const Gameplay::ILaunchableBubble& bubble) const;
  int WorthWithoutPop(const Shot& shot, int groupSize) const;
  void FindGroup(Gameplay::RackHexField& field, Gameplay::BubbleType type) const;
  void AddStruckNeighbours(const Gameplay::RackHexField& field) const;
  void AddFieldsInBlast(Gameplay::RackHexField& center, int radius) const;
  template <class Callback>
  void ForEachFallingField(Callback&& callback) const;

  Gameplay::GameplayService& level;
  RobotHand& hand;
  Handicap handicap;
  mutable Engine::Random random;  // for mistakes
  // Buffers for reuse. `shotsByAngle` has a shot for each degree. Of neighbouring shots that hit the same
  // field, `shots` has only the middle one.
  mutable std::vector<Shot> shotsByAngle, shots;
  mutable std::vector<Gameplay::RackHexField*> removedFields;  // fields that the shot would empty
  mutable std::vector<const Gameplay::RackHexField*> fieldsToVisit;
  mutable std::vector<bool> isVisited;
};

}  // namespace QIV::Debug
