// Decides what a touch does in a level: aim, shoot, load another bubble, or nothing.
#pragma once
#include <optional>

#include "engine/base/math.h"
#include "game/core/time/duration.h"

namespace QIV::Gameplay {

/// Follows the finger that aims. The launcher reports the finger's gestures to this class, and does what the
/// returned LauncherAction says.
class AimingTouch {
 public:
  enum class State { Idle, Aiming, OnWaitingBubble };
  enum class LauncherAction {
    Nothing,
    UpdateAim,  // shows the aim line if the finger may aim from its position
    Shoot,
    LoadBubble,  // a waiting bubble moves into the first slot
    CancelTouch  // hides the aim line, and ignores the finger until it is lifted
  };
  /// The control that a finger touches. A tap presses it.
  enum class Control {
    None,           // the finger is on the rack or an empty part of the level
    WaitingBubble,  // on the launcher; a tap loads this bubble
    SwapButton,     // a tap loads the next bubble
    Other           // anything else that reacts to taps, such as the other buttons of the HUD
  };
  struct Finger {
    int number = 0;            // negative for the animated finger of a tutorial
    Engine::Vec3 position{0};  // in the world
    Control control = Control::None;
  };

  State CurrentState() const { return state; }
  Engine::Vec3 BeganAt() const { return beganAt; }
  bool HasMoved() const { return hasMoved; }  // too far for a tap

  // ---- gestures
  LauncherAction FingerDown(const Finger& finger, bool launcherIsReady);
  LauncherAction FingerMoved(const Finger& finger);
  LauncherAction FingerLifted(const Finger& finger, bool isTap);
  /// Ignores the rest of the current touch.
  void Cancel();
  /// Call this when the launcher is disabled, and at the end of a level.
  void End();
  /// Whether the finger was lifted unnoticed, as happens during a pause or while bubbles move.
  bool WasLiftedUnseen(int fingersDown, bool isPaused) const;

  // ---- a finger that comes down while the launcher can't be used
  void RememberEarlyFinger(const Finger& finger);
  void ForgetEarlyFinger() { earlyFinger.reset(); }
  /// Whether the finger, which is at `position` now, does more than a tap.
  bool EarlyFingerWantsToAim(Engine::Vec3 position) const;
  /// Whether the finger, which was lifted at `position`, has tapped a waiting bubble or the swap button.
  bool EarlyFingerTapsBubble(Engine::Vec3 position) const;
  /// Call this when the launcher is ready and the finger's gesture has begun.
  void AimFromStartOfEarlyFinger();

  // ---- a tap right after these events may have been meant for something else
  /// Call this in each frame while a UI screen is open.
  void RememberTouchOnScreen(std::optional<Engine::Vec3> touchedAt);
  void IgnoreTapsRightAfterBanner();
  void IgnoreTapsRightAfterSpecialBubble() { timeAfterSpecialBubble.Restart(); }

 private:
  void UpdateHasMoved(Engine::Vec3 position);
  bool BeginsToAimOn(Control control) const;
  bool HasTargetJustDisappeared(Engine::Vec3 position);

  State state = State::Idle;
  int fingerNumber = 0;
  Engine::Vec3 beganAt{0};
  bool hasMoved = false;
  bool mayBeLateTap = false;  // a tap is ignored, as its target may have disappeared a moment before
  bool isCancelled = false;   // so the rest of the touch is ignored
  std::optional<Finger> earlyFinger;
  double earlyFingerCameAt = 0;  // seconds
  // A touch that begins while one of these timers runs ignores a tap.
  Vexo::Duration timeAfterScreen{0.5f}, timeAfterBanner{0.8f}, timeAfterSpecialBubble{0.6f};
  Engine::Vec3 screenTouchedAt{0};
};

}  // namespace QIV::Gameplay
