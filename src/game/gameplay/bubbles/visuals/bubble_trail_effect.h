// The trail that follows a shot to the rack, in the shot's colour.
#pragma once
#include "game/gameplay/bubbles/bubble_templates_pool.h"
#include "game/gameplay/contracts/bubble_information.h"

namespace QIV::Gameplay {

class ILauncher;
class IRackEvents;

// Gives each launched bubble a pooled trail, which follows it until it hits the rack or is no
// longer active.
class BubbleTrailEffect : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<BubbleTrailEffect>& d);
  // Avoids reallocation for up to three trails at once; with more, the vector simply grows.
  BubbleTrailEffect() { spawnedTrails.reserve(3); }

  void Created() override;
  void Started() override;
  void LateUpdate() override;
  int Count() const { return static_cast<int>(spawnedTrails.size()); }

 private:
  struct BubbleAndTrailEffect {
    Engine::Ref<Engine::SceneObject> bubble;
    Engine::Ref<Vexo::PoolSystem::PFX::ParticlePoolItem> trail;
  };
  void BubbleLaunched(BubbleInformation bubble);
  void BubbleHitRack(BubbleInformation bubble);
  static void FadeOut(const BubbleAndTrailEffect& pair);

  Engine::Ref<ParticlePool> trailEffectPool;
  Engine::Ref<ILauncher> launcher;
  Engine::Ref<IRackEvents> rack;
  // Holds only trails that still follow a bubble. A fading trail has already left the list, so
  // Count() excludes it.
  std::vector<BubbleAndTrailEffect> spawnedTrails;
};

}  // namespace QIV::Gameplay
