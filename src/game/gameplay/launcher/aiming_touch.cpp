#include "game/gameplay/launcher/aiming_touch.h"

#include <utility>

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;

namespace {
constexpr float minPullDistance = 0.4f;        // world units; a finger that only taps moves less
constexpr double maxTapSeconds = 0.2;          // with a longer touch, the player aims
constexpr float maxDoubleTapDistance = 1.25f;  // world units between the two taps

float Distance(Vec3 a, Vec3 b) { return glm::distance(Vec2(a), Vec2(b)); }
}  // namespace

// ---- gestures

/// A hurried tap was probably meant for something that was there a moment ago, so FingerLifted ignores it.
AimingTouch::Answer AimingTouch::FingerDown(const Finger& finger, bool launcherIsReady) {
  fingerNumber = finger.number;
  beganAt = finger.at;
  hasMoved = isCancelled = false;
  // After a screen has closed, only taps near the last touch on that screen are hurried.
  isHurried = hurryAfterBanner.Running() || hurryAfterSpecialBubble.Running() ||
              (hurryAfterScreen.Running() && Distance(beganAt, screenTouchedAt) < maxDoubleTapDistance);
  const bool swapButtonHandlesTouch = finger.onHud && finger.onSwapButton;
  if (swapButtonHandlesTouch) return Answer::Nothing;
  if (finger.onHud) return Answer::Cancel;
  if (!launcherIsReady) return Answer::Nothing;
  state = finger.onSwapButton ? State::OnSwapButton : State::Aiming;
  return Answer::Aim;  // on the swap button, the launcher then finds that the aim isn't valid
}

AimingTouch::Answer AimingTouch::FingerMoved(const Finger& finger) {
  if (isCancelled) return Answer::Nothing;
  // Only the finger that began this touch may aim and shoot.
  if (finger.number != fingerNumber) return Answer::Cancel;
  if (state == State::Aiming) {
    UpdateHasMoved(finger.at);
    return Answer::Aim;
  }
  // A finger that leaves the swap button for the rack begins to aim. Its next movement returns Aim.
  const bool staysOnSwapButton = state == State::OnSwapButton && finger.onSwapButton;
  if (!finger.onHud && !staysOnSwapButton) state = State::Aiming;
  return Answer::Nothing;
}

AimingTouch::Answer AimingTouch::FingerLifted(const Finger& finger, bool isTap) {
  const State lastState = std::exchange(state, State::Idle);
  const bool wasCancelled = std::exchange(isCancelled, false);
  if (wasCancelled) return Answer::Nothing;
  if (lastState == State::OnSwapButton && finger.onSwapButton) return Answer::LoadBubble;
  // The tap came just after the screen had changed, so it was probably not meant for the launcher.
  if (isTap && isHurried && !hasMoved) return Answer::Cancel;
  UpdateHasMoved(finger.at);  // HasMoved decides whether a finger below the launcher may shoot
  return lastState == State::Aiming ? Answer::Shoot : Answer::Nothing;
}

void AimingTouch::UpdateHasMoved(Vec3 at) { hasMoved |= Distance(at, beganAt) > minPullDistance; }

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
  const bool isOnOtherButton = finger.onHud && !finger.onSwapButton;
  if (isOnOtherButton) return;
  earlyFinger = finger;
  earlyFingerCameAt = Vexo::Time::Now();
}

/// Follows a finger that came down while the launcher couldn't be used. Returns Aim when the launcher is
/// ready and the player isn't just tapping. Returns LoadBubble when the player has tapped the swap button or
/// a waiting bubble.
AimingTouch::Answer AimingTouch::FollowEarlyFinger(Vec3 at, bool isLifted, bool launcherIsReady) {
  if (!earlyFinger) return Answer::Nothing;
  const bool hasLeftItsPlace = Distance(at, earlyFinger->at) > minPullDistance;
  if (isLifted) {
    const bool wasOnSwapButton = earlyFinger->onSwapButton;
    earlyFinger.reset();
    return wasOnSwapButton && !hasLeftItsPlace ? Answer::LoadBubble : Answer::Nothing;
  }
  const bool mayBeTap = !hasLeftItsPlace && Vexo::Time::Now() - earlyFingerCameAt <= maxTapSeconds;
  return launcherIsReady && !earlyFinger->onSwapButton && !mayBeTap ? Answer::Aim : Answer::Nothing;
}

void AimingTouch::AimWithEarlyFinger() {
  // The finger came down outside the swap button. So it aims, even if it is on the button now.
  beganAt = earlyFinger->at;
  if (state == State::OnSwapButton) state = State::Aiming;
  earlyFinger.reset();
}

// ---- hurried taps

/// Called in each frame while a screen is open. `touchedAt` is where a finger touches the screen now.
void AimingTouch::NoteOpenScreen(std::optional<Vec3> touchedAt) {
  if (touchedAt) screenTouchedAt = *touchedAt;
  // After a touch on this screen, restarts the timer in each frame, so that it ends after the screen has
  // closed.
  if (touchedAt || hurryAfterScreen.Running()) hurryAfterScreen.Restart();
}

void AimingTouch::NoteClosedBanner() {
  // Not needed if the player has tapped the banner away. In that case, `hurryAfterScreen` is already running.
  if (!hurryAfterScreen.Running()) hurryAfterBanner.Start();
}

}  // namespace QIV::Gameplay
