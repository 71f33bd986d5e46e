#include <gtest/gtest.h>

#include "engine/app/test_world.h"
#include "game/core/physics/physics_extension.h"
#include "game/core/physics/trigger_content_list.h"
#include "game/core/physics/trigger_content_list_3d.h"

namespace {

// The area is a box that reaches 2 to each side of 0,0,0. The objects are balls with a radius of 0.5, so they
// touch it up to a distance of 2.5.
TEST(TriggerContentList, ReportsEachObjectThatEntersOrLeavesItsArea) {
  Engine::TestWorld world;
  auto& list =
      *world.Place("Area +Volume shape=Box sides=4,4,4 trigger=yes +TriggerContentList tagsToCheck=[Pet]")
           .Get<Vexo::Physics::TriggerContentList>();
  struct Listener {
    std::string reported;  // "+A": A has entered. "-A": A has left
    void Entered(Engine::Volume* volume) { reported += '+' + volume->Object().Name(); }
    void Left(Engine::Volume* volume) { reported += '-' + volume->Object().Name(); }
  } listener;
  list.ColliderEntered.RegisterListener(Engine::Listen<&Listener::Entered>(&listener));
  list.ColliderLeft.RegisterListener(Engine::Listen<&Listener::Left>(&listener));
  auto& a = world.Place("A tag=Pet pos=2.4,0,0 +Volume radius=0.5");
  auto& b = world.Place("B tag=Pet pos=2.4,2.4,0 +Volume radius=0.5");  // just beside a corner of the box
  world.Place("Stranger +Volume radius=0.5");                           // inside, but without the tag
  const auto playAndTakeReports = [&] {
    world.Play(0.1);
    return std::exchange(listener.reported, "");
  };
  EXPECT_EQ(playAndTakeReports(), "+A");
  b.GetTransform().SetPosition({0, 0, 0});
  a.GetTransform().SetPosition({2.6f, 0, 0});
  EXPECT_EQ(playAndTakeReports(), "-A+B");

  list.ManuallyRemoveFromContentList(*a.Get<Engine::Volume>());
  list.ManuallyRemoveFromContentList(*b.Get<Engine::Volume>());
  EXPECT_EQ(playAndTakeReports(), "-B") << "A wasn't in the list any more";
  list.OnDespawned();
  EXPECT_EQ(playAndTakeReports(), "+B") << "after OnDespawned, what is inside must enter again";
  Engine::Destroy(&b);
  EXPECT_EQ(playAndTakeReports(), "") << "a destroyed object must not be reported";
  EXPECT_TRUE(list.Contents().empty());
}

TEST(TriggerContentList2D, ListsWhatIsInsideAgainAfterItWasInAPool) {
  Engine::TestWorld world;
  auto& list = *world.Place("Area +Collider trigger=yes +TriggerContentList2D")
                    .Get<Vexo::Physics::TriggerContentList2D>();
  auto& inside = *world.Place("Ball +Collider").Get<Engine::Collider>();
  world.Play(0.1);
  list.OnDespawned();
  EXPECT_TRUE(list.Contents().empty());
  list.OnSpawned();
  EXPECT_EQ(list.Contents(), std::vector{&inside});

  // When its object has got a new collider, the list must use that one.
  Engine::Destroy(list.Collider());
  world.Step();
  EXPECT_EQ(list.Collider(), nullptr);
  auto& another = list.Object().Add<Engine::Collider>();
  another.SetTrigger(true);
  list.OnSpawned();
  EXPECT_EQ(list.Collider(), &another);
}

TEST(MoveWithTransform, BodiesAndCollidersFollowAnotherObjectAtTheirOffset) {
  Engine::TestWorld world;
  auto& root = world.Place(R"(Root
  Leader pos=1,0,0
  Body pos=0,5,0 +MoveBodyWithTransform transformToFollow=../Leader
  Box +Volume centre=0,0,2 +MoveColliderOffsetWithTransform colliderToMove=. transformToFollow=../Leader)");
  root.Child("Leader")->GetTransform().SetLocalPosition({4, 1, 0});  // from 1, 0, 0
  world.Step();
  EXPECT_EQ(root.Child("Body")->GetTransform().Position(), Engine::Vec3(3, 6, 0));
  EXPECT_EQ(root.Child("Box")->Get<Engine::Volume>()->centre, Engine::Vec3(3, 1, 2));
}

// The search begins at 0,0,0. It covers a path that is 1 wide, so the balls Beside and Behind, whose surfaces
// are 0.6 away from its middle, are outside.
TEST(PhysicsExtension, BoxOverlapFindsObjectsBetweenTwoPointsAtAnyHeight) {
  Engine::TestWorld world;
  auto& first = world.Place("First +Volume radius=0.2");
  auto& high = world.Place("High pos=-3,40,0 +Volume radius=0.5");
  world.Place("Beside pos=-2,0,1.1 +Volume radius=0.5");
  world.Place("Behind pos=1.1,0,0 +Volume radius=0.5");
  const auto objectsOnTheWayTo = [](Engine::Vec3 end) {
    return PhysicsExtension::BoxOverlap(/*startPosition=*/{0, 0, 0}, end, /*additionalHeight=*/1,
                                        /*cubeSize=*/1);
  };
  EXPECT_EQ(objectsOnTheWayTo({0, 0, 0}), std::vector{&first});
  EXPECT_EQ(objectsOnTheWayTo({-2.5f, 0, 0}), (std::vector{&first, &high}))
      << "whatever additionalHeight is, the height of an object must not matter";
}

}  // namespace
