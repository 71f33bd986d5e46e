/*
 * Checks sweeps, bounces and touch callbacks against plain geometry. The fixture's methods build
 * colliders in the current World, and Step() advances the physics by 1/60 s. A body is moved by
 * these steps, whereas a collider without one stays where the test puts it. TouchLog turns the
 * callbacks into text, so a test can compare which colliders met and in what order. Its onTouch
 * hook lets a test change the world in the middle of such a callback.
 */
#include "engine/physics/physics.h"

#include <gtest/gtest.h>

#include <random>

#include "engine/scene/world.h"

namespace Engine {
namespace {

constexpr float step = 1 / 60.f;
// Layers are numbers, while a sweep takes a mask with one bit for each layer: 1u << wallLayer
// selects the walls.
constexpr int rackLayer = 8, wallLayer = 11, shotLayer = 12, fallingLayer = 13;

/// Logs what its collider meets, for example "bubble entered", "bubble left" or "bubble hit".
struct TouchLog : Behaviour, ITouchListener {
  static void Describe(Description<TouchLog>& d) { d.Base<Behaviour>(); }
  void TriggerEntered(Collider& c) override { Note(" entered", c); }
  void TriggerLeft(Collider& c) override { Note(" left", c); }
  void Contact(Collider& c) override { Note(" hit", c); }
  // Writes the entry before it calls the hook, as the hook may destroy the collider. If the hook
  // causes further callbacks, their entries therefore come after this one, as in "guest entered,
  // guest left".
  void Note(const char* what, Collider& c) {
    text += (text.empty() ? "" : ", ") + c.Object().Name() + what;
    if (onTouch) onTouch(c);
  }
  /// Returns what was logged since the last call of Take().
  std::string Take() { return std::exchange(text, {}); }
  std::string text;
  std::function<void(Collider&)> onTouch;
};

// A full row of the rack just fits between the walls: its outer bubbles reach 5 * 1.22672 + 0.6 =
// 6.7336, which leaves a gap of 0.02.
constexpr float wallFace = 6.7536f;  // the walls begin at this distance from the middle
// Bubbles in a row are a little more than two radii apart, so they do not touch. The distance of
// the rows is the spacing times 0.866, so neighbours in adjacent rows are just as far from each
// other as those in the same row.
constexpr float bubbleRadius = 0.6f, columnSpacing = 1.22672f, rowSpacing = 1.06237f;

class PhysicsTest : public testing::Test {
 protected:
  // Makes a circle that has no body. The object belongs to the world, so the reference is valid
  // only until the object is destroyed.
  Collider& Make(const char* name, Vec2 at, float radius, int layer = 0, SceneObject* parent = nullptr) {
    SceneObject& object = World::Current().Make(name, parent);
    object.SetLayer(layer);
    object.GetTransform().SetPosition(Vec3(at, 0));
    Collider& collider = object.Add<Collider>();
    collider.SetRadius(radius);
    return collider;
  }
  // The size is the full width and height around the centre. A radius of 0 leaves the corners
  // sharp.
  Collider& MakeBox(const char* name, Vec2 at, Vec2 size, int layer = 0) {
    Collider& collider = Make(name, at, 0, layer);
    collider.SetSize(size);
    return collider;
  }
  // The body is what makes this collider move during steps.
  Collider& MakeShot(const char* name, Vec2 at, float radius, Vec2 velocity, int layer = shotLayer) {
    Collider& collider = Make(name, at, radius, layer);
    Body& body = collider.Object().Add<Body>();
    body.SetVelocity(velocity);
    return collider;
  }
  void MakeWalls() {
    // The box is 2 wide, so its centre lies 1 behind the face of the wall: -7.7536 + 1 = -6.7536.
    // It reaches from -60 to 60 in height.
    MakeBox("left", {-wallFace - 1, 0}, {2, 120}, wallLayer);
    MakeBox("right", {wallFace + 1, 0}, {2, 120}, wallLayer);
  }
  void MakeRack(int rows) {
    // Even rows have 11 bubbles and odd ones 10, moved by half a spacing into the gaps. Row 0 is
    // at height 11, and the others follow below it.
    for (int row = 0; row < rows; ++row)
      for (int column = 0; column < (row % 2 ? 10 : 11); ++column)
        Make("bubble",
             {(float(column) - 5) * columnSpacing + (row % 2 ? columnSpacing / 2 : 0),
              11 - float(row) * rowSpacing},
             bubbleRadius, rackLayer);
  }
  static void Step() { Physics::Step(step); }
};

/// Returns the distance from a point to the nearest shape, by the plain formulas.
float Distance(const std::vector<Shape>& shapes, Vec2 from) {
  // Without any shapes, the result stays `endless`.
  float nearest = endless;
  for (const Shape& shape : shapes) {
    // Both axes of the shape have length 1, so the dot products below give the point's position as
    // seen from a shape that is not rotated.
    const Vec2 way = from - shape.centre, up(-shape.xAxis.y, shape.xAxis.x);
    // The absolute values fold all four corners onto one, and subtracting the half size tells how
    // far the point is outside on each axis. For a half size of 2,2 and a point at 3,1 this gives
    // 1,-1.
    const Vec2 out = glm::abs(Vec2(glm::dot(way, shape.xAxis), glm::dot(way, up))) - shape.halfSize;
    // Negative parts mean "inside on this axis" and count as 0, so 1,-1 gives a distance of 1. The
    // radius then rounds the shape. A circle has a half size of 0, which leaves the usual distance
    // from its centre.
    nearest = std::min(nearest, glm::length(glm::max(out, Vec2(0))) - shape.radius);
  }
  return nearest;
}

TEST_F(PhysicsTest, ASweepHitsWhatMarchingInSmallStepsHits) {
  MakeWalls();
  // Closes the field at the top: it spans -8 to 8 and so overlaps both walls. Every sweep below
  // starts upwards and must hit something.
  MakeBox("top", {0, 11.5f}, {16, 1}, 9);
  MakeRack(15);
  // A rotated box tests the axes of shapes, too.
  MakeBox("plank", {-3, -7}, {3, 0.2f}).GetTransform().SetLocalAngles({0, 0, 30});
  std::vector<Shape> shapes;
  World::Current().Visit(false, [&](const SceneObject& object) {
    if (auto* collider = object.Get<Collider>()) shapes.push_back(collider->Shape());
    return true;
  });
  // The rack alone has 8 * 11 + 7 * 10 = 158 bubbles. This makes sure that the march below does
  // not run through an empty list.
  ASSERT_GT(shapes.size(), 150u);
  // The fixed seed makes each run test the same sweeps, so a failure can be repeated.
  std::mt19937 chance(1);
  std::uniform_real_distribution<float> part(0, 1);
  int differ = 0;
  for (int i = 0; i < 3000; ++i) {
    // Angles from 0.2 to 2.9 radians point upwards to both sides, and the sweeps start at height
    // -10, below all shapes but the walls.
    const float angle = 0.2f + part(chance) * 2.7f;
    const Vec2 direction(std::cos(angle), std::sin(angle)), from((part(chance) - 0.5f) * 8, -10);
    const SweepHit hit = Physics::Sweep(from, direction, 0.25f);
    // Nothing is nearer than the free room around the circle, so advancing by that much cannot
    // jump over a shape. The least step of 0.001 keeps the march going where the room shrinks
    // towards 0.
    float way = 0;  // marches by the distance to the nearest shape
    for (float room; way < 60 && (room = Distance(shapes, from + direction * way) - 0.25f) > 0;)
      way += std::max(room, 0.001f);
    // Adds 1 if the two distances differ by more than the march's own inaccuracy can explain.
    differ += std::fabs(hit.distance - way) > 0.005f;
    ASSERT_NEAR(glm::distance(hit.point, from + direction * hit.distance), 0.25f, 1e-4f)
        << "the point that is hit must lie on the edge of the swept circle";
    ASSERT_NEAR(glm::length(hit.normal), 1, 1e-4f);
    // Where the circle only grazes a shape, the normal is almost at right angles to the direction,
    // hence the small tolerance.
    ASSERT_LT(glm::dot(hit.normal, direction), 1e-3f) << "the normal must point against the sweep";
  }
  // In such a case, a tiny rounding error decides between touching and passing, and the distances
  // then differ widely.
  EXPECT_LE(differ, 3) << "the sweep may differ from the march only where it barely touches a shape";
}

TEST_F(PhysicsTest, ASweepFollowsTransformsAndLayersAndSkipsWhatHoldsItsStart) {
  SceneObject& rack = World::Current().Make("rack");
  // The centres are 5 apart and the radii add up to 2, so the circles touch after 3. The first
  // sweep's direction has length 2, but its distance must still come out in units of the world.
  Collider& bubble = Make("bubble", {0, 5}, 1, rackLayer, &rack);
  // A circle of radius 1 flies up from 0,0. The bubble of radius 1 is at 0,5.
  EXPECT_NEAR(Physics::Sweep({0, 0}, {0, 2}, 1).distance, 3, 1e-5);
  // Only the parent moves. The bubble is now at height 6, so the distance is 6 - 2 = 4.
  rack.GetTransform().SetLocalPosition({0, 1, 0});
  EXPECT_NEAR(Physics::Sweep({0, 0}, {0, 1}, 1).distance, 4, 1e-5) << "the bubble has moved up with its rack";
  // With the doubled radius, the distance is 6 - 1 - 2 = 3.
  bubble.GetTransform().SetLocalScale(2);
  EXPECT_NEAR(Physics::Sweep({0, 0}, {0, 1}, 1).distance, 3, 1e-5) << "the bubble now has a radius of 2";
  EXPECT_FALSE(Physics::Sweep({0, 0}, {0, 1}, 1, 2.9f)) << "the bubble is farther away than 2.9";

  EXPECT_FALSE(Physics::Sweep({0, 0}, {0, 1}, 1, endless, 1u << wallLayer))
      << "this sweep hits only walls, and the bubble is in the layer of the rack";
  bubble.Object().SetLayer(wallLayer);
  EXPECT_TRUE(Physics::Sweep({0, 0}, {0, 1}, 1, endless, 1u << wallLayer));

  // The sweep begins inside the bubble.
  EXPECT_FALSE(Physics::Sweep({0, 6}, {0, 1}, 1)) << "by default, it must skip what it begins in";
  // If asked to report what it begins in, the sweep hits at once, at distance 0.
  EXPECT_EQ(Physics::Sweep({0, 6}, {0, 1}, 1, endless, ~0u, IfOverlapping::Hit).distance, 0);

  bubble.SetEnabled(false);
  EXPECT_FALSE(Physics::Sweep({0, 0}, {0, 1}, 1)) << "a disabled collider must not be hit";
}

TEST_F(PhysicsTest, AShotBouncesOffWallsLikeLightAtEveryAngle) {
  MakeWalls();
  const float radius = 0.25f;
  Collider& shot = MakeShot("shot", {0, 0}, radius, {});
  Body& body = *shot.Body();
  // At 90 degrees, the shot would fly along the walls and not meet them.
  for (int degrees = 1; degrees < 90; ++degrees) {
    SCOPED_TRACE(degrees);
    const float angle = glm::radians(float(degrees));
    // At a speed of 20, the shot covers 0.33 per step.
    const Vec2 startVelocity = 20.f * Vec2(std::cos(angle), std::sin(angle));
    shot.GetTransform().SetPosition({0, 0, 0});
    body.SetVelocity(startVelocity);
    Vec2 lastCorner(0);  // the start, then the last bounce
    int bounces = 0;
    // Steep shots leave before they have bounced three times: at 89 degrees, the first wall would
    // be reached only at a height of about 373. So the loop also ends at 55, before the walls do
    // at 60.
    for (int i = 0; i < 100000 && bounces < 3 && shot.Centre().y < 55; ++i) {
      // Must be read before the step, as a bounce in the step changes it.
      const Vec2 velocity = body.Velocity();
      Step();
      const Vec2 way = shot.Centre() - lastCorner;
      // The two products are equal if the way since the last corner has the direction of the
      // velocity. The old velocity is right even in a step with a bounce, as the shot ends that
      // step at the wall.
      ASSERT_NEAR(way.x * velocity.y, way.y * velocity.x, 2e-3f)
          << "the shot must fly in a straight line between bounces";
      // The sideways speeds before and after the step have opposite signs, so their product is
      // negative.
      const bool hasBounced = velocity.x * body.Velocity().x < 0;
      if (hasBounced) {
        ++bounces;
        lastCorner = shot.Centre();
        // The centre must be one radius away from the wall, at 6.7536 - 0.25 = 6.5036.
        ASSERT_NEAR(std::fabs(lastCorner.x), wallFace - radius, 1e-4f)
            << "the shot must bounce where it touches";
      }
    }
    // The sign depends on the number of bounces, so only the size of the sideways speed is
    // compared.
    EXPECT_NEAR(std::fabs(body.Velocity().x), startVelocity.x, 1e-4f)
        << "bounces must not slow the shot down";
    EXPECT_NEAR(body.Velocity().y, startVelocity.y, 1e-4f);
  }
}

TEST_F(PhysicsTest, AFastShotTouchesAllThatItGrazesInTheOrderOfItsWay) {
  // At speed 100, a step is 1.67 long: the shot has passed the bubbles before the next step checks.
  struct {
    const char* name;
    Vec2 at;
  } bubbles[] = {{"c", {0.4f, 0.95f}}, {"a", {0, 0.95f}}, {"b", {0.2f, -0.95f}}};  // grazed by 0.05
  // The bubbles are made in another order than the shot meets them, so the log cannot be right by
  // chance. The radii add up to 1 and the bubbles are 0.95 off the path, so the shot first touches
  // a at x = -0.31, b at -0.11 and c at 0.09.
  for (auto& b : bubbles) Make(b.name, b.at, 0.5f, rackLayer);
  Collider& shot = MakeShot("shot", {-1, 0}, 0.5f, {100, 0});
  shot.SetTrigger(true);
  auto& log = shot.Object().Add<TouchLog>();
  Step();
  EXPECT_EQ(log.Take(), "a entered, b entered, c entered");
  // The exits are reported one step later, when the shot is found far beyond the bubbles.
  Step();
  EXPECT_EQ(log.Take(), "a left, b left, c left");

  // a listener that stops the shot hears no more in this step
  shot.GetTransform().SetPosition({-0.7f, 0, 0});
  shot.Body()->SetVelocity({100, 0});
  // The hook runs at the first contact, with a. The contacts with b and c have been found in the
  // same step, but must be dropped.
  log.onTouch = [&](Collider&) { shot.Body()->SetDynamic(false); };
  Step();
  EXPECT_EQ(log.Take(), "a entered");
}

TEST_F(PhysicsTest, TriggersReportCollidersThatEnterOrLeave) {
  Collider& area = MakeBox("area", {0, 0}, {4, 4});
  area.SetTrigger(true);
  auto& log = area.Object().Add<TouchLog>();
  // The area reaches from -2 to 2 on both axes. One collider lies at its centre, the other at its
  // edge, and "outside" begins at 4.5.
  Collider &solid = Make("solid", {0, 0}, 0.5f), &other = Make("other", {1.5f, 0}, 0.5f);
  other.SetTrigger(true);
  Make("outside", {5, 0}, 0.5f);
  auto& otherLog = other.Object().Add<TouchLog>();
  Step();
  EXPECT_EQ(log.Take(), "solid entered, other entered")
      << "colliders that are inside the trigger from the start must be reported, too";
  // Both are triggers, so each hears of the other.
  EXPECT_EQ(otherLog.Take(), "area entered");
  Step();
  // A collider that stays inside is not reported again.
  EXPECT_EQ(log.Take(), "");

  area.SetEnabled(false);
  // Switching the area off reports the exits at once, without a step, and in the reverse order of
  // the entrances.
  EXPECT_EQ(log.Take(), "other left, solid left");
  area.SetEnabled(true);
  // Entrances, in contrast, are found only by a step.
  Step();
  EXPECT_EQ(log.Take(), "solid entered, other entered");
  solid.Object().SetActive(false);
  EXPECT_EQ(log.Take(), "solid left");
  log.onTouch = [&](Collider& c) {
    EXPECT_EQ(Ref<Collider>(&c)->Object().Name(), "other")
        << "a collider must still be usable in the callback that reports its exit";
  };
  // Destroying an object reports its exit from within this call, so the hook above runs before
  // Destroy() returns.
  Destroy(&other.Object());
  EXPECT_EQ(log.Take(), "other left");
  // The hook expects "other", so it has to go before "solid" is reported again.
  log.onTouch = nullptr;

  solid.Object().SetActive(true);
  // The circle now begins at 2.5, outside the area, which ends at 2.
  solid.GetTransform().SetPosition({3, 0, 0});
  Step();
  EXPECT_EQ(log.Take(), "");
  // This time the trigger itself moves. It then covers 0 to 4, and the circle at 3 is inside.
  area.GetTransform().SetPosition({2, 0, 0});
  Step();
  EXPECT_EQ(log.Take(), "solid entered");
  Layers::SetCollide(0, rackLayer, false);  // the area is in layer 0
  // The layers no longer collide, so the next step must end the touch although nothing has moved.
  solid.Object().SetLayer(rackLayer);
  Step();
  EXPECT_EQ(log.Take(), "solid left");
}

// The guest is inside the area. The area hears of it first, and switches the guest off.
TEST_F(PhysicsTest, AnEntranceThatAnotherListenerHasEndedIsNotReported) {
  Collider& area = MakeBox("area", {0, 0}, {4, 4});
  area.SetTrigger(true);
  Collider& guest = Make("guest", {0, 0}, 0.5f);
  auto &areaLog = area.Object().Add<TouchLog>(), &guestLog = guest.Object().Add<TouchLog>();
  // Runs while the step is still reporting the entrance to the area, before the guest has been
  // told.
  areaLog.onTouch = [&](Collider&) { guest.Object().SetActive(false); };
  Step();
  EXPECT_EQ(areaLog.Take(), "guest entered, guest left");
  EXPECT_EQ(guestLog.Take(), "area left")
      << "switching the guest off reports the end to both, and then it is too late for \"area entered\"";
}

TEST_F(PhysicsTest, TouchListenersMayDestroyMakeAndSwitchOffObjects) {
  // Reaches from -5 to 5, so the shots at 0 to 5 are inside from the start, while those at 6 and 7
  // are not.
  MakeBox("area", {0, 0}, {10, 10}).SetTrigger(true);
  // These are references rather than pointers, as one of the objects is destroyed on the way and
  // its entry must become null.
  std::vector<Ref<TouchLog>> logs;
  for (int i = 0; i < 8; ++i)
    logs.push_back(&MakeShot("shot", {float(i), 0}, 0.4f, {1, 0}).Object().Add<TouchLog>());
  // Each listener changes the world while the contacts of this step are still being reported. That must not
  // crash.
  for (const auto& log : logs)
    log->onTouch = [&](Collider&) {
      // logs[3] and logs[5] may belong to objects that are just being told
      if (logs[3]) Destroy(&logs[3]->Object());
      // Adds a collider during the reports, so the set of colliders grows while the step still
      // works with it.
      Make("new", {0, 0}, 1);
      // Switches this object off and on in turns, which starts and ends touches within the
      // reports. It is not destroyed by any hook, so it needs no check for null.
      logs[5]->Object().SetActive(!logs[5]->Object().Active());
    };
  for (int i = 0; i < 5; ++i) {
    Step();
    // Frees destroyed objects between the steps, when no report is under way that could still use
    // them.
    World::Current().FreeDestroyed();
  }
  EXPECT_FALSE(logs[3]) << "a handler must have run and destroyed this object";
}

TEST_F(PhysicsTest, FallingBubblesJostleAndBounceAndStayOutOfTheWalls) {
  MakeWalls();
  Layers::SetCollide(fallingLayer, rackLayer, false);
  std::mt19937 chance(1);
  std::uniform_real_distribution<float> part(0, 1);
  std::vector<Collider*> bubbles;
  for (int row = 0; row < 15; ++row)
    for (int column = 0; column < 10; ++column) {
      // Shifting the rows by 0.3 to either side puts neighbours in adjacent rows 1.22 apart, just
      // over two radii of 0.6. The outermost bubbles reach about 6.42, so nothing overlaps at the
      // start.
      const Vec2 at((float(column) - 4.5f) * columnSpacing + (row % 2 ? 0.3f : -0.3f),
                    float(row) * rowSpacing);
      Collider& bubble = MakeShot("bubble", at, bubbleRadius, {}, fallingLayer);
      // The push is between 0.5 and 6, in a random direction.
      const float angle = part(chance) * 6.28f, push = 0.5f + 5.5f * part(chance);
      bubble.Body()->SetGravityScale(3);
      bubble.Body()->AddImpulse(push * Vec2(std::cos(angle), std::sin(angle)));
      bubble.Body()->AddTorque(push * 3);
      bubbles.push_back(&bubble);
    }
  // Ten bubbles make a row, so this is the first one of row 7, in the middle of the crowd.
  auto& log = bubbles[70]->Object().Add<TouchLog>();
  int steps = 0;
  for (bool allHaveFallenOut = false; !allHaveFallenOut; ++steps) {
    ASSERT_LT(steps, 300);  // all bubbles must fall out of the field within 5 s
    Step();
    // Assumed until a bubble is found that is still above -12.
    allHaveFallenOut = true;
    for (const Collider* bubble : bubbles) {
      // A centre may come no closer to the wall than one radius, so at most 6.1536 from the
      // middle.
      ASSERT_LT(std::fabs(bubble->Centre().x), wallFace - bubbleRadius + 1e-4f)
          << "a bubble is inside a wall";
      allHaveFallenOut &= bubble->Centre().y < -12;
    }
  }
  EXPECT_NE(log.Take().find("bubble hit"), std::string::npos) << "bubbles must collide with each other";
}

TEST_F(PhysicsTest, FallingBodiesThatBumpIntoEachOtherSwapTheirSidewaysSpeeds) {
  // The gap is 1.5 - 1.2 = 0.3 and closes at a speed of 3, so they meet after 0.1 s, or about 6 of
  // the 30 steps below.
  Collider &a = MakeShot("a", {0, 0}, 0.6f, {2, 0}), &b = MakeShot("b", {1.5f, 0}, 0.6f, {-1, 0});
  // Both fall equally fast, so they stay side by side and the push between them is purely
  // sideways.
  for (Collider* c : {&a, &b}) c->Body()->SetGravityScale(3);
  for (int i = 0; i < 30; ++i) Step();
  // Bodies of equal mass swap their speeds in a collision without loss: 2 and -1 become -1 and 2.
  EXPECT_NEAR(a.Body()->Velocity().x, -1, 1e-4f);
  EXPECT_NEAR(b.Body()->Velocity().x, 2, 1e-4f);

  a.Body()->Sleep();
  const Vec2 restingPlace = a.Centre();
  Step();
  // Compared exactly, as a body at rest must not move by even the smallest amount.
  EXPECT_EQ(a.Centre(), restingPlace) << "a sleeping body must not fall";
}

}  // namespace
}  // namespace Engine
