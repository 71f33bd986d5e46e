#include "engine/scene/world.h"

#include "engine/base/state.h"
#include "engine/scene/frame.h"

namespace Engine {

World& World::Current() { return State::Part<World>(); }

World::World() {
  // These parts of the engine state must outlive the world, so they are created first.
  Routines::Running();
  Frame::Number();
  Layers::Meets(0);
  forever = &AddScene("Forever");
  active = &AddScene("Main");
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
    if (scenes[i].get() != forever && scenes[i]->Alive()) RemoveScene(*scenes[i]);
}

void World::RemoveScene(Scene& scene) {
  Require(&scene != forever, "the permanent scene can't be removed");
  for (std::size_t i = 0; i < scene.roots.size(); ++i) Destroy(scene.roots[i].get());
  scene.Retire();
  if (active == &scene)
    for (auto& s : scenes)
      if (s->Alive()) active = s.get();
}

void World::KeepForever(SceneObject& object) {
  if (object.parent || object.scene == forever || !object.scene) return;
  auto& from = object.scene->roots;
  const auto mine = std::find_if(from.begin(), from.end(), [&](auto& o) { return o.get() == &object; });
  forever->roots.push_back(std::move(*mine));
  from.erase(mine);
  object.scene = forever;
  ordered = false;
}

void World::Order() {
  if (std::exchange(ordered, true)) return;
  std::uint32_t next = 0;
  Visit(true, [&next](const SceneObject& object) {
    object.place = next++;
    return true;
  });
}

SceneObject& World::Make(std::string name, SceneObject* parent) {
  return Place(std::make_unique<SceneObject>(std::move(name)), parent);
}

SceneObject& World::Place(std::unique_ptr<SceneObject> owned, SceneObject* parent) {
  SceneObject& object = *owned;
  object.parent = parent;
  object.scene = parent ? nullptr : active;
  (parent ? parent->children : active->roots).push_back(std::move(owned));
  ordered = false;
  object.transform.MarkReparented();
  object.RefreshActive();
  return object;
}

void World::Place(std::vector<std::unique_ptr<SceneObject>> roots, Scene& scene) {
  const std::size_t from = changed.size();
  for (auto& root : roots) {
    SceneObject& object = *root;
    object.scene = &scene;
    scene.roots.push_back(std::move(root));
    object.transform.MarkReparented();
    object.CollectChanges(true);
  }
  ordered = false;
  TellChanged(from);
}

// Handles the entries of `changed` from this index on. Calls Created() on the behaviours that have never been
// active, and then Enabled() or Disabled().
void World::TellChanged(std::size_t from) {
  const std::size_t to = changed.size();
  for (std::size_t i = from; i < to; ++i)
    if (Behaviour* b = changed[i].Get(); b && b->object->active && !b->created) {
      b->created = true;
      Guarded(b, [&] { b->Created(); });
    }
  for (std::size_t i = from; i < to; ++i)
    if (Behaviour* b = changed[i].Get()) b->Refresh();
  changed.resize(from);
}

SceneObject* World::FindByTag(std::string_view tag) const {
  SceneObject* found = nullptr;
  Visit(false, [&](const SceneObject& o) {
    if (o.Tag() == tag) found = const_cast<SceneObject*>(&o);
    return !found;
  });
  return found;
}

SceneObject* World::FindByName(std::string_view name) const {
  SceneObject* found = nullptr;
  Visit(false, [&](const SceneObject& o) {
    if (o.Name() == name) found = const_cast<SceneObject*>(&o);
    return !found;
  });
  return found;
}

// Calls Started(). Until then a behaviour is neither updated nor drawn.
void World::StartPending() {
  for (std::size_t i = 0; i < starting.size(); ++i) {
    Behaviour* b = starting[i].Get();
    if (!b) continue;
    b->aboutToStart = false;
    if (!b->on || b->started) continue;
    b->started = true;
    Guarded(b, [&] { b->Started(); });
    if (!b->Alive()) continue;
    if (b->info->updates) Insert(running, *b);
    if (b->info->lateUpdates) Insert(runningLate, *b);
    if (b->info->physicsSteps) Insert(stepping, *b);
  }
  starting.clear();
}

// Adds the behaviour after all others with the same or a lower class order.
void World::Insert(List& list, Behaviour& b) {
  auto at = list.end();
  while (at != list.begin() && (!*(at - 1) || (*(at - 1))->info->order > b.info->order)) --at;
  list.insert(at, &b);
}

void World::Run(List& list, void (Behaviour::*call)(), bool early) {
  const std::size_t n = list.size();
  for (std::size_t i = 0; i < n; ++i) {
    Behaviour* b = list[i].Get();
    if (b && b->on && (b->info->order < 0) == early) Guarded(b, [&] { (b->*call)(); });
  }
}

void World::EarlyUpdates() {
  StartPending();
  Run(running, &Behaviour::Update, true);
}
void World::PhysicsSteps() {
  Run(stepping, &Behaviour::PhysicsStep, true);
  Run(stepping, &Behaviour::PhysicsStep, false);
}
void World::Updates() {
  StartPending();
  Run(running, &Behaviour::Update, false);
}

void World::DelayedCalls() {
  // If several calls are due, they run in the order of their times. Calls that are added while these run wait
  // for the next frame.
  due.clear();
  for (std::size_t i = 0; i < calls.size(); ++i)
    if (calls[i].owner && calls[i].due <= Frame::Time()) due.push_back(i);
  std::sort(due.begin(), due.end(), [this](std::size_t a, std::size_t b) {
    return calls[a].due != calls[b].due ? calls[a].due < calls[b].due : a < b;
  });
  for (const std::size_t i : due) {
    const DelayedCall call = calls[i];
    if (!call.owner) continue;
    if (call.every > 0)
      calls[i].due += double(call.every);
    else
      calls[i].owner = nullptr;
    Guarded(call.owner.Get(), [&] { call.call(); });
  }
  std::erase_if(calls, [](auto& c) { return !c.owner; });
}

void World::LateUpdates() {
  StartPending();
  Run(runningLate, &Behaviour::LateUpdate, true);
  Run(runningLate, &Behaviour::LateUpdate, false);
}

void World::FreeDestroyed() {
  for (std::size_t i = 0; i < dyingBehaviours.size(); ++i) {
    Behaviour* gone = dyingBehaviours[i];
    std::erase_if(gone->object->behaviours, [gone](auto& b) { return b.get() == gone; });
  }
  dyingBehaviours.clear();
  for (std::size_t i = 0; i < dyingObjects.size(); ++i) {
    SceneObject* gone = dyingObjects[i];
    std::erase_if(gone->Siblings(), [gone](auto& o) { return o.get() == gone; });
  }
  dyingObjects.clear();
  std::erase_if(scenes, [](auto& s) { return !s->Alive() && s->roots.empty(); });
  for (List* list : {&running, &runningLate, &stepping}) std::erase_if(*list, [](auto& b) { return !b; });
}

// Loops by index, as a callback may add behaviours or children.
void World::CallDestroyed(SceneObject& object) {
  // If a Disabled() callback has destroyed the object, some behaviours may still be enabled. Disable them
  // first.
  for (std::size_t i = 0; i < object.behaviours.size(); ++i)
    if (Behaviour* b = object.behaviours[i].get(); b->Alive()) b->Refresh();
  for (std::size_t i = 0; i < object.behaviours.size(); ++i)
    if (Behaviour* b = object.behaviours[i].get(); b->Alive() && std::exchange(b->created, false))
      Guarded(b, [&] { b->Destroyed(); });
  for (std::size_t i = 0; i < object.children.size();) {
    SceneObject* child = object.children[i].get();
    CallDestroyed(*child);
    // A callback may move children to another parent, as a screen does when it returns them to a pool. Then
    // the loop starts again. Calling CallDestroyed twice for a child is harmless.
    const bool stays = i < object.children.size() && object.children[i].get() == child;
    i = stays ? i + 1 : 0;
  }
}

void World::Retire(Behaviour& b) {
  Routines::Running().Forget(b);
  b.Retire();
}

void World::Retire(SceneObject& object) {
  object.doomed = true;
  object.Retire();
  for (auto& b : object.behaviours) Retire(*b);
  for (auto& c : object.children) Retire(*c);
}

void World::End(SceneObject* object) {
  if (!object || object->doomed || !object->Alive()) return;
  Require(object->Scene(), "only objects in a scene can be destroyed");
  object->doomed = true;
  object->RefreshActive();
  CallDestroyed(*object);
  if (!object->Alive()) return;  // a callback has destroyed one of its parents
  Retire(*object);
  if (object->transform.Layout()) ILayout::Change();
  Current().dyingObjects.push_back(object);
}

void World::End(Behaviour* b) {
  if (!b || !b->Alive() || b->object->doomed) return;
  const bool wasCreated = b->created;
  if (b->on) {
    b->on = false;
    Guarded(b, [&] { b->Disabled(); });
  }
  if (!b->Alive()) return;
  b->created = false;
  if (wasCreated) Guarded(b, [&] { b->Destroyed(); });
  if (!b->Alive()) return;
  Retire(*b);
  Current().dyingBehaviours.push_back(b);
}

void Destroy(SceneObject* object) { World::End(object); }
void Destroy(Behaviour* behaviour) { World::End(behaviour); }

}  // namespace Engine
