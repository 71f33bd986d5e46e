// Pools reuse objects that come and go during play, instead of creating new ones.
#pragma once
#include <functional>

#include "engine/scene/template.h"
#include "game/core/pools/pool_item.h"

namespace Vexo::PoolSystem {

/// The common part of ScenePool and Pool: the active and the inactive items, and growth. A full pool doubles
/// its size, but adds at most 64 items.
template <class T>
class PoolCore : public Engine::Tracked {
 public:
  EventList<T*> onPoolExpanded{1};
  mutable std::vector<Engine::Ref<T>> active, inactive;  // active: in spawn order; inactive: a stack
  mutable int currentCapacity = 0;

  int ActiveCount() const { return RemoveDestroyed(active); }
  int InactiveCount() const { return RemoveDestroyed(inactive); }
  /// Also forgets items that were destroyed.
  bool HasFreeItem() {
    if (!inactive.empty() && inactive.back()) return true;  // the usual case, without a search
    RemoveDestroyed(active);                                // NextCapacity must not count destroyed items
    return RemoveDestroyed(inactive) > 0;
  }

  /// Calls `addItem` once for each item that is missing.
  void Grow(int targetCapacity, const std::function<void()>& addItem) {
    active.reserve(static_cast<std::size_t>(std::max(targetCapacity, 0)));
    inactive.reserve(static_cast<std::size_t>(std::max(targetCapacity, 0)));
    for (int missing = targetCapacity - currentCapacity; missing > 0; --missing) addItem();
    currentCapacity = targetCapacity;
  }
  int NextCapacity() const { return currentCapacity + std::min(std::max(currentCapacity, 1), 64); }
  /// Removes an item from `inactive`. The caller adds it to `active`.
  T& TakeInactive() {
    T* item = inactive.back().Get();
    inactive.pop_back();
    return *item;
  }
  /// Does nothing if the item is inactive already.
  void MoveToInactive(T& item) {
    const auto found = std::find(active.begin(), active.end(), Engine::Ref<T>(&item));
    if (found == active.end()) return;
    active.erase(found);
    inactive.push_back(&item);
  }
  /// Despawns the newest first.
  void DespawnAll() {
    for (std::size_t i = active.size(); i-- > 0;)  // a despawned item may despawn others, so check `i` again
      if (i < active.size() && active[i]) active[i]->Despawn();
  }
  template <class F>
  void ForEachInactive(F&& action) {
    for (std::size_t i = inactive.size(); i-- > 0;)
      if (inactive[i]) action(*inactive[i]);
  }

 private:
  /// Returns the number of items left.
  int RemoveDestroyed(std::vector<Engine::Ref<T>>& items) const {
    currentCapacity -= static_cast<int>(std::erase_if(items, [](const auto& item) { return !item; }));
    return static_cast<int>(items.size());
  }
};

/// Clones a template. Free items are inactive children of the pool. Fills itself at the first spawn.
template <class T>
class ScenePool : public SceneBehaviour {
 public:
  static void Describe(Engine::Description<ScenePool>& d) {
    d.template Base<SceneBehaviour>()
        .template Key<&ScenePool::original>("template")
        .template Fields<&ScenePool::initialCapacity>();
  }

  /// Called once for each new item, to set it up.
  EventList<T*>& OnPoolExpanded() { return core.onPoolExpanded; }
  T* Template() const { return original.Get(); }
  bool Initialized() const { return initialized; }
  int ActiveItemCount() const { return core.ActiveCount(); }
  int InactiveItemCount() const { return core.InactiveCount(); }
  T& GetActiveItemByIndex(int index) const { return *core.active.at(static_cast<std::size_t>(index)); }

  void Initialize(T& original, int capacity) {
    this->original = &original;
    initialCapacity = capacity;
    Initialize();
  }
  virtual void Initialize() {
    IncreaseCapacity(std::max(1, initialCapacity));
    initialized = true;
  }

  /// Position and rotation are in world space, whatever the parent. If `setActive` is false, no spawn
  /// listener is called, and the caller must activate the item.
  T& Spawn(Engine::SceneObject* parent = nullptr, Engine::Vec3 position = {0, 0, 0},
           Engine::Quat rotation = {1, 0, 0, 0}, bool setActive = true) {
    if (!initialized) Initialize();
    if (!core.HasFreeItem()) IncreaseCapacity(core.NextCapacity());
    if (core.inactive.empty()) throw std::logic_error(Object().LogName() + ": this pool has no template");
    T& item = core.TakeInactive();
    Engine::SceneObject& object = item.Object();
    object.GetTransform().SetPosition(position);
    object.GetTransform().SetRotation(rotation);
    object.SetParent(parent);
    core.active.push_back(&item);
    if (setActive) {
      object.SetActive(true);
      item.OnSpawn().CallListeners();
    }
    return item;
  }
  T& Spawn(Engine::Vec3 position, bool setActive = true) {
    return Spawn(/*parent=*/nullptr, position, /*rotation=*/{1, 0, 0, 0}, setActive);
  }
  /// The caller must activate the item, as with `setActive` = false.
  T& SpawnInactive(Engine::SceneObject* parent = nullptr, Engine::Vec3 position = {0, 0, 0}) {
    return Spawn(parent, position, /*rotation=*/{1, 0, 0, 0}, /*setActive=*/false);
  }

  /// Use the item's own Despawn instead, which calls this. Ignores items of another type.
  void Despawn(IPoolItem* item) {
    T* pooled = dynamic_cast<T*>(item);
    if (!pooled) return;
    pooled->OnDespawned().CallListeners();
    if (!pooled->Alive()) return;  // a listener has destroyed the item
    pooled->Object().SetParent(&Object());
    pooled->Object().SetActive(false);
    core.MoveToInactive(*pooled);
  }
  void DespawnAll() { core.DespawnAll(); }
  virtual void Clear() { DespawnAll(); }
  template <class F>
  void ExcecuteActionOnAllInactiveItems(F&& action) {
    core.ForEachInactive(action);
  }

  void IncreaseCapacity(int targetCapacity) {
    core.Grow(targetCapacity, [this] { IncreaseSizeByOne(); });
  }

 private:
  void IncreaseSizeByOne() {
    if (!original) {
      Engine::Log::Warning(Object().Name() + " has no template assigned");
      return;
    }
    Engine::SceneObject& copy =
        Engine::Instantiate(original->Object(), {.parent = &Object(), .inactive = true});
    T& item = *copy.Get<T>();
    core.inactive.push_back(&item);
    item.InitializeOnAddedToPool();
    item.OnNeedsToDespawn().RegisterListener(Engine::Listen<&ScenePool::Despawn>(this));
    core.onPoolExpanded.CallListeners(&item);
  }

  PoolCore<T> core;
  Engine::Ref<T> original;
  int initialCapacity = 1;
  bool initialized = false;
};

/// A pool of objects that aren't part of a scene. Call Initialize before the first Spawn.
template <class T>
class Pool : public Engine::Tracked {
 public:
  using Instantiator = std::function<std::unique_ptr<T>()>;

  EventList<T*>& OnPoolExpanded() { return core.onPoolExpanded; }
  bool Initialized() const { return initialized; }
  int ActiveItemCount() const { return core.ActiveCount(); }
  int InactiveItemCount() const { return core.InactiveCount(); }
  T& GetActiveItemByIndex(int index) const { return *core.active.at(static_cast<std::size_t>(index)); }

  void Initialize(
      Instantiator make = [] { return std::make_unique<T>(); }, int capacity = 10) {
    instantiator = std::move(make);
    IncreaseCapacity(std::max(1, capacity));
    initialized = true;
  }
  T& Spawn() {
    Engine::Require(initialized, "a pool must be initialised before its first spawn");
    if (!core.HasFreeItem()) IncreaseCapacity(core.NextCapacity());
    T& item = core.TakeInactive();
    item.OnSpawn().CallListeners();
    core.active.push_back(&item);
    return item;
  }
  void Despawn(IPoolItem* item) {
    T* pooled = dynamic_cast<T*>(item);
    if (!pooled) return;
    pooled->OnDespawned().CallListeners();
    core.MoveToInactive(*pooled);
  }
  void DespawnAll() { core.DespawnAll(); }
  void Clear() { DespawnAll(); }
  template <class F>
  void ExcecuteActionOnAllInactiveItems(F&& action) {
    core.ForEachInactive(action);
  }
  void IncreaseCapacity(int targetCapacity) {
    core.Grow(targetCapacity, [this] { IncreaseSizeByOne(); });
  }

 private:
  void IncreaseSizeByOne() {
    T& item = *items.emplace_back(instantiator());
    RegisterPoolable(item);
    core.inactive.push_back(&item);
    item.InitializeOnAddedToPool();
    item.OnNeedsToDespawn().RegisterListener(Engine::Listen<&Pool::Despawn>(this));
    core.onPoolExpanded.CallListeners(&item);
  }

  PoolCore<T> core;
  std::vector<std::unique_ptr<T>> items;
  Instantiator instantiator;
  bool initialized = false;
};

class SimpleSceneObjectPool : public ScenePool<ScenePoolItem> {
 public:
  static void Describe(Engine::Description<SimpleSceneObjectPool>& d) { d.Base<ScenePool>(); }
};

/// A pool of empty scene objects. Spawn gives each of them a name.
class EmptySceneObjectPool : public ScenePool<ScenePoolItem> {
 public:
  static void Describe(Engine::Description<EmptySceneObjectPool>& d) { d.Base<ScenePool>(); }
  using ScenePool::Spawn;
  ScenePoolItem& Spawn(std::string_view name, Engine::SceneObject* parent = nullptr,
                       Engine::Vec3 position = {0, 0, 0}, Engine::Quat rotation = {1, 0, 0, 0}) {
    auto& item = ScenePool::Spawn(parent, position, rotation);
    item.Object().SetName(name);
    return item;
  }
};

}  // namespace Vexo::PoolSystem
