// Effects above a pet: the sign that it has a gift, and the items in that gift.
#pragma once
#include "engine/render/particle_system.h"
#include "game/collections/dictionary.h"
#include "game/core/ids/item_type.h"
#include "game/core/pools/pool.h"

namespace QIV::Metagame {

/// Shows particles for the item types that have a particle system in content/game/islands/DooberEmitter.tree.
class DooberEmitter : public Vexo::PoolSystem::ScenePoolItem, public Vexo::PoolSystem::IPoolable {
 public:
  static void Describe(Engine::Description<DooberEmitter>& d);

  void Emit(ItemType item, int amount);
  /// Switches a looping effect on or off: the coin above a pet (`item` DooberPet), or the gift of a fed pet
  /// (FeedPet). An effect that is switched off plays its animation "Hide".
  void ActivateEmitter(ItemType item, bool activate);

  void Spawned() override;
  void Despawned() override {}

 private:
  using DooberEmitterDictionary = Vexo::GCFree::Dictionary<ItemType, Engine::Ref<Engine::ParticleSystem>>;
  Engine::ParticleSystem* Find(ItemType item) const;

  DooberEmitterDictionary emitters;
};

/// Belongs on a looping effect, whose "Hide" animation ends by calling Deactivate.
class DooberEmitterEntry : public Vexo::SceneBehaviour {
 public:
  static void Describe(Engine::Description<DooberEmitterEntry>& d) {
    d.Base<Vexo::SceneBehaviour>().Operations<&DooberEmitterEntry::Deactivate>();
  }
  void Deactivate() { Object().SetActive(false); }
};

class DooberEmitterPool : public Vexo::PoolSystem::ScenePool<DooberEmitter> {
 public:
  static void Describe(Engine::Description<DooberEmitterPool>& d);
};

}  // namespace QIV::Metagame
