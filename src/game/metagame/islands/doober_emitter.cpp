/*
 * Plays a pooled object's particle effects by item type: Emit releases a given amount at once,
 * while ActivateEmitter switches looping effects on and off. Looping effects are made inactive at
 * each spawn, so a reused object doesn't show its previous ones. Items without an emitter are
 * ignored.
 */
#include "game/metagame/islands/doober_emitter.h"

#include "engine/animate/animator.h"

namespace QIV::Metagame {

void DooberEmitter::Describe(Engine::Description<DooberEmitter>& d) {
  d.Base<ScenePoolItem>().Fields<&DooberEmitter::emitters>();
}

void DooberEmitterPool::Describe(Engine::Description<DooberEmitterPool>& d) { d.Base<ScenePool>(); }

ENGINE_REGISTER(DooberEmitter, DooberEmitterEntry, DooberEmitterPool);

Engine::ParticleSystem* DooberEmitter::Find(ItemType item) const {
  Engine::Ref<Engine::ParticleSystem> emitter;
  return emitters.TryGetValue(item, emitter) ? emitter.Get() : nullptr;
}

void DooberEmitter::Emit(ItemType item, int amount) {
  if (Engine::ParticleSystem* emitter = Find(item)) emitter->Emit(amount);
}

void DooberEmitter::ActivateEmitter(ItemType item, bool activate) {
  Engine::ParticleSystem* emitter = Find(item);
  if (!emitter || !emitter->Looping()) return;
  if (activate) {
    emitter->Object().SetActive(false);  // resets its animator, which may still be playing "Hide"
    emitter->Object().SetActive(true);
  } else if (auto* animator = emitter->Get<Engine::Animator>(); animator && emitter->Object().Active()) {
    // The object stays active while "Hide" plays, and the animation's end deactivates it. An
    // effect that is already inactive is left alone.
    animator->SetTrigger("Hide");
  }
}

void DooberEmitter::Spawned() {
  for (int i = 0; i < emitters.Count(); ++i)
    if (const auto& emitter = emitters.GetValueAtIndex(i); emitter && emitter->Looping())
      emitter->Object().SetActive(false);
}

}  // namespace QIV::Metagame
