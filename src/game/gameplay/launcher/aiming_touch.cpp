#include "game/gameplay/launcher/aiming_touch.h"

#include <utility>

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;

namespace {
constexpr float shortestPull = 0.4f;       // units; a finger that only taps moves less
constexpr double longestTap = 0.2;         // seconds; with a longer touch, the player aims
constexpr float reachOfDoubleTap = 1.25f;  // units between its two taps

float Distance(Vec3 a, Vec3 b) { return glm::distance(Vec2(a), Vec2(b)); }
}  // namespace

// ---- gestures

AimingTouch::Answer AimingTouch::Began(const Finger& finger, bool launcherIsReady) {
  number = finger.number;
  beganAt = finger.at;
  hasMoved = lostFocus = false;
  // A hurried tap was probably meant for something that was there a moment ago. After a screen has closed,
  // only taps near the last touch on that screen are hurried.
  isHurried = afterBanner.Running() || afterSpecialBubble.Running() ||
              (afterScreen.Running() && Distance(beganAt, screenTouchedAt) < reachOfDoubleTap);
  if (finger.onHud) return finger.onSwapButton ? Answer::Nothing : Answer::Cancel;
  if (!launcherIsReady) return Answer::Nothing;
  state = finger.onSwapButton ? State::OnSwapButton : State::Aiming;
  return Answer::Aim;
}

AimingTouch::Answer AimingTouch::Moved(const Finger& finger) {
  if (lostFocus) return Answer::Nothing;
  // Only the finger that began this touch may aim and shoot.
  if (finger.number != number) return Answer::Cancel;
  if (state == State::Aiming) {
    FollowTo(finger.at);
    return Answer::Aim;
  }
  const bool staysOnSwapButton = state == State::OnSwapButton && finger.onSwapButton;
  if (!finger.onHud && !staysOnSwapButton) state = State::Aiming;
  return Answer::Nothing;
}

AimingTouch::Answer AimingTouch::Lifted(const Finger& finger, bool isTap) {
  const State before = std::exchange(state, State::Idle);
  if (std::exchange(lostFocus, false)) return Answer::Nothing;
  if (before == State::OnSwapButton && finger.onSwapButton) return Answer::LoadBubble;
  if (isTap && isHurried && !hasMoved) return Answer::Cancel;
  FollowTo(finger.at);
  return before == State::Aiming ? Answer::Shoot : Answer::Nothing;
}

void AimingTouch::FollowTo(Vec3 at) { hasMoved |= Distance(at, beganAt) > shortestPull; }

void AimingTouch::Cancel() {
  state = State::Idle;
  lostFocus = true;
}

void AimingTouch::End() {
  state = State::Idle;
  early.reset();
}

/// `fingersDown` doesn't include the animated finger of a tutorial, whose number is negative. So this finger
/// may still be down when `fingersDown` is 0. But a pause always ends its touch.
bool AimingTouch::WasLiftedUnseen(int fingersDown, bool isPaused) const {
  return state != State::Idle && fingersDown == 0 && (isPaused || number >= 0);
}

// ---- early fingers

void AimingTouch::CameEarly(const Finger& finger) {
  if (finger.onHud && !finger.onSwapButton) return;
  early = finger;
  earlySince = Vexo::Time::Now();
}

AimingTouch::Answer AimingTouch::FollowEarly(Vec3 at, bool isLifted, bool launcherIsReady) {
  if (!early) return Answer::Nothing;
  const bool moved = Distance(at, early->at) > shortestPull;
  if (isLifted) {
    const bool wasOnSwapButton = early->onSwapButton;
    early.reset();
    return wasOnSwapButton && !moved ? Answer::LoadBubble : Answer::Nothing;
  }
  const bool mayBeTap = !moved && Vexo::Time::Now() - earlySince <= longestTap;
  return launcherIsReady && !early->onSwapButton && !mayBeTap ? Answer::Aim : Answer::Nothing;
}

void AimingTouch::EarlyHasBegun() {
  // The finger came down outside the swap button. So it aims, even if it is on the button now.
  beganAt = early->at;
  if (state == State::OnSwapButton) state = State::Aiming;
  early.reset();
}

// ---- hurried taps

void AimingTouch::ScreenIsOpen(std::optional<Vec3> touchedAt) {
  if (touchedAt) screenTouchedAt = *touchedAt;
  // Called in each frame while a screen is open. After a touch on this screen, keeps the timer running until
  // the screen has closed.
  if (touchedAt || afterScreen.Running()) afterScreen.Restart();
}

void AimingTouch::BannerHasGone() {
  // Not needed if the player has tapped the banner away. In that case, `afterScreen` is already running.
  if (!afterScreen.Running()) afterBanner.Start();
}

}  // namespace QIV::Gameplay
