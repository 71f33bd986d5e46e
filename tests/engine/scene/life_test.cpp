// When callbacks come, in which order, and what a destroyed object still does.
#include <gtest/gtest.h>

#include "engine/scene/frame.h"
#include "engine/scene/template.h"
#include "engine/scene/world.h"

namespace Engine {
namespace {

// Shared by all behaviours below. Entries are separated by a space and stand in the order of the
// calls, so one comparison checks both which callbacks came and their order.
std::string callbackLog;
void LogCallback(const std::string& what) { callbackLog += (callbackLog.empty() ? "" : " ") + what; }

/// Logs its callbacks, for example "child.Created".
struct Spy : Behaviour {
  // Both fields have to be described here: the first test expects a copy made by Instantiate to
  // have the same name, and a reference that leads into the copy.
  static void Describe(Description<Spy>& d) { d.Base<Behaviour>().Fields<&Spy::name, &Spy::other>(); }
  std::string name = "?";
  Ref<Spy> other;
  void DelayedCall() { Note("DelayedCall"); }
  void Note(const char* callback) { LogCallback(name + '.' + callback); }
  void Created() override { Note("Created"); }
  void Enabled() override { Note("Enabled"); }
  void Started() override { Note("Started"); }
  void Update() override { Note("Update"); }
  void LateUpdate() override { Note("LateUpdate"); }
  void Disabled() override { Note("Disabled"); }
  // Tells whether the other spy could still be reached at this moment. A spy whose reference was
  // never set logs plain "Destroyed".
  void Destroyed() override { Note(other ? "Destroyed(other alive)" : "Destroyed"); }
};
/// Comes before behaviours of the usual order, 0.
struct UpdatesFirst : Behaviour {
  static void Describe(Description<UpdatesFirst>& d) { d.Base<Behaviour>().Order(-100); }
  void Update() override { LogCallback("first.Update"); }
};
/// Destroys its object in its first callback.
struct DestroysItself : Behaviour {
  static void Describe(Description<DestroysItself>& d) { d.Base<Behaviour>(); }
  // Logs before destroying, because Destroy runs Destroyed() at once, inside this call.
  void Created() override { LogCallback("Created"), Destroy(&Object()); }
  void Enabled() override { LogCallback("Enabled"); }
  void Update() override { LogCallback("Update"); }
  void Destroyed() override { LogCallback("Destroyed"); }
};
struct DestroysChildWhenDisabled : Behaviour {
  static void Describe(Description<DestroysChildWhenDisabled>& d) { d.Base<Behaviour>(); }
  // Runs while the parent is being switched off, so the child is destroyed in the middle of that
  // walk through the tree.
  void Disabled() override { Destroy(Object().Child("child")); }
};
struct ThrowsInUpdate : Behaviour {
  static void Describe(Description<ThrowsInUpdate>& d) { d.Base<Behaviour>(); }
  void Update() override { throw std::runtime_error("inside"); }
};

class Life : public testing::Test {
 protected:
  void SetUp() override { callbackLog.clear(); }
  World& world = World::Current();
  // Runs the steps of one frame in a fixed order. Time advances first, so that delayed calls and
  // routines see the new time. Destroyed objects are freed only near the end, which is why a test
  // may still use a pointer to one until its next Frame().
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
  /// Returns the callbacks since the last call of TakeLog().
  std::string TakeLog() { return std::exchange(callbackLog, {}); }
};

TEST_F(Life, CallbacksOfATreeComeInOrder) {
  SceneObject& parent = world.Make("parent");
  SceneObject& child = world.Make("child", &parent);
  // Switched off before the spies are added, so that no callback runs until they have their names
  // and references.
  parent.SetActive(false);
  auto& parentSpy = parent.Add<Spy>();
  auto& childSpy = child.Add<Spy>();
  parentSpy.name = "parent", childSpy.name = "child";
  parentSpy.other = &childSpy, childSpy.other = &parentSpy;
  Frame();
  EXPECT_EQ(TakeLog(), "") << "an object that was never active must not run callbacks";
  // The whole tree gets Created before any part of it gets Enabled, so Enabled() can count on the
  // children having been created.
  parent.SetActive(true);
  EXPECT_EQ(TakeLog(), "parent.Created child.Created parent.Enabled child.Enabled");
  Frame();
  EXPECT_EQ(TakeLog(),
            "parent.Started child.Started parent.Update child.Update parent.LateUpdate child.LateUpdate");
  childSpy.SetEnabled(false);
  Frame();
  EXPECT_EQ(TakeLog(), "child.Disabled parent.Update parent.LateUpdate");
  // No frame passes in between, so the callbacks must come from SetActive itself. Created must not
  // come a second time.
  parent.SetActive(false), parent.SetActive(true);
  EXPECT_EQ(TakeLog(), "parent.Disabled parent.Enabled") << "the child's spy is still disabled";
  childSpy.SetEnabled(true);
  // Drops the "child.Enabled" that the line before has caused.
  TakeLog();

  // An inactive copy stays silent, which leaves time to look at its references before its
  // callbacks run.
  SceneObject& copy = Instantiate(parent, {.inactive = true});
  EXPECT_EQ(TakeLog(), "");
  auto* copiedSpy = copy.Get<Spy>();
  EXPECT_EQ(copiedSpy->other.Get(), copy.Child("child")->Get<Spy>())
      << "references inside the tree must point into the copy";
  copy.SetActive(true);
  EXPECT_EQ(TakeLog(), "parent.Created child.Created parent.Enabled child.Enabled");

  // Again in two rounds, first Disabled for the whole tree and then Destroyed. Neither spy may
  // lose its reference before both rounds are over.
  Destroy(&copy);
  EXPECT_EQ(TakeLog(),
            "parent.Disabled child.Disabled parent.Destroyed(other alive) child.Destroyed(other alive)")
      << "references must stay valid while the callbacks run";
  Destroy(&copy);  // a second call does nothing
  // The spy's memory is still there, as no frame has passed since Destroy, but it already counts
  // as dead.
  EXPECT_FALSE(copiedSpy->Alive());
  Frame();
  EXPECT_EQ(TakeLog(), "parent.Update child.Update parent.LateUpdate child.LateUpdate")
      << "only the original may still run";
}

TEST_F(Life, ObjectsAndComponentsMayBeDestroyedAtAnyTime) {
  // Held by a Ref, since that turns false once the object is destroyed, which a plain pointer
  // could not show.
  Ref<SceneObject> object = &world.Make("destroys itself");
  // The object is active, so Add runs Created() before it returns, and the object is destroyed
  // within this call.
  object->Add<DestroysItself>();
  EXPECT_EQ(TakeLog(), "Created Destroyed")
      << "an object that destroys itself when created must not be enabled";
  EXPECT_FALSE(object);
  Frame();
  EXPECT_EQ(TakeLog(), "");

  SceneObject& withTwoSpies = world.Make("with two spies");
  withTwoSpies.Add<Spy>().name = "kept";
  auto& removed = withTwoSpies.Add<Spy>();
  removed.name = "removed";
  // The spies got their names only after Add had run Created and Enabled, so those were logged
  // with the name "?" and are dropped here.
  Frame(), TakeLog();
  Destroy(&removed);
  EXPECT_EQ(TakeLog(), "removed.Disabled removed.Destroyed");
  Frame();
  EXPECT_EQ(TakeLog(), "kept.Update kept.LateUpdate");
}

TEST_F(Life, AChildThatItsParentDestroysOnBeingSwitchedOffIsDisabledFirst) {
  SceneObject& parent = world.Make("parent");
  parent.Add<DestroysChildWhenDisabled>();
  world.Make("child", &parent).Add<Spy>().name = "child";
  TakeLog();
  // The parent's own Disabled() comes first and destroys the child before its turn to be switched
  // off. The child must still get Disabled before Destroyed, and only once.
  parent.SetActive(false);
  EXPECT_EQ(TakeLog(), "child.Disabled child.Destroyed");
}

TEST_F(Life, ADestroyedObjectCleansUpBeforeItsReplacementIsCreated) {
  SceneObject& old = world.Make("old");
  old.Add<Spy>().name = "old";
  Frame(), TakeLog();
  // The callbacks of the old object must come during this call. If they waited for the end of the
  // frame, the old object could undo what its replacement sets up.
  Destroy(&old);
  SceneObject& replacement = world.Make("new");
  // Off while the spy is added, so that its name is set before Created is logged.
  replacement.SetActive(false);
  replacement.Add<Spy>().name = "new";
  replacement.SetActive(true);
  EXPECT_EQ(TakeLog(), "old.Disabled old.Destroyed new.Created new.Enabled");
  Frame();
  EXPECT_EQ(TakeLog(), "new.Started new.Update new.LateUpdate");
}

// For example, a screen that is destroyed returns its bubbles to their pool.
TEST_F(Life, AChildMayLeaveItsParentWhileThatIsDestroyed) {
  struct SavesAChild : Behaviour {
    static void Describe(Description<SavesAChild>& d) { d.Base<Behaviour>(); }
    // Moves the child to the top of the hierarchy while its parent's Destroyed() is still running,
    // so the list of children changes during the destruction.
    void Destroyed() override { Object().Child("saved")->SetParent(nullptr); }
  };
  SceneObject& screen = world.Make("screen");
  world.Make("first", &screen).Add<Spy>().name = "first";
  SceneObject& saved = world.Make("saved", &screen);
  saved.Add<Spy>().name = "saved";
  screen.Add<SavesAChild>();
  world.Make("last", &screen).Add<Spy>().name = "last";
  Frame(), TakeLog();
  // All three children are disabled first. Then the screen's Destroyed() comes before those of its
  // children, just in time for one to leave. It no longer has a parent that is off, so it is
  // enabled again.
  Destroy(&screen);
  EXPECT_EQ(TakeLog(),
            "first.Disabled saved.Disabled last.Disabled saved.Enabled first.Destroyed last.Destroyed")
      << "the saved child must be enabled again, and only the others destroyed";
  Frame();
  EXPECT_TRUE(saved.Active());
}

TEST_F(Life, BehavioursUpdateInTheOrderOfTheirClassAndAnExceptionEndsOnlyItsOwnCallback) {
  Log::Quiet(true);
  SceneObject& object = world.Make("object");
  object.Add<ThrowsInUpdate>();
  object.Add<Spy>().name = "spy";
  // Added last, yet its Update comes before the spy's because of its order of -100. The second
  // frame shows that the exception stops neither the other behaviours nor later frames.
  object.Add<UpdatesFirst>();
  TakeLog();
  Frame(), Frame();
  EXPECT_EQ(TakeLog(),
            "spy.Started first.Update spy.Update spy.LateUpdate first.Update spy.Update spy.LateUpdate");
}

TEST_F(Life, DelayedCallsGoOnWhileTheObjectIsOff) {
  SceneObject& object = world.Make("object");
  auto& spy = object.Add<Spy>();
  spy.name = "spy";
  // Kept in a variable because CancelDelayedCalls needs the same listener again to find the calls.
  const auto call = Listen<&Spy::DelayedCall>(&spy);
  Frame(), TakeLog();
  spy.CallLater(call, 0.5f);
  spy.CallLater(call, 0);
  EXPECT_EQ(TakeLog(), "") << "CallLater must not call immediately";
  // The log is emptied to drop "spy.Disabled". The object stays off for the rest of the test.
  object.SetActive(false), TakeLog();
  Frame(0.1);
  EXPECT_EQ(TakeLog(), "spy.DelayedCall") << "the call without a delay must come in the next frame";
  Frame(0.3);
  EXPECT_EQ(TakeLog(), "");
  Frame(0.2);
  EXPECT_EQ(TakeLog(), "spy.DelayedCall") << "0.6 s have passed, and the other call was due after 0.5 s";

  spy.CallLater(call, 0.1f, /*repeatInterval=*/0.1f);
  // The time is 0.11 s after the first frame and 0.21 s after the second, just past the due times
  // of 0.1 and 0.2 s, so each frame brings one call.
  Frame(0.11), Frame(0.1);
  EXPECT_EQ(TakeLog(), "spy.DelayedCall spy.DelayedCall");
  spy.CancelDelayedCalls(call);
  // Long enough to pass the next due times, 0.3 and 0.4 s, if the repeating call were still there.
  Frame(0.2);
  EXPECT_EQ(TakeLog(), "");
}

TEST_F(Life, PositionsAndRotationsFollowTheParent) {
  SceneObject& parent = world.Make("parent");
  SceneObject& child = world.Make("child", &parent);
  parent.GetTransform().SetLocalAngles({0, 0, 90});
  parent.GetTransform().SetPosition({1, 0, 0});
  // The offset turns into 0,2,0, and the parent's position adds 1,0,0, which gives 1,2,0.
  child.GetTransform().SetLocalPosition({2, 0, 0});  // turned with the parent, this is 2 up
  EXPECT_NEAR(child.GetTransform().Position().y, 2, 1e-5);
  EXPECT_NEAR(child.GetTransform().Position().x, 1, 1e-5);
  child.SetParent(nullptr);
  EXPECT_NEAR(child.GetTransform().LocalPosition().y, 2, 1e-5) << "SetParent must keep the pose in the world";
  EXPECT_NEAR(child.GetTransform().Angles().z, 90, 1e-3);
  // The former parent goes below its former child, which makes no circle only because the child
  // has left it before.
  parent.SetParent(&child, /*keepWorld=*/false);
  EXPECT_NEAR(parent.GetTransform().LocalPosition().x, 1, 1e-5)
      << "without keepWorld, the position in the parent must stay the same";

  // angles come back as they were set
  for (Vec3 angles : {Vec3(10, 20, 30), Vec3(300, 5, 200), Vec3(0, 270, 0), Vec3(45, 0, 0)}) {
    const Vec3 back = ToEuler(FromEuler(angles));
    for (int i = 0; i < 3; ++i) EXPECT_NEAR(back[i], angles[i], 0.01);
  }

  // At the origin, the direction to a target is the target's own position, so the expected axes
  // can be read off directly.
  child.GetTransform().SetPosition({0, 0, 0});
  child.GetTransform().LookAt({0, 0, 5});
  EXPECT_NEAR(child.GetTransform().Forward().z, 1, 1e-5);
  child.GetTransform().LookAt({3, 0, 0});
  EXPECT_NEAR(child.GetTransform().Forward().x, 1, 1e-5);
  // The child was rolled by 90 degrees around z before, so this also shows that LookAt leaves no
  // roll behind.
  EXPECT_NEAR(child.GetTransform().Up().y, 1, 1e-5);
}

TEST_F(Life, ObjectsAreOrderedByTheirPlaceInTheHierarchy) {
  SceneObject &a = world.Make("a"), &b = world.Make("b");
  SceneObject &a1 = world.Make("a1", &a), &a2 = world.Make("a2", &a);
  auto order = [&] {
    // Listed in the order of creation, which differs from the expected one: a parent comes before
    // its children, and they come before the parent's next sibling.
    std::vector<SceneObject*> all{&a, &b, &a1, &a2};
    std::sort(all.begin(), all.end(),
              [](auto* x, auto* y) { return x->HierarchyIndex() < y->HierarchyIndex(); });
    std::string names;
    for (auto* o : all) names += o->Name() + ' ';
    return names;
  };
  EXPECT_EQ(order(), "a a1 a2 b ");
  // The front is the last place among the siblings, so a1 now comes after a2, but still before b.
  a1.BringToFront();
  EXPECT_EQ(order(), "a a2 a1 b ");
  a2.SetParent(&b);
  EXPECT_EQ(order(), "a a1 b a2 ");
}

}  // namespace
}  // namespace Engine
