#include "engine/ui/volume.h"

#include <gtest/gtest.h>

#include "engine/app/tap_targets.h"
#include "engine/app/test_world.h"
#include "engine/ui/event_trigger.h"
#include "engine/ui/ui_events.h"

namespace Engine {
namespace {

TEST(Volume, IsHitWhereARayEntersIt) {
  const struct {
    const char* volume;
    Ray ray;
    std::optional<float> distance;
  } cases[] = {
      {"pos=0,0,10 +Volume radius=2", {}, 8},
      {"pos=0,0,10 scale=2 +Volume radius=2 centre=0,0,1", {}, 8},
      {"pos=2.1,0,10 +Volume radius=2", {}, {}},
      {"pos=0,0,-10 +Volume radius=2", {}, {}},
      {"+Volume radius=2", {}, {}},
      {"pos=0,1.4,10 +Volume shape=Capsule radius=0.5 height=4", {}, 9.5f},
      {"pos=0,2.1,10 +Volume shape=Capsule radius=0.5 height=4", {}, {}},
      {"pos=0,-5,0 +Volume shape=Capsule radius=0.5 height=4", {.direction = {0, -1, 0}}, 3},
      {"pos=0,0,10 turn=0,90,0 +Volume shape=Box sides=6,1,1", {}, 7},
      {"pos=1,0,10 turn=0,90,0 +Volume shape=Box sides=6,1,1", {}, {}},
      {"pos=0,0,10 scale=0 +Volume", {}, {}},
  };
  TestWorld world;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.volume);
    const auto hit = world.Place(std::string("Thing ") + c.volume).Get<Volume>()->Hit(c.ray);
    ASSERT_EQ(hit.has_value(), c.distance.has_value());
    EXPECT_NEAR(hit.value_or(0), c.distance.value_or(0), 1e-3);
  }
}

TEST(Volume, TakesTapsBehindTheScreensAndTheNearestFirst) {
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
  EXPECT_FALSE(hits[0].inWorld);
  EXPECT_EQ(hits[1].object.Get(), &near);
  EXPECT_EQ(hits[2].object.Get(), &far);
  EXPECT_FALSE(TapTargets::Find("Far"));

  screen.SetActive(false);
  near.SetActive(false);
  struct Taps {
    int count = 0;
    void Add(const Pointer&) { ++count; }
  } taps;
  far.Get<EventTrigger>()->OnClick.Add(Listen<&Taps::Add>(&taps));
  TapTargets::Tap(TapTargets::Find("Far").value().pixel);
  world.Play(0.1);
  EXPECT_EQ(taps.count, 1);
}

}  // namespace
}  // namespace Engine
