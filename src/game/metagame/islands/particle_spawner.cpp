/*
 * Plays a pooled particle effect at the current position of a scene object, with both chosen by an
 * index into a configured list.
 */
#include "game/metagame/islands/particle_spawner.h"

namespace QIV::Metagame {

ENGINE_REGISTER(ParticleSpawner);

void ParticleSpawner::Describe(Engine::Description<ParticleSpawner>& d) {
  d.Base<Vexo::SceneBehaviour>()
      .Fields<&ParticleSpawner::positions>()
      .Operations<&ParticleSpawner::SpawnParticleByIndex>();
}

void ParticleSpawner::SpawnParticleByIndex(int index) {
  // Until Initialize has supplied the pools, a call returns without an effect.
  if (!pools || index < 0 || index >= static_cast<int>(positions.size())) return;
  const ParticleSpawnPositionVO& entry = positions[static_cast<std::size_t>(index)];
  pools->SpawnParticle(entry.kind, entry.position->GetTransform().Position());
}

}  // namespace QIV::Metagame
