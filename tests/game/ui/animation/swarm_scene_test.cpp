// A minute of what players see when much is won: hundreds of pictures burst and fly home.
#include <gtest/gtest.h>

#include "engine/app/content.h"
#include "engine/app/test_world.h"
#include "engine/base/memory.h"
#include "engine/render/graphics.h"
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/ui/animation/swarm_lerper.h"

namespace Vexo {
namespace {

using PoolSystem::SimpleSceneObjectPool;
using QIV::Gameplay::ParticlePool;

// Ties the two pools to the swarm: a picture is spawned, flies, and returns to its pool on
// arrival. The scene must contain Pictures, Pops and Swarm with these components, because the
// results of Find and Get are used unchecked.
struct Fountain : Engine::Tracked {
  explicit Fountain(Engine::SceneObject& scene)
      : pictures(*scene.Find("Pictures")->Get<SimpleSceneObjectPool>()),
        pops(*scene.Find("Pops")->Get<ParticlePool>()),
        swarm(*scene.Find("Swarm")->Get<SwarmLerperAnimation>()) {
    swarm.OnTransformReachedTarget.RegisterListener(Engine::Listen<&Fountain::Arrived>(this));
  }
  void Throw(int count) {
    for (int i = 0; i < count; ++i) {
      auto& picture = pictures.Spawn(Engine::Vec3(float(i) - 3, -5, 0));
      // The picture travels along as the first reference, so Arrived gets the pool item back
      // without searching for it.
      swarm.AddToSwarmAndLerp(&picture.Object(), &picture);
    }
  }
  void Arrived(Engine::SceneObject* object, Engine::Tracked* picture, Engine::Tracked*) {
    // With 360 arrivals per second, this makes 18 pops per second.
    if (++arrived % 20 == 0) pops.Spawn(object->GetTransform().Position());
    // The cast to a reference throws if the swarm passes back something other than a pool item, so
    // a mix-up can't go unnoticed.
    dynamic_cast<PoolSystem::ScenePoolItem&>(*picture).Despawn();
  }
  SimpleSceneObjectPool& pictures;
  ParticlePool& pops;
  SwarmLerperAnimation& swarm;
  int arrived = 0;
};

TEST(SwarmScene, FlyingHundredsOfPicturesAllocatesNothing) {
  Engine::TestWorld world;
  const Engine::OffscreenGraphics graphics(27, 48);
  Engine::OpenContent();
  TimeManager::Instance();
  Fountain fountain(world.Place(R"(Scene
  Camera tag=MainCamera pos=0,0,-50 +Camera halfHeight=12
  Target pos=5,10
  Pictures +SimpleSceneObjectPool template=Picture initialCapacity=100
    Picture off +ScenePoolItem +SpriteRenderer sprite=bubbles/yellow
  Pops +ParticlePool template=Pop initialCapacity=10
    Pop from=gameplay/Pop
  Swarm
    +SwarmLerperAnimation
      lerperSettings lerpingDuration=1 target=../Target
        swarmAnimationValues initialBurstStrength=3
)"));
  constexpr int framesPerSecond = 60;
  const auto play = [&](int seconds) {
    for (int i = 0; i < seconds * framesPerSecond; ++i) {
      fountain.Throw(/*count=*/6);
      world.Step();
    }
  };
  play(5);  // until all pools have grown to their size
  // Six pictures per frame, 60 frames per second and a flight of one second put about 360 in the
  // air.
  EXPECT_GT(fountain.swarm.FlyingCount(), 300);
  // Read only after the warm-up, because growing pools do allocate. From here on, a single
  // allocation in a minute fails the test.
  const std::uint64_t before = Engine::Memory::Allocations();
  play(60);
  EXPECT_EQ(Engine::Memory::Allocations(), before);
  EXPECT_GT(fountain.arrived, 20000) << "6 pictures in each frame of a minute are 21,600";
  // About 360 are flying at a time, so 500 leaves some room. Without Despawn, the count would grow
  // past 20,000.
  EXPECT_LT(fountain.pictures.ActiveItemCount(), 500) << "pictures that have arrived must be used again";
}

}  // namespace
}  // namespace Vexo
