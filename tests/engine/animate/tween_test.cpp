#include "engine/animate/tween.h"
#include "engine/animate/stage.h"

namespace Engine {
namespace {

std::string calls;

struct TweenedBar : Behaviour {
  static void Describe(Description<TweenedBar>& d) { d.Base<Behaviour>(); }
  Vec2 size{0};
  Vec2 Size() const { return size; }
  void SetSize(Vec2 value) { size = value; }
  void Say(char what) { calls += what; }
  void Again() {
    calls += 'a', Tween::Move(Object(), {0, 0, 0}, 0).OnDone(Listen<&TweenedBar::Say>(this, 'b'));
  }
  void Kill() { Destroy(&Object()); }
};
ENGINE_REGISTER(TweenedBar);

class Tweening : public AnimationStage {
 protected:
  void SetUp() override { calls.clear(); }
  SceneObject& object = World::Current().Make("o");
  TweenedBar& bar = object.Add<TweenedBar>();
  Transform& place = object.GetTransform();
};

TEST_F(Tweening, GoesFromWhereItIsToItsEnd) {
  Tween::Move(object, {10, 0, 0}, 1)
      .Delay(0.5f)
      .OnStart(Listen<&TweenedBar::Say>(&bar, 's'))
      .OnDone(Listen<&TweenedBar::Say>(&bar, 'd'));
  world.Step(), world.Step(0.4);
  place.SetPosition({2, 0, 0});
  EXPECT_EQ(calls, "");
  EXPECT_TRUE(Tween::IsRunning(object));
  world.Step(0.6 - 1 / 60.);
  EXPECT_EQ(calls, "s");
  EXPECT_NEAR(place.Position().x, 6, 1e-4);
  world.Step(2), world.Step(2);
  EXPECT_EQ(calls, "sd");
  EXPECT_EQ(place.Position().x, 10);
  EXPECT_FALSE(Tween::IsRunning(object));

  place.SetLocalAngles({0, 0, 350});
  Tween::Turn(object, 20, 1);
  Tween::Change<&TweenedBar::Size, &TweenedBar::SetSize>(bar, Vec2(100, 50), 1).Ease(Ease::InQuad);
  world.Step(0), world.Step(0.5);
  EXPECT_NEAR(place.LocalAngles().z, 5, 1e-3) << "the rotation must take the shorter way round";
  EXPECT_NEAR(bar.size.x, 25, 1e-3);
}

TEST_F(Tweening, EndsOnceHoweverItEnds) {
  Tween::Move(object, {1, 0, 0}, 0).OnDone(Listen<&TweenedBar::Again>(&bar));
  EXPECT_EQ(calls, "") << "OnDone must not be called before the next frame";
  world.Step();
  EXPECT_EQ(calls, "a");
  world.Step(), world.Step();
  EXPECT_EQ(calls, "ab");
  Tween move = Tween::Move(object, {5, 0, 0}, 1).OnDone(Listen<&TweenedBar::Say>(&bar, 'x'));
  world.Step(0), world.Step(0.5);
  move.Stop(), move.Stop(true), world.Step(1);
  EXPECT_EQ(calls, "ab") << "a stopped tween must not call OnDone";
  EXPECT_NEAR(place.Position().x, 2.5, 1e-5);
  Tween::Move(object, {5, 0, 0}, 1).OnDone(Listen<&TweenedBar::Say>(&bar, 'y'));
  Tween::Stop(object, true);
  EXPECT_EQ(calls, "aby");
  EXPECT_EQ(place.Position().x, 5);
  Tween::Move(object, {0, 0, 0}, 0).OnDone(Listen<&TweenedBar::Kill>(&bar));
  Tween::Turn(object, 90, 0).OnDone(Listen<&TweenedBar::Say>(&bar, 'z'));
  world.Step(), world.Step();
  EXPECT_EQ(calls, "aby") << "a destroyed object's tweens must not call OnDone";
}

TEST_F(Tweening, LeavesTheScaleAsItWasHoweverOftenItIsCalled) {
  place.SetLocalScale(0.5f);
  Tween::ScaleFrom(object, {2, 2, 1}, 0.5f);
  EXPECT_EQ(place.LocalScale(), Vec3(2, 2, 1)) << "ScaleFrom must set its start scale immediately";
  world.Step(), world.Step(0.2);
  Tween::ScaleFrom(object, {2, 2, 1}, 0.5f);
  world.Step(), world.Step(0.1);
  float most = 0, least = 9;
  Tween punch;
  for (int i = 0; i < 5; ++i) {
    punch = Tween::Punch(object, {0, 0.2f, 0}, 0.75f);
    for (int f = 0; f < 7; ++f) {
      world.Step();
      most = std::max(most, place.LocalScale().y), least = std::min(least, place.LocalScale().y);
      EXPECT_EQ(place.LocalScale().x, 0.5f);
    }
  }
  EXPECT_GT(most, 0.6);
  EXPECT_LT(least, 0.4);
  punch.Stop();
  EXPECT_EQ(place.LocalScale(), Vec3(0.5f));
  Tween::Punch(object, {1, 1, 1}, 1).Stop(true);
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
