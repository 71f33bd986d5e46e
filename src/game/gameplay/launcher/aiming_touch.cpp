#include "game/gameplay/launcher/aiming_touch.h"

#include <utility>

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;

namespace {
constexpr float minPullDistance = 0.4f;        // world units; a finger that only taps moves less
constexpr double maxTapSeconds = 0.2;          // with a longer touch, the player aims
constexpr float maxDoubleTapDistance = 1.25f;  // world units between the two taps

float Distance(Vec3 a, Vec3 b) { return glm::distance(Vec2(a), Vec2(b)); }

/// Whether a tap there loads another bubble.
bool LoadsBubble(AimingTouch::Control control) {
  return control == AimingTouch::Control::WaitingBubble || control == AimingTouch::Control::SwapButton;
}
}  // namespace

// ---- gestures

/// A hurried tap was probably meant for something that was there a moment ago, so FingerLifted ignores it.
AimingTouch::LauncherAction AimingTouch::FingerDown(const Finger& finger, bool launcherIsReady) {
  fingerNumber = finger.number;
  beganAt = finger.position;
  hasMoved = isCancelled = false;
  // After a screen has closed, only taps near the last touch on that screen are hurried.
  ignoresTap = timeAfterBanner.Running() || timeAfterSpecialBubble.Running() ||
               (timeAfterScreen.Running() && Distance(beganAt, screenTouchedAt) < maxDoubleTapDistance);
  if (finger.control == Control::Other) return LauncherAction::CancelTouch;
  if (finger.control == Control::SwapButton)
    return LauncherAction::Nothing;  // this button handles its taps itself
  if (!launcherIsReady) return LauncherAction::Nothing;
  state = finger.control == Control::WaitingBubble ? State::OnWaitingBubble : State::Aiming;
  return LauncherAction::UpdateAim;  // on a waiting bubble, the launcher then finds that the aim isn't valid
}

AimingTouch::LauncherAction AimingTouch::FingerMoved(const Finger& finger) {
  if (isCancelled) return LauncherAction::Nothing;
  // Only the finger that began this touch may aim and shoot.
  if (finger.number != fingerNumber) return LauncherAction::CancelTouch;
  if (state != State::Aiming) {
    if (BeginsToAimOn(finger.control)) state = State::Aiming;  // its next movement returns UpdateAim
    return LauncherAction::Nothing;
  }
  UpdateHasMoved(finger.position);
  return LauncherAction::UpdateAim;
}

/// Whether a finger that doesn't aim yet begins to aim when it moves onto this control.
bool AimingTouch::BeginsToAimOn(Control control) const {
  const bool mayStillBeTap = state == State::OnWaitingBubble && control == Control::WaitingBubble;
  const bool isOnHud = control == Control::SwapButton || control == Control::Other;
  return !mayStillBeTap && !isOnHud;
}

AimingTouch::LauncherAction AimingTouch::FingerLifted(const Finger& finger, bool isTap) {
  const State lastState = std::exchange(state, State::Idle);
  const bool wasCancelled = std::exchange(isCancelled, false);
  if (wasCancelled) return LauncherAction::Nothing;
  if (lastState == State::OnWaitingBubble && LoadsBubble(finger.control)) return LauncherAction::LoadBubble;
  // The tap came just after the screen had changed, so it was probably not meant for the launcher.
  if (isTap && ignoresTap && !hasMoved) return LauncherAction::CancelTouch;
  // The launcher asks for HasMoved() before it shoots, as a mere tap below the launcher doesn't shoot.
  UpdateHasMoved(finger.position);
  return lastState == State::Aiming ? LauncherAction::Shoot : LauncherAction::Nothing;
}

void AimingTouch::UpdateHasMoved(Vec3 position) { hasMoved |= Distance(position, beganAt) > minPullDistance; }

void AimingTouch::Cancel() {
  state = State::Idle;
  isCancelled = true;
}

void AimingTouch::End() {
  state = State::Idle;
  earlyFinger.reset();
}

/// `fingersDown` doesn't include the animated finger of a tutorial, whose number is negative. So this finger
/// may still be down when `fingersDown` is 0. But a pause always ends its touch.
bool AimingTouch::WasLiftedUnseen(int fingersDown, bool isPaused) const {
  return state != State::Idle && fingersDown == 0 && (isPaused || fingerNumber >= 0);
}

// ---- early fingers: they come down while the launcher can't be used

void AimingTouch::RememberEarlyFinger(const Finger& finger) {
  if (finger.control == Control::Other) return;
  earlyFinger = finger;
  earlyFingerCameAt = Vexo::Time::Now();
}

/// Follows a finger that came down while the launcher couldn't be used. Returns UpdateAim when the launcher
/// is ready and the player isn't just tapping. Returns LoadBubble when the player has tapped the swap button
/// or a waiting bubble.
AimingTouch::LauncherAction AimingTouch::UpdateEarlyFinger(Vec3 position, bool isLifted,
                                                           bool launcherIsReady) {
  if (!earlyFinger) return LauncherAction::Nothing;
  const bool hasLeftItsPlace = Distance(position, earlyFinger->position) > minPullDistance;
  const bool tapLoadsBubble = LoadsBubble(earlyFinger->control);
  if (isLifted) {
    earlyFinger.reset();
    return tapLoadsBubble && !hasLeftItsPlace ? LauncherAction::LoadBubble : LauncherAction::Nothing;
  }
  const bool mayBeTap = !hasLeftItsPlace && Vexo::Time::Now() - earlyFingerCameAt <= maxTapSeconds;
  return launcherIsReady && !tapLoadsBubble && !mayBeTap ? LauncherAction::UpdateAim
                                                         : LauncherAction::Nothing;
}

/// Lets the gesture begin where the finger came down, not where it is now. It didn't come down on a waiting
/// bubble, so it aims even if it is on one now.
void AimingTouch::AimFromStartOfEarlyFinger() {
  beganAt = earlyFinger->position;
  if (state == State::OnWaitingBubble) state = State::Aiming;
  earlyFinger.reset();
}

// ---- taps that were meant for something else

/// Called in each frame while a screen is open. `touchedAt` is where a finger touches the screen now.
void AimingTouch::IgnoreTapsRightAfterScreen(std::optional<Vec3> touchedAt) {
  if (touchedAt) screenTouchedAt = *touchedAt;
  // After a touch on this screen, restarts the timer in each frame, so that it ends after the screen has
  // closed.
  if (touchedAt || timeAfterScreen.Running()) timeAfterScreen.Restart();
}

void AimingTouch::IgnoreTapsRightAfterBanner() {
  // Not needed if the player has tapped the banner away. In that case, `timeAfterScreen` is already running.
  if (!timeAfterScreen.Running()) timeAfterBanner.Start();
}

}  // namespace QIV::Gameplay
