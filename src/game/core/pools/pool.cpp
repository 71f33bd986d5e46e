#include "game/core/pools/pool.h"

namespace Vexo::PoolSystem {

ENGINE_REGISTER(ScenePoolItem, SimpleSceneObjectPool, EmptySceneObjectPool);

// The first activation comes inside the first spawn, before its listeners are called: no Spawned is missed.
void ScenePoolItem::Created() {
  if (auto* poolable = dynamic_cast<IPoolable*>(this)) {
    onDespawned.RegisterListener(Engine::Listen<&IPoolable::Despawned>(poolable));
    onSpawned.RegisterListener(Engine::Listen<&IPoolable::Spawned>(poolable));
  }
}

}  // namespace Vexo::PoolSystem
