// Which touches count, without a level: gestures go in, actions of the launcher come out.
#include "game/gameplay/launcher/aiming_touch.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"

namespace QIV::Gameplay {
namespace {

using LauncherAction = AimingTouch::LauncherAction;
using Finger = AimingTouch::Finger;
using Control = AimingTouch::Control;

// The waiting bubble and the HUD differ in their control as well as their position. onRack names
// no control and keeps the default of Finger.
constexpr Finger onWaitingBubble{.position = {-2.2f, -1.5f, 0}, .control = Control::WaitingBubble},
    onRack{.position = {0, 8, 0}}, onHud{.position = {-2.2f, -4, 0}, .control = Control::Other};

TEST(AimingTouch, ATouchOnAWaitingBubbleLoadsItOnlyIfItStaysThere) {
  const struct {
    const char* name;
    Finger end;
    LauncherAction action;
  } cases[] = {{"the finger stays on the bubble", onWaitingBubble, LauncherAction::LoadBubble},
               {"the finger slips onto the HUD", onHud, LauncherAction::Nothing},
               {"the finger leaves the bubble", onRack, LauncherAction::Shoot}};
  // Once a touch has begun on a waiting bubble, the place where it ends decides, so a tap and a
  // longer touch must give the same action.
  for (const auto& c : cases)
    for (const bool isTap : {true, false}) {
      SCOPED_TRACE(c.name + std::string(isTap ? ", a tap" : ""));
      AimingTouch touch;
      touch.FingerDown(onWaitingBubble, /*launcherIsReady=*/true);
      touch.FingerMoved(c.end);
      EXPECT_EQ(touch.FingerLifted(c.end, isTap), c.action);
    }
}

TEST(AimingTouch, ACancelledTouchIsIgnoredUntilTheNextOneBegins) {
  AimingTouch touch;
  EXPECT_EQ(touch.FingerDown(onRack, /*launcherIsReady=*/true), LauncherAction::UpdateAim);
  touch.Cancel();
  EXPECT_EQ(touch.FingerMoved(onRack), LauncherAction::Nothing);
  // A second move checks that the first one didn't end the ignoring.
  EXPECT_EQ(touch.FingerMoved(onRack), LauncherAction::Nothing);
  EXPECT_EQ(touch.FingerLifted(onRack, /*isTap=*/false), LauncherAction::Nothing);
  // The same object is used on: a new FingerDown must clear the cancellation, so that lifting the
  // finger shoots again.
  touch.FingerDown(onRack, /*launcherIsReady=*/true);
  EXPECT_EQ(touch.FingerLifted(onRack, /*isTap=*/false), LauncherAction::Shoot);
}

// A finger on the rack aims once it has moved, or has rested for longer than a tap (0.2 seconds). A finger on
// a waiting bubble loads it if it is lifted there.
TEST(AimingTouch, AFingerThatComesDownBeforeTheLauncherIsReadyCanStillAimOrLoadABubble) {
  Engine::TestWorld world;
  Vexo::TimeManager::Instance();
  // One is shorter than the 0.2 seconds of a tap, the other longer.
  constexpr double quick = 0.1, slow = 0.3;  // seconds
  const struct {
    const char* name;
    Finger down, end;
    double secondsBetween;
    // No case expects both, as one finger can't aim and load at once. The quick aim ends on a
    // waiting bubble but loads nothing, because it began on the rack.
    bool aimsIfStillDown, loadsBubbleIfLifted;
  } cases[] = {{"a tap", onRack, onRack, quick, false, false},
               {"a finger that rests", onRack, onRack, slow, true, false},
               {"a quick aim", onRack, onWaitingBubble, quick, true, false},
               {"a finger on a waiting bubble", onWaitingBubble, onWaitingBubble, slow, false, true},
               {"a finger that leaves a waiting bubble", onWaitingBubble, onRack, slow, false, false},
               {"a finger on the HUD", onHud, onRack, slow, false, false}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    AimingTouch touch;
    touch.RememberEarlyFinger(c.down);
    world.Play(c.secondsBetween);
    // Just the end position is passed here. Where the finger came down, and on which control, must
    // be known from RememberEarlyFinger.
    EXPECT_EQ(touch.EarlyFingerWantsToAim(c.end.position), c.aimsIfStillDown);
    EXPECT_EQ(touch.EarlyFingerTapsBubble(c.end.position), c.loadsBubbleIfLifted);
    touch.ForgetEarlyFinger();
    // Once forgotten, the finger must do nothing, even in the cases that expected an aim or a load
    // just before.
    EXPECT_FALSE(touch.EarlyFingerWantsToAim(c.end.position) || touch.EarlyFingerTapsBubble(c.end.position));
  }
}

}  // namespace
}  // namespace QIV::Gameplay
