// Two numbers that belong to a flying effect, for example the type and the amount of an item.
#pragma once
#include "game/core/pools/pool.h"

namespace QIV {

class ValueHolderPoolItem : public Vexo::PoolSystem::PoolItem {
 public:
  ValueHolderPoolItem() { OnDespawned().RegisterListener(Engine::Listen<&ValueHolderPoolItem::Clear>(this)); }
  int IntValue = 0, IntValue2 = 0;

 private:
  void Clear() { IntValue = 0; }  // IntValue2 needs no reset: where it is used, it is set at each spawn
};

using ValueHolderPool = Vexo::PoolSystem::Pool<ValueHolderPoolItem>;

}  // namespace QIV
