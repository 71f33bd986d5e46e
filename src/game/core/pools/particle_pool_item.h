// Pooled effects that return to their pool by themselves.
#pragma once
#include "engine/render/particle_system.h"
#include "game/core/pools/pool_item.h"

namespace Vexo::PoolSystem::PFX {

/// Plays from its spawn until the last particle is gone. Its speed follows Time::Animation.
class ParticlePoolItem : public ScenePoolItem, public IPoolable {
 public:
  enum class State { Despawned, Playing };
  static void Describe(Engine::Description<ParticlePoolItem>& d);

  Engine::ParticleSystem& ParticleSystem() const { return *particles; }
  State CurrentState() const { return currentState; }

  void Created() override;
  void Started() override;
  void Update() override;
  void Spawned() override;
  void Despawned() override;

 private:
  void TimeScaleChanged(float timeScale);

  Engine::Ref<Engine::ParticleSystem> particles;
  float defaultPlaybackSpeed = 1;
  State currentState = State::Despawned;
};

}  // namespace Vexo::PoolSystem::PFX
