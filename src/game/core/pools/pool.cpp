/*
 * Connects the spawn and despawn events of a pool item to its own Spawned and Despawned, if its
 * class also derives from IPoolable.
 */
#include "game/core/pools/pool.h"

namespace Vexo::PoolSystem {

ENGINE_REGISTER(ScenePoolItem, SimpleSceneObjectPool, EmptySceneObjectPool);

void RegisterPoolable(IPoolItem& item) {
  if (auto* poolable = dynamic_cast<IPoolable*>(&item)) {
    item.OnDespawned().RegisterListener(Engine::Listen<&IPoolable::Despawned>(poolable));
    item.OnSpawn().RegisterListener(Engine::Listen<&IPoolable::Spawned>(poolable));
  }
}

void ScenePoolItem::Created() { RegisterPoolable(*this); }

}  // namespace Vexo::PoolSystem
