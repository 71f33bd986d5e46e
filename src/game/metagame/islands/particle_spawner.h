// Plays effects on an upgrade while it is being built.
#pragma once
#include "game/metagame/islands/metagame_element_pools.h"

namespace QIV::Metagame {

struct ParticleSpawnPositionVO {
  static void Describe(Engine::Description<ParticleSpawnPositionVO>& d) {
    d.Fields<&ParticleSpawnPositionVO::kind, &ParticleSpawnPositionVO::position>();
  }
  ParticleKind kind = ParticleKind::Fireworks;
  Engine::Ref<Engine::SceneObject> position;
};

class ParticleSpawner : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<ParticleSpawner>& d);
  void Initialize(MetaGameElementPools& elementPools) { pools = &elementPools; }
  /// Plays the effect that is set in positions[index]. Does nothing if the index is out of range.
  void SpawnParticleByIndex(int index);

 private:
  std::vector<ParticleSpawnPositionVO> positions;
  Engine::Ref<MetaGameElementPools> pools;
};

}  // namespace QIV::Metagame
