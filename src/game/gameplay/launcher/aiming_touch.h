// Which touch counts, and for what.
#pragma once
#include <optional>

#include "engine/base/math.h"
#include "game/core/time/duration.h"

namespace QIV::Gameplay {

/// Follows the finger that aims. The launcher tells it what happens, and does what it answers.
class AimingTouch {
 public:
  enum class State { Idle, Aiming, OnSwapButton };
  enum class Answer { Nothing, Aim, Shoot, LoadBubble, Cancel };
  struct Finger {
    int number = 0;      // below 0: the tutorial's, which is no touch
    Engine::Vec3 at{0};  // in the world
    bool onHud = false;
    bool onSwapButton = false;  // or on a waiting bubble beside it
  };

  State CurrentState() const { return state; }
  Engine::Vec3 BeganAt() const { return beganAt; }
  bool HasMoved() const { return hasMoved; }  // further than a tap

  // ---- gestures
  Answer Began(const Finger& finger, bool launcherIsReady);
  Answer Moved(const Finger& finger);
  Answer Lifted(const Finger& finger, bool isTap);
  /// The finger that is down counts for nothing any more.
  void Cancel();
  /// The launcher can't be used any more.
  void End();
  /// No gesture tells of a finger that is lifted during a pause or while the bubbles move.
  bool WasLiftedUnseen(int fingersDown, bool isPaused) const;

  // ---- a finger that comes down while the launcher can't be used
  void CameEarly(const Finger& finger);
  void ForgetEarly() { early.reset(); }
  /// It aims, or its tap loads a bubble, as soon as that can.
  Answer FollowEarly(Engine::Vec3 at, bool isLifted, bool launcherIsReady);
  /// After the answer Aim, when its gesture has begun.
  void EarlyHasBegun();

  // ---- what a hurried tap may have been meant for
  void ScreenIsOpen(std::optional<Engine::Vec3> touchedAt);
  void BannerHasGone();
  void SpecialBubbleHasCome() { afterSpecialBubble.Restart(); }

 private:
  void FollowTo(Engine::Vec3 at);

  State state = State::Idle;
  int number = 0;
  Engine::Vec3 beganAt{0};
  bool hasMoved = false, isCancelled = false, isHurried = false;
  std::optional<Finger> early;
  double earlySince = 0;
  Vexo::Duration afterScreen{0.5f}, afterBanner{0.8f}, afterSpecialBubble{0.6f};
  Engine::Vec3 screenTouchedAt{0};
};

}  // namespace QIV::Gameplay
