#include "engine/physics/physics.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/scene/world.h"

namespace Engine {
namespace {

constexpr float step = 1 / 60.f;
constexpr int rackLayer = 8, wallLayer = 11, shotLayer = 12, fallingLayer = 13;

/// Writes down what it meets: "+a" entered, "-a" left, "!a" bounced.
struct Diary : Behaviour, ITouchListener {
  static void Describe(Description<Diary>& d) { d.Base<Behaviour>(); }
  void TriggerEntered(Collider& c) override { Note('+', c); }
  void TriggerLeft(Collider& c) override { Note('-', c); }
  void Contact(Collider& c) override { Note('!', c); }
  void Note(char what, Collider& c) {
    said += what + c.Object().Name() + ' ';
    if (then) then(c);
  }
  std::string Said() { return std::exchange(said, {}); }
  std::string said;
  std::function<void(Collider&)> then;
};

class PhysicsTest : public testing::Test {
 protected:
  Collider& Make(const char* name, Vec2 at, float radius, int layer = 0, SceneObject* parent = nullptr) {
    SceneObject& object = World::Current().Make(name, parent);
    object.SetLayer(layer);
    object.GetTransform().SetPosition(Vec3(at, 0));
    Collider& collider = object.Add<Collider>();
    collider.SetRadius(radius);
    return collider;
  }
  Collider& MakeBox(const char* name, Vec2 at, Vec2 size, int layer = 0) {
    Collider& collider = Make(name, at, 0, layer);
    collider.SetSize(size);
    return collider;
  }
  Collider& MakeShot(const char* name, Vec2 at, float radius, Vec2 velocity, int layer = shotLayer) {
    Collider& collider = Make(name, at, radius, layer);
    Body& body = collider.Object().Add<Body>();
    body.SetVelocity(velocity);
    return collider;
  }
  void MakeWalls() {
    MakeBox("left", {-7.7536f, 0}, {2, 120}, wallLayer);
    MakeBox("right", {7.7536f, 0}, {2, 120}, wallLayer);
  }
  void MakeRack(int rows) {
    const float width = 1.22672f;
    for (int row = 0; row < rows; ++row)
      for (int column = 0; column < (row % 2 ? 10 : 11); ++column)
        Make("bubble", {(float(column) - 5) * width + (row % 2 ? width / 2 : 0), 11 - float(row) * 1.06237f},
             0.6f, rackLayer);
  }
  static void Step() { Physics::Step(step); }
};

/// Returns the distance from a point to the nearest shape, by the plain formulas.
float Distance(const std::vector<Shape>& shapes, Vec2 from) {
  float nearest = endless;
  for (const Shape& shape : shapes) {
    const Vec2 way = from - shape.centre, up(-shape.xAxis.y, shape.xAxis.x);
    const Vec2 out = glm::abs(Vec2(glm::dot(way, shape.xAxis), glm::dot(way, up))) - shape.halfSize;
    nearest = std::min(nearest, glm::length(glm::max(out, Vec2(0))) - shape.radius);
  }
  return nearest;
}

TEST_F(PhysicsTest, ASweepFindsWhatAFineMarchFinds) {
  MakeWalls();
  MakeBox("top", {0, 11.5f}, {16, 1}, 9);
  MakeRack(15);
  MakeBox("plank", {-3, -7}, {3, 0.2f}).GetTransform().SetLocalAngles({0, 0, 30});
  std::vector<Shape> shapes;
  World::Current().Visit(false, [&](const SceneObject& object) {
    if (auto* collider = object.Get<Collider>()) shapes.push_back(collider->Shape());
    return true;
  });
  ASSERT_GT(shapes.size(), 150u);
  std::mt19937 chance(1);
  std::uniform_real_distribution<float> part(0, 1);
  int differ = 0;
  for (int i = 0; i < 3000; ++i) {
    const float angle = 0.2f + part(chance) * 2.7f;
    const Vec2 direction(std::cos(angle), std::sin(angle)), from((part(chance) - 0.5f) * 8, -10);
    const SweepHit hit = Physics::Sweep(from, direction, 0.25f);
    float way = 0;  // marches by the distance to the nearest shape
    for (float room; way < 60 && (room = Distance(shapes, from + direction * way) - 0.25f) > 0;)
      way += std::max(room, 0.001f);
    differ += std::fabs(hit.distance - way) > 0.005f;
    ASSERT_NEAR(glm::distance(hit.point, from + direction * hit.distance), 0.25f, 1e-4f);
    ASSERT_NEAR(glm::length(hit.normal), 1, 1e-4f);
    ASSERT_LT(glm::dot(hit.normal, direction), 1e-3f);
  }
  EXPECT_LE(differ, 3) << "the sweep may differ from the march only where it barely touches a shape";
}

TEST_F(PhysicsTest, ASweepFollowsTransformsAndLayersAndSkipsWhatHoldsItsStart) {
  SceneObject& rack = World::Current().Make("rack");
  Collider& bubble = Make("bubble", {0, 5}, 1, rackLayer, &rack);
  EXPECT_NEAR(Physics::Sweep({0, 0}, {0, 2}, 1).distance, 3, 1e-5);
  rack.GetTransform().SetLocalPosition({0, 1, 0});
  EXPECT_NEAR(Physics::Sweep({0, 0}, {0, 1}, 1).distance, 4, 1e-5);
  bubble.GetTransform().SetLocalScale(2);
  EXPECT_NEAR(Physics::Sweep({0, 0}, {0, 1}, 1).distance, 3, 1e-5);
  EXPECT_FALSE(Physics::Sweep({0, 0}, {0, 1}, 1, 2.9f));
  EXPECT_FALSE(Physics::Sweep({0, 0}, {0, 1}, 1, endless, 1u << wallLayer));
  bubble.Object().SetLayer(wallLayer);
  EXPECT_TRUE(Physics::Sweep({0, 0}, {0, 1}, 1, endless, 1u << wallLayer));
  EXPECT_FALSE(Physics::Sweep({0, 6}, {0, 1}, 1));
  EXPECT_EQ(Physics::Sweep({0, 6}, {0, 1}, 1, endless, ~0u, IfOverlapping::Hit).distance, 0);
  bubble.SetEnabled(false);
  EXPECT_FALSE(Physics::Sweep({0, 0}, {0, 1}, 1));
}

TEST_F(PhysicsTest, AFlightMirrorsExactlyFromFlatToSteep) {
  MakeWalls();
  Collider& shot = MakeShot("shot", {0, 0}, 0.25f, {});
  Body& body = *shot.Body();
  for (int degrees = 1; degrees < 90; ++degrees) {
    SCOPED_TRACE(degrees);
    const float angle = glm::radians(float(degrees));
    const Vec2 start = 20.f * Vec2(std::cos(angle), std::sin(angle));
    shot.GetTransform().SetPosition({0, 0, 0});
    body.SetVelocity(start);
    Vec2 corner(0);  // the start, then the last bounce
    int bounces = 0;
    for (int i = 0; i < 100000 && bounces < 3 && shot.Centre().y < 55; ++i) {
      const Vec2 before = body.Velocity();
      Step();
      const Vec2 way = shot.Centre() - corner;
      ASSERT_NEAR(way.x * before.y, way.y * before.x, 2e-3f)
          << "the shot must fly in a straight line between bounces";
      if (before.x * body.Velocity().x < 0) {
        ++bounces;
        corner = shot.Centre();
        ASSERT_NEAR(std::fabs(corner.x), 6.5036f, 1e-4f);
      }
    }
    EXPECT_NEAR(std::fabs(body.Velocity().x), start.x, 1e-4f);
    EXPECT_NEAR(body.Velocity().y, start.y, 1e-4f);
  }
}

TEST_F(PhysicsTest, NothingIsGrazedUnseenAndTouchesComeInOrderOfTheWay) {
  // At speed 100, a step is 1.67 long: the shot has passed the bubbles before the next step checks.
  struct {
    const char* name;
    Vec2 at;
  } bubbles[] = {{"c", {0.4f, 0.95f}}, {"a", {0, 0.95f}}, {"b", {0.2f, -0.95f}}};  // grazed by 0.05
  for (auto& b : bubbles) Make(b.name, b.at, 0.5f, rackLayer);
  Collider& shot = MakeShot("shot", {-1, 0}, 0.5f, {100, 0});
  shot.SetTrigger(true);
  auto& diary = shot.Object().Add<Diary>();
  Step();
  EXPECT_EQ(diary.Said(), "+a +b +c ");
  Step();
  EXPECT_EQ(diary.Said(), "-a -b -c ");

  // a listener that stops the shot hears no more in this step
  shot.GetTransform().SetPosition({-0.7f, 0, 0});
  shot.Body()->SetVelocity({100, 0});
  diary.then = [&](Collider&) { shot.Body()->SetDynamic(false); };
  Step();
  EXPECT_EQ(diary.Said(), "+a ");
}

TEST_F(PhysicsTest, TriggersTellWhoEntersAndWhoLeaves) {
  Collider& area = MakeBox("area", {0, 0}, {4, 4});
  area.SetTrigger(true);
  auto& diary = area.Object().Add<Diary>();
  Collider &solid = Make("solid", {0, 0}, 0.5f), &other = Make("other", {1.5f, 0}, 0.5f);
  other.SetTrigger(true);
  Make("outside", {5, 0}, 0.5f);
  auto& otherDiary = other.Object().Add<Diary>();
  Step();
  EXPECT_EQ(diary.Said(), "+solid +other ")
      << "colliders that are inside the trigger from the start must be reported, too";
  EXPECT_EQ(otherDiary.Said(), "+area ");
  Step();
  EXPECT_EQ(diary.Said(), "");

  area.SetEnabled(false);
  EXPECT_EQ(diary.Said(), "-other -solid ");
  area.SetEnabled(true);
  Step();
  EXPECT_EQ(diary.Said(), "+solid +other ");
  solid.Object().SetActive(false);
  EXPECT_EQ(diary.Said(), "-solid ");
  diary.then = [&](Collider& c) {
    EXPECT_EQ(Ref<Collider>(&c)->Object().Name(), "other")
        << "a collider must still be usable in the callback that reports its exit";
  };
  Destroy(&other.Object());
  EXPECT_EQ(diary.Said(), "-other ");
  diary.then = nullptr;

  solid.Object().SetActive(true);
  solid.GetTransform().SetPosition({3, 0, 0});
  Step();
  EXPECT_EQ(diary.Said(), "");
  area.GetTransform().SetPosition({2, 0, 0});
  Step();
  EXPECT_EQ(diary.Said(), "+solid ");
  Layers::SetCollide(0, rackLayer, false);
  solid.Object().SetLayer(rackLayer);
  Step();
  EXPECT_EQ(diary.Said(), "-solid ");
}

TEST_F(PhysicsTest, NobodyHearsOfAnEntranceAfterItsEnd) {
  Collider& area = MakeBox("area", {0, 0}, {4, 4});
  area.SetTrigger(true);
  Collider& guest = Make("guest", {0, 0}, 0.5f);
  auto &first = area.Object().Add<Diary>(), &last = guest.Object().Add<Diary>();
  first.then = [&](Collider&) { guest.Object().SetActive(false); };
  Step();
  EXPECT_EQ(first.Said(), "+guest -guest ");
  EXPECT_EQ(last.Said(), "-area ");
}

TEST_F(PhysicsTest, HandlersMayChangeAnything) {
  MakeBox("area", {0, 0}, {10, 10}).SetTrigger(true);
  std::vector<Ref<Diary>> diaries;
  for (int i = 0; i < 8; ++i)
    diaries.push_back(&MakeShot("shot", {float(i), 0}, 0.4f, {1, 0}).Object().Add<Diary>());
  for (const auto& diary : diaries)
    diary->then = [&](Collider&) {
      if (diaries[3]) Destroy(&diaries[3]->Object());
      Make("new", {0, 0}, 1);
      diaries[5]->Object().SetActive(!diaries[5]->Object().Active());
    };
  for (int i = 0; i < 5; ++i) {
    Step();
    World::Current().FreeDestroyed();
  }
  EXPECT_FALSE(diaries[3]) << "a handler must have run and destroyed this object";
}

TEST_F(PhysicsTest, FallingBubblesJostleAndBounceAndStayOutOfTheWalls) {
  MakeWalls();
  Layers::SetCollide(fallingLayer, rackLayer, false);
  std::mt19937 chance(1);
  std::uniform_real_distribution<float> part(0, 1);
  std::vector<Collider*> bubbles;
  for (int row = 0; row < 15; ++row)
    for (int column = 0; column < 10; ++column) {
      const Vec2 at((float(column) - 4.5f) * 1.22672f + (row % 2 ? 0.3f : -0.3f), float(row) * 1.06237f);
      Collider& bubble = MakeShot("bubble", at, 0.6f, {}, fallingLayer);
      const float angle = part(chance) * 6.28f, push = 0.5f + 5.5f * part(chance);
      bubble.Body()->SetGravityScale(3);
      bubble.Body()->AddImpulse(push * Vec2(std::cos(angle), std::sin(angle)));
      bubble.Body()->AddTorque(push * 3);
      bubbles.push_back(&bubble);
    }
  auto& diary = bubbles[70]->Object().Add<Diary>();
  int steps = 0;
  for (bool out = false; !out; ++steps) {
    ASSERT_LT(steps, 300);
    Step();
    out = true;
    for (const Collider* bubble : bubbles) {
      ASSERT_LT(std::fabs(bubble->Centre().x), 6.1537f);
      out &= bubble->Centre().y < -12;
    }
  }
  EXPECT_NE(diary.Said().find("!bubble"), std::string::npos);
}

TEST_F(PhysicsTest, TwoThatFallSideBySideSwapTheirSpeeds) {
  Collider &a = MakeShot("a", {0, 0}, 0.6f, {2, 0}), &b = MakeShot("b", {1.5f, 0}, 0.6f, {-1, 0});
  for (Collider* c : {&a, &b}) c->Body()->SetGravityScale(3);
  for (int i = 0; i < 30; ++i) Step();
  EXPECT_NEAR(a.Body()->Velocity().x, -1, 1e-4f);
  EXPECT_NEAR(b.Body()->Velocity().x, 2, 1e-4f);
  a.Body()->Sleep();
  const Vec2 at = a.Centre();
  Step();
  EXPECT_EQ(a.Centre(), at);
}

}  // namespace
}  // namespace Engine
