#include "game/gameplay/launcher/aiming_touch.h"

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

AimingTouch::LauncherAction AimingTouch::FingerDown(const Finger& finger, bool launcherIsReady) {
  fingerNumber = finger.number;
  beganAt = finger.position;
  hasMoved = isCancelled = false;
  mayBeLateTap = HasTargetJustDisappeared(finger.position);
  if (finger.control == Control::Other) return LauncherAction::CancelTouch;
  if (finger.control == Control::SwapButton) return LauncherAction::Nothing;  // the button handles the tap
  if (!launcherIsReady) return LauncherAction::Nothing;
  const bool mayTapWaitingBubble = finger.control == Control::WaitingBubble;
  state = mayTapWaitingBubble ? State::OnWaitingBubble : State::Aiming;
  return LauncherAction::UpdateAim;  // the launcher shows no aim line if the finger is on a waiting bubble
}

/// Whether a screen, a banner or another bubble was at this position a moment ago, so that the player may
/// have wanted to tap that.
bool AimingTouch::HasTargetJustDisappeared(Vec3 position) {
  if (timeAfterBanner.Running() || timeAfterSpecialBubble.Running()) return true;
  // The second tap on a button of a screen may come when the first one has already closed the screen.
  return timeAfterScreen.Running() && Distance(position, screenTouchedAt) < maxDoubleTapDistance;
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
  const State lastState = state;
  const bool wasCancelled = isCancelled;
  state = State::Idle;
  isCancelled = false;
  if (wasCancelled) return LauncherAction::Nothing;
  if (lastState == State::OnWaitingBubble && LoadsBubble(finger.control)) return LauncherAction::LoadBubble;
  // For example, the player wanted to close a screen that closed by itself just before the tap.
  const bool isLateTap = isTap && mayBeLateTap && !hasMoved;
  if (isLateTap) return LauncherAction::CancelTouch;
  // Before it shoots, the launcher asks HasMoved(), because a mere tap below the launcher must not shoot.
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

bool AimingTouch::EarlyFingerWantsToAim(Vec3 position) const {
  if (!earlyFinger || LoadsBubble(earlyFinger->control)) return false;
  const bool isLongerThanTap = Vexo::Time::Now() - earlyFingerCameAt > maxTapSeconds;
  return isLongerThanTap || Distance(position, earlyFinger->position) > minPullDistance;
}

bool AimingTouch::EarlyFingerTapsBubble(Vec3 position) const {
  return earlyFinger && LoadsBubble(earlyFinger->control) &&
         Distance(position, earlyFinger->position) <= minPullDistance;
}

/// Lets the gesture begin where the finger came down, not where it is now. It didn't come down on a waiting
/// bubble, so it aims even if it is on one now.
void AimingTouch::AimFromStartOfEarlyFinger() {
  beganAt = earlyFinger->position;
  if (state == State::OnWaitingBubble) state = State::Aiming;
  earlyFinger.reset();
}

// ---- taps that were meant for something else

/// `touchedAt` is where a finger touches the screen now. A tap there is ignored until shortly after the
/// screen has closed.
void AimingTouch::RememberTouchOnScreen(std::optional<Vec3> touchedAt) {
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
