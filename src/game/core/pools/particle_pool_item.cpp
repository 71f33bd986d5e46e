/*
 * Plays a particle effect while its pool item is in use, and hands the item back once no particle
 * is alive. The spawn and despawn events, connected by the inherited Created, start and stop the
 * effect.
 */
#include "game/core/pools/particle_pool_item.h"

#include "game/core/time/time.h"

namespace Vexo::PoolSystem::PFX {

void ParticlePoolItem::Describe(Engine::Description<ParticlePoolItem>& d) {
  d.Base<ScenePoolItem>().Needs<Engine::ParticleSystem>();
}

ENGINE_REGISTER(ParticlePoolItem);

void ParticlePoolItem::Created() {
  ScenePoolItem::Created();
  particles = Get<Engine::ParticleSystem>();
  defaultPlaybackSpeed = particles->Pace();
}
void ParticlePoolItem::Started() {
  Time::Animation::OnTimeScaleChanged().RegisterListener(
      Engine::Listen<&ParticlePoolItem::TimeScaleChanged>(this));
  TimeScaleChanged(Time::Animation::TimeScale());
}
void ParticlePoolItem::TimeScaleChanged(float timeScale) {
  // Scales the original speed, not the current one, so changes don't build up: with a default of
  // 2, scales of 0.5 and then 1 give 1 and then 2.
  particles->SetPace(defaultPlaybackSpeed * timeScale);
}

void ParticlePoolItem::Spawned() {
  particles->Play();
  currentState = State::Playing;
}
void ParticlePoolItem::Despawned() {
  particles->Stop();
  particles->Clear();
  currentState = State::Despawned;
}
void ParticlePoolItem::Update() {
  if (currentState == State::Playing && !particles->Alive()) Despawn();
}

}  // namespace Vexo::PoolSystem::PFX
