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
  using Fields = std::vector<Gameplay::RackHexField*>;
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
  Move DecideMove();
  void MakeMove(const Move& move);
  /// The best shot for the active bubble.
  Shot ChooseShot();
  /// Shoots by touching a point above the launcher, in the direction of the shot.
  void Shoot(float degrees);
  /// Shoots by pulling a finger down from the launcher, away from the direction of the shot.
  void ShootLikeSlingshot(float degrees);
  /// Follows a shot at this angle, with its bounces off the walls, to the field where it will settle. If the
  /// shot never reaches a bubble or the top row, its `field` is null.
  Shot TraceShot(float degrees) const;

 private:
  struct RatedShot {
    Shot shot;
    int worth;
  };
  Engine::Vec3 PointFromLauncher(float degrees, float distance) const;
  void FindShots();
  void OverlookShots();
  /// Considers only shots worth less than `worthLimit`.
  RatedShot BestShotFor(const Gameplay::ILaunchableBubble& bubble,
                        int worthLimit = std::numeric_limits<int>::max());
  float DegreesWithHumanError(const Shot& shot);
  bool CanSacrifice() const;
  bool IsSacrificeUseful(int worthOfShot) const;
  bool IsSwapUseful(int worthOfShot);
  Gameplay::Charger& ChargeBar() const { return dynamic_cast<Gameplay::Charger&>(*level.UI()->Charger()); }
  int WorthOfShot(const Shot& shot, const Gameplay::ILaunchableBubble& bubble);
  int WorthAgainstBoss(const Gameplay::RackHexField& field, const Gameplay::ILaunchableBubble& bubble) const;
  int WorthOfPop(const Gameplay::RackHexField& field, const Fields& removedFields);
  int WorthWithoutPop(const Shot& shot, const Fields& group) const;
  const Fields& FindGroup(Gameplay::RackHexField& field, Gameplay::BubbleType type);
  const Fields& FindRemovedFields(Gameplay::RackHexField& field, const Gameplay::ILaunchableBubble& bubble,
                                  const Fields& group);
  template <class Callback>
  void ForEachFallingField(const Fields& removedFields, Callback&& callback);

  Gameplay::GameplayService& level;
  RobotHand& hand;
  Handicap handicap;
  Engine::Random random;  // for mistakes
  // Buffers for reuse. `shotsByAngle` has a shot for each degree. Of neighbouring shots that hit the same
  // field, `shots` has only the middle one.
  std::vector<Shot> shotsByAngle, shots;
  Fields groupBuffer, removedBuffer;
  std::vector<const Gameplay::RackHexField*> fieldsToVisit;
  std::vector<bool> isVisited;
};

}  // namespace QIV::Debug
