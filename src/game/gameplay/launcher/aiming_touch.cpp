#include "game/gameplay/launcher/aiming_touch.h"

#include <utility>

namespace QIV::Gameplay {

using Engine::Vec2, Engine::Vec3;

namespace {
constexpr float shortestPull = 0.4f;       // units; a finger that only taps moves less
constexpr double longestTap = 0.2;         // seconds, of a finger that comes too early
constexpr float reachOfDoubleTap = 1.25f;  // units between the two

float Distance(Vec3 a, Vec3 b) { return glm::distance(Vec2(a), Vec2(b)); }
}  // namespace

// ---- gestures

AimingTouch::Answer AimingTouch::Began(const Finger& finger, bool launcherIsReady) {
  number = finger.number;
  beganAt = finger.at;
  hasMoved = isCancelled = false;
  // A short, still tap now was meant for what stood there before. After a screen only one near the last touch
  // of it counts as such.
  isHurried = afterBanner.Running() || afterSpecialBubble.Running() ||
              (afterScreen.Running() && Distance(beganAt, screenTouchedAt) < reachOfDoubleTap);
  if (finger.onHud) return finger.onSwapButton ? Answer::Nothing : Answer::Cancel;
  if (!launcherIsReady) return Answer::Nothing;
  state = finger.onSwapButton ? State::OnSwapButton : State::Aiming;
  return Answer::Aim;
}

AimingTouch::Answer AimingTouch::Moved(const Finger& finger) {
  if (isCancelled) return Answer::Nothing;
  // Another finger that stays longer than the one that aimed must not shoot.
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
  if (std::exchange(isCancelled, false)) return Answer::Nothing;
  if (before == State::OnSwapButton && finger.onSwapButton) return Answer::LoadBubble;
  if (isTap && isHurried && !hasMoved) return Answer::Cancel;
  FollowTo(finger.at);
  return before == State::Aiming ? Answer::Shoot : Answer::Nothing;
}

void AimingTouch::FollowTo(Vec3 at) { hasMoved |= Distance(at, beganAt) > shortestPull; }

void AimingTouch::Cancel() {
  state = State::Idle;
  isCancelled = true;
}

void AimingTouch::End() {
  state = State::Idle;
  early.reset();
}

/// A tutorial's finger is no touch, and aims as long as gestures come.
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
  // What counts is where it came down, not a swap button that it has reached since.
  beganAt = early->at;
  if (state == State::OnSwapButton) state = State::Aiming;
  early.reset();
}

// ---- hurried taps

void AimingTouch::ScreenIsOpen(std::optional<Vec3> touchedAt) {
  if (touchedAt) screenTouchedAt = *touchedAt;
  // No second tap follows a screen that closes untouched.
  if (touchedAt || afterScreen.Running()) afterScreen.Restart();
}

void AimingTouch::BannerHasGone() {
  // Who has tapped it away knows that it has gone.
  if (!afterScreen.Running()) afterBanner.Start();
}

}  // namespace QIV::Gameplay
