// Which touches count, without a level: gestures go in, answers come out.
#include "game/gameplay/launcher/aiming_touch.h"

#include <gtest/gtest.h>

#include "engine/app/test_world.h"

namespace QIV::Gameplay {
namespace {

using Answer = AimingTouch::Answer;
using Finger = AimingTouch::Finger;
using Place = AimingTouch::Place;

constexpr Finger onWaitingBubble{.at = {-2.2f, -1.5f, 0}, .place = Place::WaitingBubble},
    onRack{.at = {0, 8, 0}}, onHud{.at = {-2.2f, -4, 0}, .place = Place::OtherControl};

TEST(AimingTouch, ATouchOnAWaitingBubbleLoadsItOnlyIfItStaysThere) {
  const struct {
    const char* name;
    Finger end;
    Answer answer;
  } cases[] = {{"the finger stays on the bubble", onWaitingBubble, Answer::LoadBubble},
               {"the finger slips onto the HUD", onHud, Answer::Nothing},
               {"the finger leaves the bubble", onRack, Answer::Shoot}};
  for (const auto& c : cases)
    for (const bool isTap : {true, false}) {
      SCOPED_TRACE(c.name + std::string(isTap ? ", a tap" : ""));
      AimingTouch touch;
      touch.FingerDown(onWaitingBubble, /*launcherIsReady=*/true);
      touch.FingerMoved(c.end);
      EXPECT_EQ(touch.FingerLifted(c.end, isTap), c.answer);
    }
}

TEST(AimingTouch, ACancelledTouchIsIgnoredUntilTheNextOneBegins) {
  AimingTouch touch;
  EXPECT_EQ(touch.FingerDown(onRack, /*launcherIsReady=*/true), Answer::Aim);
  touch.Cancel();
  EXPECT_EQ(touch.FingerMoved(onRack), Answer::Nothing);
  EXPECT_EQ(touch.FingerMoved(onRack), Answer::Nothing);
  EXPECT_EQ(touch.FingerLifted(onRack, /*isTap=*/false), Answer::Nothing);
  touch.FingerDown(onRack, /*launcherIsReady=*/true);
  EXPECT_EQ(touch.FingerLifted(onRack, /*isTap=*/false), Answer::Shoot);
}

TEST(AimingTouch, AFingerThatComesDownBeforeTheLauncherIsReadyCanStillAimOrLoadABubble) {
  Engine::TestWorld world;
  Vexo::TimeManager::Instance();
  const struct {
    const char* name;
    Finger down, end;
    double seconds;  // between them
    Answer whenLauncherIsReady, whenLiftedBefore;
  } cases[] = {{"a tap", onRack, onRack, 0.1, Answer::Nothing, Answer::Nothing},
               {"a finger that rests", onRack, onRack, 0.3, Answer::Aim, Answer::Nothing},
               {"a quick aim", onRack, onWaitingBubble, 0.1, Answer::Aim, Answer::Nothing},
               {"a finger on a waiting bubble", onWaitingBubble, onWaitingBubble, 0.3, Answer::Nothing,
                Answer::LoadBubble},
               {"a finger that leaves a waiting bubble", onWaitingBubble, onRack, 0.3, Answer::Nothing,
                Answer::Nothing},
               {"a finger on the HUD", onHud, onRack, 0.3, Answer::Nothing, Answer::Nothing}};
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    AimingTouch touch;
    touch.RememberEarlyFinger(c.down);
    world.Play(c.seconds);
    EXPECT_EQ(touch.UpdateEarlyFinger(c.end.at, /*isLifted=*/false, /*launcherIsReady=*/false),
              Answer::Nothing);

    AimingTouch liftedTouch = touch;
    EXPECT_EQ(liftedTouch.UpdateEarlyFinger(c.end.at, /*isLifted=*/true, /*launcherIsReady=*/false),
              c.whenLiftedBefore);
    EXPECT_EQ(touch.UpdateEarlyFinger(c.end.at, /*isLifted=*/false, /*launcherIsReady=*/true),
              c.whenLauncherIsReady);
  }
}

}  // namespace
}  // namespace QIV::Gameplay
