// Base classes for the objects in pools.
#pragma once
#include "game/core/listeners/event_list.h"
#include "game/core/scene_behaviour.h"

namespace Vexo::PoolSystem {

class IPoolItem {
 public:
  virtual ~IPoolItem() = default;
  /// Called by Despawn. Then the pool takes the item back.
  virtual EventList<IPoolItem*>& OnNeedsToDespawn() = 0;
  /// Called before the item returns to the pool.
  virtual EventList<>& OnDespawned() = 0;
  virtual EventList<>& OnSpawn() = 0;
  virtual void Despawn() = 0;
  /// Called once, when the pool creates the item.
  virtual void InitializeOnAddedToPool() = 0;
};

/// A pool item that derives from this class learns when it is spawned and despawned.
class IPoolable {
 public:
  virtual ~IPoolable() = default;
  virtual void Spawned() = 0;
  virtual void Despawned() = 0;
};

/// If the item is an IPoolable, its Spawned and Despawned are called from now on.
void RegisterPoolable(IPoolItem& item);

/// A pooled scene object. Derived classes that override Created must call the inherited one.
class ScenePoolItem : public SceneBehaviour, public IPoolItem {
 public:
  static void Describe(Engine::Description<ScenePoolItem>& d) {
    d.Base<SceneBehaviour>().Operations<&ScenePoolItem::Despawn>();
  }

  EventList<IPoolItem*>& OnNeedsToDespawn() override { return onNeedsToDespawn; }
  EventList<>& OnDespawned() override { return onDespawned; }
  EventList<>& OnSpawn() override { return onSpawned; }
  void Despawn() override { onNeedsToDespawn.CallListeners(this); }
  void InitializeOnAddedToPool() override {}

  void Created() override;

 private:
  EventList<IPoolItem*> onNeedsToDespawn{1};
  EventList<> onDespawned{1}, onSpawned{1};
};

/// A pooled object that isn't part of a scene.
class PoolItem : public Engine::Tracked, public IPoolItem {
 public:
  EventList<IPoolItem*>& OnNeedsToDespawn() override { return onNeedsToDespawn; }
  EventList<>& OnDespawned() override { return onDespawned; }
  EventList<>& OnSpawn() override { return onSpawned; }
  void Despawn() override { onNeedsToDespawn.CallListeners(this); }
  void InitializeOnAddedToPool() override {}

 private:
  EventList<IPoolItem*> onNeedsToDespawn{1};
  EventList<> onDespawned{1}, onSpawned{1};
};

}  // namespace Vexo::PoolSystem
