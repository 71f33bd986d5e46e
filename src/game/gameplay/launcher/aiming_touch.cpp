#include "game/gameplay/launcher/aiming_touch.h"

#include <utility>

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;

namespace {
constexpr float shortestPull = 0.4f;       // units; a finger that only taps moves less
constexpr double longestTap = 0.2;         // seconds until an early finger aims if it doesn't move
constexpr float reachOfDoubleTap = 1.25f;  // units between its two taps

float Distance(Vec3 a, Vec3 b) { return glm::distance(Vec2(a), Vec2(b)); }
}  // namespace

// ---- gestures

AimingTouch::Answer AimingTouch::Began(const Finger& finger, bool launcherIsReady) {
  number = finger.number;
  beganAt = finger.at;
  hasMoved = lostFocus = false;
  // A quick tap now was probably meant for what was there a moment ago. After a screen has closed, this only
  // applies to taps near the last touch on that screen.
  isHurried = afterBanner.Running() || afterSpecialBubble.Running() ||
              (afterScreen.Running() && Distance(beganAt, screenTouchedAt) < reachOfDoubleTap);
  if (finger.onHud) return finger.onSwapButton ? Answer::Nothing : Answer::Cancel;
  if (!launcherIsReady) return Answer::Nothing;
  state = finger.onSwapButton ? State::OnSwapButton : State::Aiming;
  return Answer::Aim;
}

AimingTouch::Answer AimingTouch::Moved(const Finger& finger) {
  if (lostFocus) return Answer::Nothing;
  // If the finger that aimed is lifted first, the other finger must not shoot.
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

/// `fingersDown` doesn't count the animated finger of a tutorial, whose number is negative. That finger only
/// counts as lifted during a pause.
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
  // The finger came down elsewhere, so it aims even if it is on the swap button by now.
  beganAt = early->at;
  if (state == State::OnSwapButton) state = State::Aiming;
  early.reset();
}

// ---- hurried taps

void AimingTouch::ScreenIsOpen(std::optional<Vec3> touchedAt) {
  if (touchedAt) screenTouchedAt = *touchedAt;
  // Once the player has touched the open screen, the timer runs until shortly after it has closed.
  if (touchedAt || afterScreen.Running()) afterScreen.Restart();
}

void AimingTouch::BannerHasGone() {
  // If the player has tapped the banner away, the next tap is meant for the launcher.
  if (!afterScreen.Running()) afterBanner.Start();
}

}  // namespace QIV::Gameplay
