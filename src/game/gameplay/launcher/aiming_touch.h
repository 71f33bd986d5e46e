// Decides what a touch does in a level: aim, shoot, load another bubble, or nothing.
#pragma once
#include <optional>

#include "engine/base/math.h"
#include "game/core/time/duration.h"

namespace QIV::Gameplay {

/// Follows the finger that aims. The launcher reports the finger's gestures to this class, and does what the
/// returned Answer says.
class AimingTouch {
 public:
  enum class State { Idle, Aiming, OnSwapButton };
  enum class Answer { Nothing, Aim, Shoot, LoadBubble, Cancel };
  struct Finger {
    int number = 0;      // negative for the animated finger of a tutorial
    Engine::Vec3 at{0};  // in the world
    bool onHud = false;
    bool onSwapButton = false;  // or on a waiting bubble beside it
  };

  State CurrentState() const { return state; }
  Engine::Vec3 BeganAt() const { return beganAt; }
  bool HasMoved() const { return hasMoved; }  // too far for a tap

  // ---- gestures
  Answer Began(const Finger& finger, bool launcherIsReady);
  Answer Moved(const Finger& finger);
  Answer Lifted(const Finger& finger, bool isTap);
  /// Ignores the rest of the current touch.
  void Cancel();
  /// Call this when the launcher is disabled, and at the end of a level.
  void End();
  /// Whether the finger was lifted unnoticed, as happens during a pause or while bubbles move.
  bool WasLiftedUnseen(int fingersDown, bool isPaused) const;

  // ---- a finger that comes down while the launcher can't be used
  void CameEarly(const Finger& finger);
  void ForgetEarly() { early.reset(); }
  /// Returns Aim when the launcher is ready and the player isn't just tapping. Returns LoadBubble when the
  /// player has tapped the swap button.
  Answer FollowEarly(Engine::Vec3 at, bool isLifted, bool launcherIsReady);
  /// Call this after FollowEarly has returned Aim, when the finger's gesture has begun.
  void EarlyHasBegun();

  // ---- a quick tap after these events may have been meant for something else
  void ScreenIsOpen(std::optional<Engine::Vec3> touchedAt);
  void BannerHasGone();
  void SpecialBubbleHasCome() { afterSpecialBubble.Restart(); }

 private:
  void FollowTo(Engine::Vec3 at);

  State state = State::Idle;
  int number = 0;
  Engine::Vec3 beganAt{0};
  bool hasMoved = false, isHurried = false;
  bool lostFocus = false;  // the touch was cancelled, so the rest of it is ignored
  std::optional<Finger> early;
  double earlySince = 0;
  Vexo::Duration afterScreen{0.5f}, afterBanner{0.8f}, afterSpecialBubble{0.6f};
  Engine::Vec3 screenTouchedAt{0};
};

}  // namespace QIV::Gameplay
