#include "engine/physics/physics.h"

#include <random>

#include "bench/bench.h"
#include "engine/scene/world.h"

namespace {

using namespace Engine;

constexpr int rackLayer = 8, wallLayer = 11, fallingLayer = 13;
constexpr float columnSpacing = 1.22672f, rowSpacing = 1.06237f;

/// Makes a circle, or a box if `size` is given.
Collider& MakeCollider(Vec2 at, float radius, int layer, Vec2 size = Vec2(0)) {
  SceneObject& object = World::Current().Make("Thing");
  object.SetLayer(layer);
  object.GetTransform().SetPosition(Vec3(at, 0));
  auto& collider = object.Add<Collider>();
  collider.SetRadius(radius);
  collider.SetSize(size);
  return collider;
}

/// Makes a full rack of bubbles between the two walls of a level: rows of 11 and 10 bubbles in turn, shifted
/// by half a bubble.
void MakeRack() {
  for (const float side : {-7.7536f, 7.7536f}) MakeCollider({side, 0}, 0, wallLayer, {2, 120});
  for (int y = 0; y < 17; ++y)
    for (int x = 0; x < (y % 2 ? 10 : 11); ++x)
      MakeCollider({(float(x) - 5 + (y % 2 ? 0.5f : 0)) * columnSpacing, 11 - float(y) * rowSpacing}, 0.6f,
                   rackLayer);
  Physics::Step(1 / 60.f);  // the first step prepares all colliders, and shouldn't be measured
}

/// A whole screen of bubbles that have just come loose.
class FallingBubbles {
 public:
  FallingBubbles() {
    MakeRack();
    Layers::SetCollide(fallingLayer, rackLayer, false);
    for (int i = 0; i < 150; ++i)
      bubbles.push_back(&MakeCollider({0, 0}, 0.6f, fallingLayer).Object().Add<Body>());
    Restart();
  }
  void Step() {
    Physics::Step(1 / 60.f);
    if (++steps == 60) Restart();
  }

 private:
  /// Puts all bubbles back on the screen, and pushes each in a random direction.
  void Restart() {
    steps = 0;
    std::mt19937 random(1);
    for (std::size_t i = 0; i < bubbles.size(); ++i) {
      const float push = 0.5f + float(random() % 1000) * 0.0055f, angle = float(random() % 628) * 0.01f;
      bubbles[i]->GetTransform().SetPosition(
          {(float(i % 10) - 4.5f) * columnSpacing, float(i / 10) * rowSpacing, 0});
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
  int sweeps = 0;
  return Bench::MicrosecondsPerCall(/*calls=*/2000, [&] {
    const float angle = 0.2f + float(++sweeps % 997) * 0.0027f;  // a different angle upwards each time
    Physics::Sweep({0, -10}, {std::cos(angle), std::sin(angle)}, /*radius=*/0.4f);
  });
});

const Bench::Figure fall("physics: one step of 150 falling bubbles", "us", Bench::AtMost(100), [] {
  FallingBubbles bubbles;
  return Bench::MicrosecondsPerCall(/*calls=*/60, [&] { bubbles.Step(); });
});

const Bench::Figure fallingHeap("physics: allocations of 150 falling bubbles", "", Bench::AtMost(0), [] {
  FallingBubbles bubbles;
  return Bench::AllocationsPerCall(/*calls=*/1, [&] {
    for (int i = 0; i < 120; ++i) bubbles.Step();
  });
});

}  // namespace
