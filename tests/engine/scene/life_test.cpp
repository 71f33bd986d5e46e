// When callbacks come, in which order, and what a destroyed object still does.
#include <gtest/gtest.h>

#include "engine/scene/frame.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"

namespace Engine {
namespace {

std::string lifeStory;

struct Spy : Behaviour {
  static void Describe(Description<Spy>& d) {
    d.Base<Behaviour>().Fields<&Spy::mark, &Spy::other>().Operations<&Spy::Say>();
  }
  std::string mark = "?";
  Ref<Spy> other;
  void Say() { lifeStory += mark + "! "; }
  void Note(const char* what) { lifeStory += mark + what + ' '; }
  void Created() override { Note("C"); }
  void Enabled() override { Note("E"); }
  void Started() override { Note("S"); }
  void Update() override { Note("U"); }
  void LateUpdate() override { Note("L"); }
  void Disabled() override { Note("D"); }
  void Destroyed() override { Note(other ? "X+" : "X"); }
};
struct EarlyClass : Behaviour {
  static void Describe(Description<EarlyClass>& d) { d.Base<Behaviour>().Order(-100); }
  void Update() override { lifeStory += "early "; }
};
struct Fuse : Behaviour {
  static void Describe(Description<Fuse>& d) { d.Base<Behaviour>(); }
  void Created() override { lifeStory += "fuse ", Destroy(&Object()); }
  void Enabled() override { lifeStory += "never "; }
  void Update() override { lifeStory += "never "; }
  void Destroyed() override { lifeStory += "gone "; }
};
struct Sweeper : Behaviour {
  static void Describe(Description<Sweeper>& d) { d.Base<Behaviour>(); }
  void Disabled() override { Destroy(Object().Child("c")); }
};
struct Thrower : Behaviour {
  static void Describe(Description<Thrower>& d) { d.Base<Behaviour>(); }
  void Update() override { throw std::runtime_error("inside"); }
};

class Life : public testing::Test {
 protected:
  void SetUp() override { lifeStory.clear(); }
  World& world = World::Current();
  void Frame(double dt = 1 / 60.) {
    Engine::Frame::Advance(dt);
    world.RunEarlyUpdates();
    world.RunUpdates();
    world.RunDelayedCalls();
    Routines::Current().Step(/*endOfFrame=*/false);
    world.RunLateUpdates();
    world.FreeDestroyed();
    Routines::Current().Step(/*endOfFrame=*/true);
  }
  std::string Said() { return std::exchange(lifeStory, {}); }
};

TEST_F(Life, CallbacksOfATreeComeInOrder) {
  SceneObject& p = world.Make("p");
  SceneObject& c = world.Make("c", &p);
  p.SetActive(false);
  auto& ps = p.Add<Spy>();
  auto& cs = c.Add<Spy>();
  ps.mark = "p", cs.mark = "c", ps.other = &cs, cs.other = &ps;
  Frame();
  EXPECT_EQ(Said(), "") << "an object that was never active must not run callbacks";
  p.SetActive(true);
  EXPECT_EQ(Said(), "pC cC pE cE ");
  Frame();
  EXPECT_EQ(Said(), "pS cS pU cU pL cL ");
  cs.SetEnabled(false);
  Frame();
  EXPECT_EQ(Said(), "cD pU pL ");
  p.SetActive(false), p.SetActive(true);
  EXPECT_EQ(Said(), "pD pE ");
  cs.SetEnabled(true);
  Said();

  SceneObject& copy = Instantiate(p, {.inactive = true});
  EXPECT_EQ(Said(), "");
  auto* copied = copy.Get<Spy>();
  EXPECT_EQ(copied->other.Get(), copy.Child("c")->Get<Spy>())
      << "references inside the tree must point into the copy";
  copy.SetActive(true);
  EXPECT_EQ(Said(), "pC cC pE cE ");

  Destroy(&copy);
  EXPECT_EQ(Said(), "pD cD pX+ cX+ ") << "references must stay valid while the callbacks run";
  Destroy(&copy);
  EXPECT_FALSE(copied->Alive());
  Frame();
  EXPECT_EQ(Said(), "pU cU pL cL ");
}

TEST_F(Life, ObjectsMayEndThemselvesAndEachOther) {
  Ref<SceneObject> fused = &world.Make("f");
  fused->Add<Fuse>();
  EXPECT_EQ(Said(), "fuse gone ");
  EXPECT_FALSE(fused);
  Frame();
  EXPECT_EQ(Said(), "");
  SceneObject& o = world.Make("o");
  o.Add<Spy>().mark = "a";
  auto& b = o.Add<Spy>();
  b.mark = "b";
  Frame(), Said();
  Destroy(&b);
  EXPECT_EQ(Said(), "bD bX ");
  Frame();
  EXPECT_EQ(Said(), "aU aL ");
}

TEST_F(Life, AChildThatItsParentDestroysOnBeingSwitchedOffIsDisabledFirst) {
  SceneObject& parent = world.Make("p");
  parent.Add<Sweeper>();
  world.Make("c", &parent).Add<Spy>().mark = "c";
  Said();
  parent.SetActive(false);
  EXPECT_EQ(Said(), "cD cX ");
}

// The old object cleans up before the new one looks at its surroundings.
TEST_F(Life, OneIsReplacedInOneCall) {
  SceneObject& first = world.Make("first");
  first.Add<Spy>().mark = "a";
  Frame(), Said();
  Destroy(&first);
  SceneObject& second = world.Make("second");
  second.SetActive(false);
  second.Add<Spy>().mark = "b";
  second.SetActive(true);
  EXPECT_EQ(Said(), "aD aX bC bE ");
  Frame();
  EXPECT_EQ(Said(), "bS bU bL ");
}

// For example, a screen that is destroyed returns its bubbles to their pool.
TEST_F(Life, ChildrenMayLeaveWhileTheirParentGoes) {
  struct Saver : Behaviour {
    static void Describe(Description<Saver>& d) { d.Base<Behaviour>(); }
    void Destroyed() override { Object().Child("saved")->SetParent(nullptr); }
  };
  SceneObject& screen = world.Make("screen");
  world.Make("first", &screen).Add<Spy>().mark = "a";
  SceneObject& saved = world.Make("saved", &screen);
  saved.Add<Spy>().mark = "s";
  screen.Add<Saver>();
  world.Make("last", &screen).Add<Spy>().mark = "z";
  Frame(), Said();
  Destroy(&screen);
  EXPECT_EQ(Said(), "aD sD zD sE aX zX ");
  Frame();
  EXPECT_TRUE(saved.Active());
}

TEST_F(Life, EarlyClassesComeFirstAndAThrowEndsOnlyItsCallback) {
  Log::Quiet(true);
  SceneObject& o = world.Make("o");
  o.Add<Thrower>();
  o.Add<Spy>().mark = "a";
  o.Add<EarlyClass>();
  Said();
  Frame(), Frame();
  EXPECT_EQ(Said(), "aS early aU aL early aU aL ");
}

TEST_F(Life, DelayedCallsGoOnWhileTheObjectIsOff) {
  SceneObject& o = world.Make("o");
  auto& spy = o.Add<Spy>();
  spy.mark = "a";
  Frame(), Said();
  spy.CallLater(Listen<&Spy::Say>(&spy), 0.5f);
  spy.CallLater(Listen<&Spy::Say>(&spy), 0);
  EXPECT_EQ(Said(), "") << "CallLater must not call immediately";
  o.SetActive(false), Said();
  Frame(0.1);
  EXPECT_EQ(Said(), "a! ");
  Frame(0.3);
  EXPECT_EQ(Said(), "");
  Frame(0.2);
  EXPECT_EQ(Said(), "a! ");
  spy.CallLater(Listen<&Spy::Say>(&spy), 0.1f, 0.1f);
  Frame(0.11), Frame(0.1);
  EXPECT_EQ(Said(), "a! a! ");
  spy.CancelDelayedCalls(Listen<&Spy::Say>(&spy));
  Frame(0.2);
  EXPECT_EQ(Said(), "");
}

TEST_F(Life, PlacesFollowTheirParents) {
  SceneObject& p = world.Make("p");
  SceneObject& c = world.Make("c", &p);
  p.GetTransform().SetLocalAngles({0, 0, 90});
  p.GetTransform().SetPosition({1, 0, 0});
  c.GetTransform().SetLocalPosition({2, 0, 0});
  EXPECT_NEAR(c.GetTransform().Position().y, 2, 1e-5);
  EXPECT_NEAR(c.GetTransform().Position().x, 1, 1e-5);
  c.SetParent(nullptr);
  EXPECT_NEAR(c.GetTransform().LocalPosition().y, 2, 1e-5) << "SetParent must keep the pose in the world";
  EXPECT_NEAR(c.GetTransform().Angles().z, 90, 1e-3);
  p.SetParent(&c, false);
  EXPECT_NEAR(p.GetTransform().LocalPosition().x, 1, 1e-5);
  for (Vec3 angles : {Vec3(10, 20, 30), Vec3(300, 5, 200), Vec3(0, 270, 0), Vec3(45, 0, 0)}) {
    const Vec3 back = ToEuler(FromEuler(angles));
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(back[i], angles[i], 0.01);
  }
  c.GetTransform().SetPosition({0, 0, 0});
  c.GetTransform().LookAt({0, 0, 5});
  EXPECT_NEAR(c.GetTransform().Forward().z, 1, 1e-5);
  c.GetTransform().LookAt({3, 0, 0});
  EXPECT_NEAR(c.GetTransform().Forward().x, 1, 1e-5);
  EXPECT_NEAR(c.GetTransform().Up().y, 1, 1e-5);
}

TEST_F(Life, PlacesFollowTheHierarchy) {
  SceneObject &a = world.Make("a"), &b = world.Make("b");
  SceneObject &a1 = world.Make("a1", &a), &a2 = world.Make("a2", &a);
  auto order = [&] {
    std::vector<SceneObject*> all{&a, &b, &a1, &a2};
    std::sort(all.begin(), all.end(),
              [](auto* x, auto* y) { return x->HierarchyIndex() < y->HierarchyIndex(); });
    std::string names;
    for (auto* o : all) names += o->Name() + ' ';
    return names;
  };
  EXPECT_EQ(order(), "a a1 a2 b ");
  a1.BringToFront();
  EXPECT_EQ(order(), "a a2 a1 b ");
  a2.SetParent(&b);
  EXPECT_EQ(order(), "a a1 b a2 ");
}

}  // namespace
}  // namespace Engine
