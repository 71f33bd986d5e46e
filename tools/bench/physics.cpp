#include "engine/physics/physics.h"

#include <random>

#include "bench/bench.h"
#include "engine/scene/world.h"

namespace {

using namespace Engine;

constexpr int rackLayer = 8, wallLayer = 11, fallingLayer = 13;
constexpr float column = 1.22672f, row = 1.06237f;

Collider& Make(Vec2 at, float radius, int layer, Vec2 size = Vec2(0)) {
  SceneObject& object = World::Current().Make("Thing");
  object.SetLayer(layer);
  object.GetTransform().SetPosition(Vec3(at, 0));
  auto& collider = object.Add<Collider>();
  collider.SetRadius(radius);
  collider.SetSize(size);
  return collider;
}

void MakeRack() {
  for (const float side : {-7.7536f, 7.7536f}) Make({side, 0}, 0, wallLayer, {2, 120});
  for (int y = 0; y < 17; ++y)
    for (int x = 0; x < (y % 2 ? 10 : 11); ++x)
      Make({(float(x) - 5 + (y % 2 ? 0.5f : 0)) * column, 11 - float(y) * row}, 0.6f, rackLayer);
  Physics::Step(1 / 60.f);
}

/// A whole screen of bubbles that have just come loose.
class Fall {
 public:
  Fall() {
    MakeRack();
    Layers::SetCollide(fallingLayer, rackLayer, false);
    for (int i = 0; i < 150; ++i) bubbles.push_back(&Make({0, 0}, 0.6f, fallingLayer).Object().Add<Body>());
    Start();
  }
  void Step() {
    Physics::Step(1 / 60.f);
    if (++steps == 60) Start();
  }

 private:
  void Start() {
    steps = 0;
    std::mt19937 chance(1);
    for (std::size_t i = 0; i < bubbles.size(); ++i) {
      const float push = 0.5f + float(chance() % 1000) * 0.0055f, angle = float(chance() % 628) * 0.01f;
      bubbles[i]->GetTransform().SetPosition({(float(i % 10) - 4.5f) * column, float(i / 10) * row, 0});
      bubbles[i]->Sleep();
      bubbles[i]->SetGravityScale(3);
      bubbles[i]->AddImpulse(push * Vec2(std::cos(angle), std::sin(angle)));
      bubbles[i]->AddTorque(push);
    }
  }
  std::vector<Body*> bubbles;
  int steps = 0;
};

const Bench::Figure aim("physics: one sweep over a full rack", "us", Bench::AtMost(2), [] {
  MakeRack();
  int i = 0;
  return Bench::Microseconds(2000, [&] {
    const float angle = 0.2f + float(++i % 997) * 0.0027f;
    Physics::Sweep({0, -10}, {std::cos(angle), std::sin(angle)}, 0.4f);
  });
});

const Bench::Figure fall("physics: one step of 150 falling bubbles", "us", Bench::AtMost(100), [] {
  Fall bubbles;
  return Bench::Microseconds(60, [&] { bubbles.Step(); });
});

const Bench::Figure fallingHeap("physics: allocations of 150 falling bubbles", "", Bench::AtMost(0), [] {
  Fall bubbles;
  return Bench::Allocations(1, [&] {
    for (int i = 0; i < 120; ++i) bubbles.Step();
  });
});

}  // namespace
