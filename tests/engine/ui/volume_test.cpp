/*
 * Checks rays against volumes in two stages. The first test asks single volumes for the distance
 * at which a ray enters them, case by case from a table. The second goes the whole way of a
 * finger: through a camera, UIEvents and TapTargets, down to a click on an object in the world,
 * with screens in front of volumes and near volumes in front of far ones.
 */
#include "engine/ui/volume.h"

#include <gtest/gtest.h>

#include "engine/app/tap_targets.h"
#include "engine/app/test_world.h"
#include "engine/ui/event_trigger.h"
#include "engine/ui/ui_events.h"

namespace Engine {
namespace {

TEST(Volume, IsHitWhereARayEntersIt) {
  const Ray alongZ{.from = {0, 0, 0}, .direction = {0, 0, 1}},
      down{.from = {0, 0, 0}, .direction = {0, -1, 0}};
  const std::optional<float> missed;
  // A scale applies to the centre and to the radius: 10 + 2 * 1 - 2 * 2 = 8. A capsule's height
  // includes its round ends, so one of height 4 at y = -5 ends at -3, which is 3 below the start.
  // A quarter turn lays the box's side of 6 along the ray: 10 - 3 = 7. A ray that starts inside a
  // volume doesn't enter it and so misses.
  const struct {
    const char *name, *volume;
    Ray ray;
    std::optional<float> distance;
  } cases[] = {
      {"sphere", "pos=0,0,10 +Volume radius=2", alongZ, 8},
      {"scaled sphere with a centre of its own", "pos=0,0,10 scale=2 +Volume radius=2 centre=0,0,1", alongZ,
       8},
      {"sphere beside the ray", "pos=2.1,0,10 +Volume radius=2", alongZ, missed},
      {"sphere behind the ray", "pos=0,0,-10 +Volume radius=2", alongZ, missed},
      {"sphere around the start of the ray", "+Volume radius=2", alongZ, missed},
      {"capsule", "pos=0,1.4,10 +Volume shape=Capsule radius=0.5 height=4", alongZ, 9.5f},
      {"capsule above the ray", "pos=0,2.1,10 +Volume shape=Capsule radius=0.5 height=4", alongZ, missed},
      {"end of a capsule", "pos=0,-5,0 +Volume shape=Capsule radius=0.5 height=4", down, 3},
      {"turned box", "pos=0,0,10 turn=0,90,0 +Volume shape=Box sides=6,1,1", alongZ, 7},
      {"turned box beside the ray", "pos=1,0,10 turn=0,90,0 +Volume shape=Box sides=6,1,1", alongZ, missed},
      {"scaled to nothing", "pos=0,0,10 scale=0 +Volume", alongZ, missed},
  };
  TestWorld world;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.name);
    const auto hit = world.Place(std::string("Thing ") + c.volume).Get<Volume>()->Hit(c.ray);
    // Compares hit or miss first. After that, either both have a distance or both count as 0
    // below.
    ASSERT_EQ(hit.has_value(), c.distance.has_value());
    EXPECT_NEAR(hit.value_or(0), c.distance.value_or(0), 1e-3);
  }
}

TEST(Volume, IsHitAfterScreensAndBeforeVolumesThatAreFartherAway) {
  TestWorld world;
  world.Place("Camera tag=MainCamera +Camera fieldOfView=50");
  SceneObject& far = world.Place("Far pos=0,0,30 +Volume +EventTrigger");
  SceneObject& near = world.Place("Near pos=0,0,20 +Volume enabled=no");
  SceneObject& screen = world.Place("Screen at=fill +Canvas +HitTest\n  Cover at=fill +EventTrigger");
  world.Step();
  std::vector<UIHit> hits;
  near.Get<Volume>()->SetEnabled(true);  // counts in this very frame
  UIEvents::HitsAt({540, 960}, hits);
  ASSERT_EQ(hits.size(), 3u);
  EXPECT_FALSE(hits[0].inWorld) << "the screen must be hit first";
  EXPECT_EQ(hits[1].object.Get(), &near);
  EXPECT_EQ(hits[2].object.Get(), &far);
  EXPECT_FALSE(TapTargets::Find("Far")) << "it is covered";

  // With the screen and the nearer volume gone, Far is the first thing at its place, so TapTargets
  // can find it.
  screen.SetActive(false);
  near.SetActive(false);
  struct ClickCounter {
    int clicks = 0;
    void Count(const Pointer&) { ++clicks; }
  } counter;
  far.Get<EventTrigger>()->OnClick.Add(Listen<&ClickCounter::Count>(&counter));
  TapTargets::Tap(TapTargets::Find("Far").value().pixel);
  world.Play(0.1);
  EXPECT_EQ(counter.clicks, 1);
}

}  // namespace
}  // namespace Engine
