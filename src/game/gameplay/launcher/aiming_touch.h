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
  enum class State { Idle, Aiming, OnWaitingBubble };
  enum class Answer { Nothing, Aim, Shoot, LoadBubble, Cancel };
  /// What a finger touches.
  enum class Place {
    Rack,           // or an empty part of the level
    WaitingBubble,  // on the launcher; a tap loads this bubble
    SwapButton,     // a tap loads the next bubble
    OtherControl    // anything else that reacts to taps, such as the other buttons of the HUD
  };
  struct Finger {
    int number = 0;      // negative for the animated finger of a tutorial
    Engine::Vec3 at{0};  // in the world
    Place place = Place::Rack;
  };

  State CurrentState() const { return state; }
  Engine::Vec3 BeganAt() const { return beganAt; }
  bool HasMoved() const { return hasMoved; }  // too far for a tap

  // ---- gestures
  Answer FingerDown(const Finger& finger, bool launcherIsReady);
  Answer FingerMoved(const Finger& finger);
  Answer FingerLifted(const Finger& finger, bool isTap);
  /// Ignores the rest of the current touch.
  void Cancel();
  /// Call this when the launcher is disabled, and at the end of a level.
  void End();
  /// Whether the finger was lifted unnoticed, as happens during a pause or while bubbles move.
  bool WasLiftedUnseen(int fingersDown, bool isPaused) const;

  // ---- a finger that comes down while the launcher can't be used
  void RememberEarlyFinger(const Finger& finger);
  void ForgetEarlyFinger() { earlyFinger.reset(); }
  Answer UpdateEarlyFinger(Engine::Vec3 at, bool isLifted, bool launcherIsReady);
  /// Call this after UpdateEarlyFinger has returned Aim, when the finger's gesture has begun.
  void AimFromStartOfEarlyFinger();

  // ---- a quick tap after these events may have been meant for something else
  void NoteOpenScreen(std::optional<Engine::Vec3> touchedAt);
  void NoteClosedBanner();
  void NoteSpecialBubble() { hurryAfterSpecialBubble.Restart(); }

 private:
  void UpdateHasMoved(Engine::Vec3 at);
  bool BeginsToAimAt(Place place) const;

  State state = State::Idle;
  int fingerNumber = 0;
  Engine::Vec3 beganAt{0};
  bool hasMoved = false, isHurried = false;
  bool isCancelled = false;  // so the rest of the touch is ignored
  std::optional<Finger> earlyFinger;
  double earlyFingerCameAt = 0;  // seconds
  // While one of these timers runs, a tap is hurried.
  Vexo::Duration hurryAfterScreen{0.5f}, hurryAfterBanner{0.8f}, hurryAfterSpecialBubble{0.6f};
  Engine::Vec3 screenTouchedAt{0};
};

}  // namespace QIV::Gameplay
