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
bool LoadsBubble(AimingTouch::Place place) {
  return place == AimingTouch::Place::WaitingBubble || place == AimingTouch::Place::SwapButton;
}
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
  if (finger.place == Place::OtherControl) return Answer::Cancel;
  if (finger.place == Place::SwapButton) return Answer::Nothing;  // this button handles its taps itself
  if (!launcherIsReady) return Answer::Nothing;
  state = finger.place == Place::WaitingBubble ? State::OnWaitingBubble : State::Aiming;
  return Answer::Aim;  // on a waiting bubble, the launcher then finds that the aim isn't valid
}

AimingTouch::Answer AimingTouch::FingerMoved(const Finger& finger) {
  if (isCancelled) return Answer::Nothing;
  // Only the finger that began this touch may aim and shoot.
  if (finger.number != fingerNumber) return Answer::Cancel;
  if (state != State::Aiming) {
    if (BeginsToAimAt(finger.place)) state = State::Aiming;  // its next movement returns Aim
    return Answer::Nothing;
  }
  UpdateHasMoved(finger.at);
  return Answer::Aim;
}

/// Whether a finger that doesn't aim yet begins to aim when it moves to this place.
bool AimingTouch::BeginsToAimAt(Place place) const {
  const bool mayStillBeTap = state == State::OnWaitingBubble && place == Place::WaitingBubble;
  const bool isOnHud = place == Place::SwapButton || place == Place::OtherControl;
  return !mayStillBeTap && !isOnHud;
}

AimingTouch::Answer AimingTouch::FingerLifted(const Finger& finger, bool isTap) {
  const State lastState = std::exchange(state, State::Idle);
  const bool wasCancelled = std::exchange(isCancelled, false);
  if (wasCancelled) return Answer::Nothing;
  if (lastState == State::OnWaitingBubble && LoadsBubble(finger.place)) return Answer::LoadBubble;
  // The tap came just after the screen had changed, so it was probably not meant for the launcher.
  if (isTap && isHurried && !hasMoved) return Answer::Cancel;
  // The launcher asks for HasMoved() before it shoots, as a mere tap below the launcher doesn't shoot.
  UpdateHasMoved(finger.at);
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
  if (finger.place == Place::OtherControl) return;
  earlyFinger = finger;
  earlyFingerCameAt = Vexo::Time::Now();
}

/// Follows a finger that came down while the launcher couldn't be used. Returns Aim when the launcher is
/// ready and the player isn't just tapping. Returns LoadBubble when the player has tapped the swap button or
/// a waiting bubble.
AimingTouch::Answer AimingTouch::UpdateEarlyFinger(Vec3 at, bool isLifted, bool launcherIsReady) {
  if (!earlyFinger) return Answer::Nothing;
  const bool hasLeftItsPlace = Distance(at, earlyFinger->at) > minPullDistance;
  const bool tapLoadsBubble = LoadsBubble(earlyFinger->place);
  if (isLifted) {
    earlyFinger.reset();
    return tapLoadsBubble && !hasLeftItsPlace ? Answer::LoadBubble : Answer::Nothing;
  }
  const bool mayBeTap = !hasLeftItsPlace && Vexo::Time::Now() - earlyFingerCameAt <= maxTapSeconds;
  return launcherIsReady && !tapLoadsBubble && !mayBeTap ? Answer::Aim : Answer::Nothing;
}

/// Lets the gesture begin where the finger came down, not where it is now. It didn't come down on a waiting
/// bubble, so it aims even if it is on one now.
void AimingTouch::AimFromStartOfEarlyFinger() {
  beganAt = earlyFinger->at;
  if (state == State::OnWaitingBubble) state = State::Aiming;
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
