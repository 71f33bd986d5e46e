/*
 * Steps a test world through frames of chosen length and compares an object's transform, or the
 * size of a TweenedBar, with values worked out by hand. Listeners of the tweens append to the
 * global tweenLog; SetUp() clears it and TakeLog() empties it, so an expectation sees what was
 * logged since the one before. Where a value halfway is expected, a Step(0) comes first and the
 * time is counted from there.
 */
#include "engine/animate/tween.h"
#include "engine/animate/stage.h"

namespace Engine {
namespace {

std::string tweenLog;

struct TweenedBar : Behaviour {
  static void Describe(Description<TweenedBar>& d) { d.Base<Behaviour>(); }
  Vec2 size{0};
  Vec2 Size() const { return size; }
  void SetSize(Vec2 value) { size = value; }
  void Log(const char* what) { tweenLog += (tweenLog.empty() ? "" : ", ") + std::string(what); }
  // Starts a tween while the listener of another one runs. The new one takes 0 seconds, yet must
  // not finish within the same step: the test finds only "first done" after it.
  void LogAndStartSecond() {
    Log("first done");
    Tween::Move(Object(), {0, 0, 0}, 0).OnDone(Listen<&TweenedBar::Log>(this, "second done"));
  }
  void DestroyObject() { Destroy(&Object()); }
};
ENGINE_REGISTER(TweenedBar);

class Tweening : public AnimationStage {
 protected:
  void SetUp() override { tweenLog.clear(); }
  /// Returns what listeners have logged since the last call of TakeLog().
  std::string TakeLog() { return std::exchange(tweenLog, {}); }
  SceneObject& object = World::Current().Make("o");
  TweenedBar& bar = object.Add<TweenedBar>();
  Transform& place = object.GetTransform();
};

TEST_F(Tweening, StartsFromTheValueThatIsThereAfterItsDelay) {
  Tween::Move(object, {10, 0, 0}, /*seconds=*/1)
      .Delay(0.5f)
      .OnStart(Listen<&TweenedBar::Log>(&bar, "start"))
      .OnDone(Listen<&TweenedBar::Log>(&bar, "done"));
  world.Step(0), world.Step(0.4);
  place.SetPosition({2, 0, 0});  // during the delay
  EXPECT_EQ(TakeLog(), "");
  EXPECT_TRUE(Tween::IsRunning(object));

  // 0.4 + 0.6 s less the delay of 0.5 s is half of the tween's second, so x is 2 + (10 - 2) / 2 =
  // 6. A start value read when Move() was called would give 5 instead.
  world.Step(0.6);  // until half a second after the delay
  EXPECT_EQ(TakeLog(), "start");
  EXPECT_NEAR(place.Position().x, 6, 1e-4) << "it must be halfway from 2 to 10";

  world.Step(2), world.Step(2);
  EXPECT_EQ(TakeLog(), "done");
  EXPECT_EQ(place.Position().x, 10);
  EXPECT_FALSE(Tween::IsRunning(object));
}

TEST_F(Tweening, TurnsTheShorterWayRound) {
  // The long way is 330 degrees down and would pass 185 at half time; the short way is 30 up and
  // passes 365, read back as 5.
  place.SetLocalAngles({0, 0, 350});
  Tween::Turn(object, 20, /*seconds=*/1);
  world.Step(0), world.Step(0.5);
  EXPECT_NEAR(place.LocalAngles().z, 5, 1e-3) << "5 degrees is halfway from 350 to 380, which is 20";
}

TEST_F(Tweening, ChangesAnyPropertyWithAnEase) {
  Tween::Change<&TweenedBar::Size, &TweenedBar::SetSize>(bar, Vec2(100, 50), /*seconds=*/1)
      .Ease(Ease::InQuad);
  // InQuad squares the time: 0.5 * 0.5 = 0.25 of the way from 0 to 100 is 25.
  world.Step(0), world.Step(0.5);
  EXPECT_NEAR(bar.size.x, 25, 1e-3) << "with InQuad, a quarter of the way takes half the time";
}

TEST_F(Tweening, CallsOnDoneOnceAndOnlyIfItReachesItsEnd) {
  Tween::Move(object, {1, 0, 0}, 0).OnDone(Listen<&TweenedBar::LogAndStartSecond>(&bar));
  EXPECT_EQ(TakeLog(), "") << "OnDone must not be called before the next frame";
  world.Step();
  EXPECT_EQ(TakeLog(), "first done");
  world.Step(), world.Step();
  EXPECT_EQ(TakeLog(), "second done");

  Tween move = Tween::Move(object, {5, 0, 0}, 1).OnDone(Listen<&TweenedBar::Log>(&bar, "stopped one done"));
  world.Step(0), world.Step(0.5);
  // The second Stop() meets a tween that is already stopped, so even complete=true must neither
  // call OnDone nor jump to 5. The position stays at 2.5, halfway from 0, where the tween "second
  // done" had brought the object.
  move.Stop(), move.Stop(/*complete=*/true), world.Step(1);
  EXPECT_EQ(TakeLog(), "") << "a stopped tween must not call OnDone";
  EXPECT_NEAR(place.Position().x, 2.5, 1e-5);
  Tween::Move(object, {5, 0, 0}, 1).OnDone(Listen<&TweenedBar::Log>(&bar, "completed one done"));
  Tween::Stop(object, /*complete=*/true);
  EXPECT_EQ(TakeLog(), "completed one done");
  EXPECT_EQ(place.Position().x, 5);

  // Both tweens are due in the same frame, and the listener of the first destroys the object that
  // the second belongs to. Keep these lines last: object, bar and place refer to what is gone
  // afterwards.
  Tween::Move(object, {0, 0, 0}, 0).OnDone(Listen<&TweenedBar::DestroyObject>(&bar));
  Tween::Turn(object, 90, 0).OnDone(Listen<&TweenedBar::Log>(&bar, "tween of a destroyed object done"));
  world.Step(), world.Step();
  EXPECT_EQ(TakeLog(), "") << "a destroyed object's tweens must not call OnDone";
}

TEST_F(Tweening, ScaleFromAndPunchReturnToTheOriginalScaleEvenIfTheyOverlap) {
  place.SetLocalScale(0.5f);
  Tween::ScaleFrom(object, {2, 2, 1}, 0.5f);
  EXPECT_EQ(place.LocalScale(), Vec3(2, 2, 1)) << "ScaleFrom must set its start scale immediately";
  world.Step(), world.Step(0.2);
  // Begins while the first ScaleFrom is under way, so the current scale isn't the original one;
  // taking it as the end value would keep the object from returning to 0.5.
  Tween::ScaleFrom(object, {2, 2, 1}, 0.5f);
  world.Step(), world.Step(0.1);

  // each new punch begins while the one before still moves the height
  float greatest = 0, smallest = 9;
  Tween punch;
  for (int i = 0; i < 5; ++i) {
    punch = Tween::PunchScale(object, {0, 0.2f, 0}, 0.75f);
    for (int f = 0; f < 7; ++f) {
      world.Step();
      greatest = std::max(greatest, place.LocalScale().y);
      smallest = std::min(smallest, place.LocalScale().y);
      EXPECT_EQ(place.LocalScale().x, 0.5f) << "a punch must end the ScaleFrom that still runs";
    }
  }
  EXPECT_GT(greatest, 0.6) << "the punch must have moved the height";
  EXPECT_LT(smallest, 0.4);
  // Stopping a punch puts back the original scale, unlike a stopped Move, which leaves the object
  // where it is.
  punch.Stop();
  EXPECT_EQ(place.LocalScale(), Vec3(0.5f));
  Tween::PunchScale(object, {1, 1, 1}, 1).Stop(/*complete=*/true);
  EXPECT_EQ(place.LocalScale(), Vec3(0.5f))
      << "stopping a tween before its first frame must not change the scale";
}

TEST(Eases, GoFromStartToEndAndAreKnownByName) {
  for (Ease ease : EaseNames::Values()) {
    SCOPED_TRACE(EaseNames::Name(ease));
    EXPECT_EQ(Eased(ease, 0), 0);
    EXPECT_EQ(Eased(ease, 1), 1);
    EXPECT_NEAR(Eased(ease, 1e-4f), 0, 0.02);
    EXPECT_NEAR(Eased(ease, 1 - 1e-4f), 1, 0.02);
    EXPECT_EQ(EaseNames::Value(EaseNames::Name(ease)), ease);
  }
  EXPECT_EQ(EaseNames::Value("spring"), Ease::Spring);
  EXPECT_FALSE(EaseNames::Value("springy"));
  struct {
    Ease ease;
    float half;
  } known[] = {{Ease::InBack, -0.0877f},
               {Ease::InOutSine, 0.5f},
               {Ease::OutCubic, 0.875f},
               {Ease::OutBounce, 0.7656f}};
  for (auto& k : known) EXPECT_NEAR(Eased(k.ease, 0.5f), k.half, 1e-3) << EaseNames::Name(k.ease);
  EXPECT_GT(Eased(Ease::Spring, 0.6f), 1) << "Spring must overshoot its end";
}

}  // namespace
}  // namespace Engine
