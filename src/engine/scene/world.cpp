#include "engine/scene/world.h"

#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace Engine {

World& World::Current() { return State::Get<World>(); }

World::World() {
  // These calls create parts of the engine state that the world uses until its end. Parts are destroyed in
  // reverse order.
  Routines::Current();
  Frame::Number();
  Layers::CollisionMask(0);
  foreverScene = &AddScene("Forever");
  activeScene = &AddScene("Main");
}

World::~World() {
  while (!scenes.empty()) {
    for (std::size_t i = 0; i < scenes.back()->roots.size(); ++i) Destroy(scenes.back()->roots[i].get());
    FreeDestroyed();
    scenes.pop_back();
  }
}

Scene& World::AddScene(std::string name) {
  return *scenes.emplace_back(std::make_unique<Scene>(std::move(name)));
}

Scene* World::FindScene(std::string_view name) const {
  for (auto& scene : scenes)
    if (scene->Alive() && scene->Name() == name) return scene.get();
  return nullptr;
}

void World::RemoveScenes() {
  for (std::size_t i = 0; i < scenes.size(); ++i)
    if (scenes[i].get() != foreverScene && scenes[i]->Alive()) RemoveScene(*scenes[i]);
}

void World::RemoveScene(Scene& scene) {
  Require(&scene != foreverScene, "the permanent scene can't be removed");
  for (std::size_t i = 0; i < scene.roots.size(); ++i) Destroy(scene.roots[i].get());
  scene.MarkDestroyed();
  if (activeScene == &scene)  // the newest remaining scene follows
    for (auto& s : scenes)
      if (s->Alive()) activeScene = s.get();
}

void World::KeepForever(SceneObject& object) {
  if (object.parent || object.scene == foreverScene || !object.scene) return;
  auto& oldRoots = object.scene->roots;
  const auto found =
      std::find_if(oldRoots.begin(), oldRoots.end(), [&](auto& o) { return o.get() == &object; });
  foreverScene->roots.push_back(std::move(*found));
  oldRoots.erase(found);
  object.scene = foreverScene;
  hierarchyIndexesValid = false;
}

// Numbers all objects in the order of the hierarchy. Where nothing else decides, they are drawn in this
// order.
void World::UpdateHierarchyIndexes() {
  if (hierarchyIndexesValid) return;
  hierarchyIndexesValid = true;
  std::uint32_t next = 0;
  Visit(/*inactiveToo=*/true, [&next](const SceneObject& object) {
    object.hierarchyIndex = next++;
    return true;
  });
}

SceneObject& World::Make(std::string name, SceneObject* parent) {
  return Place(std::make_unique<SceneObject>(std::move(name)), parent);
}

SceneObject& World::Place(std::unique_ptr<SceneObject> owned, SceneObject* parent) {
  SceneObject& object = *owned;
  object.parent = parent;
  object.scene = parent ? nullptr : activeScene;
  auto& siblings = parent ? parent->children : activeScene->roots;
  siblings.push_back(std::move(owned));
  hierarchyIndexesValid = false;
  object.transform.MarkReparented();
  object.UpdateActive();
  return object;
}

void World::Place(std::vector<std::unique_ptr<SceneObject>> roots, Scene& scene) {
  const std::size_t firstChanged = changedBehaviours.size();
  for (auto& root : roots) {
    SceneObject& object = *root;
    object.scene = &scene;
    scene.roots.push_back(std::move(root));
    object.transform.MarkReparented();
    object.PropagateActive(/*parentActive=*/true);  // adds the behaviours to `changedBehaviours`
  }
  hierarchyIndexesValid = false;
  // Calls Created() on these behaviours. All objects are in the scene by now, so they can find each other.
  NotifyChanged(firstChanged);
}

// Handles the entries of `changedBehaviours` from this index on. Calls Created() on the behaviours that have
// never been active, and then Enabled() or Disabled().
void World::NotifyChanged(std::size_t first) {
  // By index, as a callback may activate further objects. This adds entries to the list, but a nested call of
  // this function handles and removes them at once.
  for (std::size_t i = first; i < changedBehaviours.size(); ++i)
    if (Behaviour* b = changedBehaviours[i].Get(); b && b->object->active && !b->created) {
      b->created = true;
      CatchAndLog(b, [&] { b->Created(); });
    }
  for (std::size_t i = first; i < changedBehaviours.size(); ++i)
    if (Behaviour* b = changedBehaviours[i].Get()) b->UpdateEnabled();  // calls Enabled() or Disabled()
  changedBehaviours.resize(first);
}

SceneObject* World::FindByTag(std::string_view tag) const {
  SceneObject* found = nullptr;
  Visit(/*inactiveToo=*/false, [&](const SceneObject& o) {
    if (o.Tag() == tag) found = const_cast<SceneObject*>(&o);
    return !found;  // true continues the search
  });
  return found;
}

SceneObject* World::FindByName(std::string_view name) const {
  SceneObject* found = nullptr;
  Visit(/*inactiveToo=*/false, [&](const SceneObject& o) {
    if (o.Name() == name) found = const_cast<SceneObject*>(&o);
    return !found;  // true continues the search
  });
  return found;
}

// Calls Started(). Until then a behaviour is neither updated nor drawn.
void World::StartWaitingBehaviours() {
  for (std::size_t i = 0; i < waitingToStart.size(); ++i) {
    Behaviour* b = waitingToStart[i].Get();
    if (!b) continue;
    b->isWaitingToStart = false;
    if (!b->activeAndEnabled || b->started) continue;
    b->started = true;
    CatchAndLog(b, [&] { b->Started(); });
    if (!b->Alive()) continue;                            // Started() has destroyed it
    if (b->info->updates) InsertByOrder(withUpdate, *b);  // its class overrides Update()
    if (b->info->lateUpdates) InsertByOrder(withLateUpdate, *b);
    if (b->info->physicsSteps) InsertByOrder(withPhysicsStep, *b);
  }
  waitingToStart.clear();
}

// Adds the behaviour after all others with the same or a lower class order.
void World::InsertByOrder(BehaviourList& list, Behaviour& b) {
  auto at = list.end();
  while (at != list.begin() && (!*(at - 1) || (*(at - 1))->info->order > b.info->order)) --at;
  list.insert(at, &b);
}

// Calls the function of all enabled behaviours whose class has an order below 0 (`early`), or of all others.
void World::CallEach(BehaviourList& list, void (Behaviour::*function)(), bool early) {
  const std::size_t n = list.size();
  for (std::size_t i = 0; i < n; ++i) {
    Behaviour* b = list[i].Get();
    if (b && b->activeAndEnabled && (b->info->order < 0) == early) CatchAndLog(b, [&] { (b->*function)(); });
  }
}

void World::RunEarlyUpdates() {
  StartWaitingBehaviours();
  CallEach(withUpdate, &Behaviour::Update, /*early=*/true);
}
void World::RunPhysicsCallbacks() {
  CallEach(withPhysicsStep, &Behaviour::PhysicsStep, /*early=*/true);
  CallEach(withPhysicsStep, &Behaviour::PhysicsStep, /*early=*/false);
}
void World::RunUpdates() {
  StartWaitingBehaviours();
  CallEach(withUpdate, &Behaviour::Update, /*early=*/false);
}

// Runs what Behaviour::CallLater has scheduled. If several calls are due, they run in the order of their
// times. Calls that are added while these run wait for the next frame.
void World::RunDelayedCalls() {
  dueCalls.clear();
  for (std::size_t i = 0; i < delayedCalls.size(); ++i)
    if (delayedCalls[i].owner && delayedCalls[i].dueTime <= Frame::Time()) dueCalls.push_back(i);
  std::sort(dueCalls.begin(), dueCalls.end(), [this](std::size_t a, std::size_t b) {
    return std::pair(delayedCalls[a].dueTime, a) < std::pair(delayedCalls[b].dueTime, b);
  });
  for (const std::size_t i : dueCalls) {
    const DelayedCall call = delayedCalls[i];  // a copy, as the listener may add calls
    if (!call.owner) continue;  // an earlier call has destroyed the owner or cancelled this call
    if (call.repeatInterval > 0)
      delayedCalls[i].dueTime += double(call.repeatInterval);
    else
      delayedCalls[i].owner = nullptr;  // removed below
    CatchAndLog(call.owner.Get(), [&] { call.listener(); });
  }
  std::erase_if(delayedCalls, [](auto& c) { return !c.owner; });
}

void World::RunLateUpdates() {
  StartWaitingBehaviours();
  CallEach(withLateUpdate, &Behaviour::LateUpdate, /*early=*/true);
  CallEach(withLateUpdate, &Behaviour::LateUpdate, /*early=*/false);
}

// Frees the memory of all behaviours, objects and scenes that were destroyed in this frame. Until now, their
// own callbacks may still have been running. Loops by index, as a destructor may destroy further objects,
// which are then added to these lists.
void World::FreeDestroyed() {
  for (std::size_t i = 0; i < dyingBehaviours.size(); ++i) {
    Behaviour* destroyed = dyingBehaviours[i];
    std::erase_if(destroyed->object->behaviours, [destroyed](auto& b) { return b.get() == destroyed; });
  }
  dyingBehaviours.clear();
  for (std::size_t i = 0; i < dyingObjects.size(); ++i) {
    SceneObject* destroyed = dyingObjects[i];
    std::erase_if(destroyed->Siblings(), [destroyed](auto& o) { return o.get() == destroyed; });
  }
  dyingObjects.clear();
  std::erase_if(scenes, [](auto& s) { return !s->Alive() && s->roots.empty(); });
  for (BehaviourList* list : {&withUpdate, &withLateUpdate, &withPhysicsStep})
    std::erase_if(*list, [](auto& b) { return !b; });  // Refs to destroyed behaviours are null
}

// Calls Disabled() on the behaviours of an inactive object that are still enabled. This happens if the object
// is destroyed by the Disabled() callback of its first behaviour, before the others are disabled.
void World::DisableRemainingBehaviours(SceneObject& object) {
  for (std::size_t i = 0; i < object.behaviours.size(); ++i)  // by index, as a callback may add behaviours
    if (Behaviour* b = object.behaviours[i].get(); b->Alive()) b->UpdateEnabled();
}

// Calls Destroyed() on the object's own behaviours, unless they were never created.
void World::CallDestroyed(SceneObject& object) {
  for (std::size_t i = 0; i < object.behaviours.size(); ++i) {  // by index, as a callback may add behaviours
    Behaviour* b = object.behaviours[i].get();
    if (!b->Alive() || !b->created) continue;
    b->created = false;  // so that Destroyed() is called only once
    CatchAndLog(b, [&] { b->Destroyed(); });
  }
}

void World::CallDestroyedInSubtree(SceneObject& object) {
  DisableRemainingBehaviours(object);
  CallDestroyed(object);
  for (std::size_t i = 0; i < object.children.size();) {
    SceneObject* child = object.children[i].get();
    CallDestroyedInSubtree(*child);
    // A callback may move children to another parent, as a screen does when it returns them to a pool. Then
    // the loop starts again. A second call for the same child is harmless.
    const bool stays = i < object.children.size() && object.children[i].get() == child;
    i = stays ? i + 1 : 0;
  }
}

void World::EndRoutinesAndMarkDestroyed(Behaviour& b) {
  Routines::Current().EndRoutinesOf(b);
  b.MarkDestroyed();
}

void World::MarkSubtreeDestroyed(SceneObject& object) {
  object.destroying = true;
  object.MarkDestroyed();
  for (auto& b : object.behaviours) EndRoutinesAndMarkDestroyed(*b);
  for (auto& c : object.children) MarkSubtreeDestroyed(*c);
}

// Calls Disabled() and Destroyed() in the whole subtree, and makes all Refs to it null. FreeDestroyed() frees
// the memory later.
void World::Destroy(SceneObject* object) {
  if (!object || object->destroying || !object->Alive()) return;
  Require(object->Scene(), "only objects in a scene can be destroyed");
  object->destroying = true;
  object->UpdateActive();  // calls Disabled(), as the object now counts as inactive
  CallDestroyedInSubtree(*object);
  if (!object->Alive()) return;  // a callback has destroyed one of its parents
  MarkSubtreeDestroyed(*object);
  if (object->transform.Layout()) ILayout::MarkChanged();
  Current().dyingObjects.push_back(object);
}

// Calls Disabled() and Destroyed(), and makes all Refs to the behaviour null. FreeDestroyed() frees the
// memory later.
void World::Destroy(Behaviour* b) {
  if (!b || !b->Alive() || b->object->destroying) return;
  const bool wasCreated = b->created;  // or else Destroyed() isn't called
  if (b->activeAndEnabled) {
    b->activeAndEnabled = false;
    CatchAndLog(b, [&] { b->Disabled(); });
  }
  if (!b->Alive()) return;  // the callback has destroyed it
  b->created = false;
  if (wasCreated) CatchAndLog(b, [&] { b->Destroyed(); });
  if (!b->Alive()) return;  // the callback has destroyed it or its object
  EndRoutinesAndMarkDestroyed(*b);
  Current().dyingBehaviours.push_back(b);
}

void Destroy(SceneObject* object) { World::Destroy(object); }
void Destroy(Behaviour* behaviour) { World::Destroy(behaviour); }

}  // namespace Engine
