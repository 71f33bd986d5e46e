// The loaded scenes, the update lists, delayed calls, and the objects that wait to be freed.
#pragma once
#include <optional>

#include "engine/scene/scene_object.h"

namespace Engine {

class Scene : public Tracked {
 public:
  explicit Scene(std::string name) : name(std::move(name)) {}
  const std::string& Name() const { return name; }
  const std::vector<std::unique_ptr<SceneObject>>& Roots() const { return roots; }
  std::string LogName() const override { return name; }

 private:
  friend class World;
  friend class SceneObject;
  std::string name;
  std::vector<std::unique_ptr<SceneObject>> roots;
};

class World {
 public:
  static World& Current();
  World();
  ~World();

  /// New root objects go here.
  Scene& ActiveScene() { return *activeScene; }
  void SetActiveScene(Scene& scene) { activeScene = &scene; }
  const std::vector<std::unique_ptr<Scene>>& Scenes() const { return scenes; }
  Scene* FindScene(std::string_view name) const;
  /// Adds an empty scene. To load one from content, see scenes.h.
  Scene& AddScene(std::string name);
  /// Destroys its objects and then the scene.
  void RemoveScene(Scene& scene);
  /// Removes all scenes except the one for objects that are kept forever.
  void RemoveScenes();
  /// Lets a root object outlive scene changes; on others it does nothing.
  void KeepForever(SceneObject& object);

  /// A new empty object.
  SceneObject& Make(std::string name, SceneObject* parent = nullptr);
  /// Adds an object tree to the world. Objects whose ActiveSelf() is false stay inactive.
  SceneObject& Place(std::unique_ptr<SceneObject> object, SceneObject* parent = nullptr);
  /// Adds all objects before it calls Created() on any of them, so that they can find each other.
  void Place(std::vector<std::unique_ptr<SceneObject>> roots, Scene& scene);

  /// These search the active objects of all loaded scenes, in the order of the hierarchy.
  SceneObject* FindByTag(std::string_view tag) const;
  SceneObject* FindByName(std::string_view name) const;
  template <class T>
  T* Find(bool inactiveToo = false) const {
    T* found = nullptr;
    Visit(inactiveToo, [&](const SceneObject& o) {
      found = o.Get<T>();
      return !found;
    });
    return found;
  }
  template <class F>
  void Visit(bool inactiveToo, F&& call) const {
    for (std::size_t s = 0; s < scenes.size(); ++s)
      for (std::size_t i = 0; i < scenes[s]->roots.size(); ++i)
        if (const SceneObject& root = *scenes[s]->roots[i]; inactiveToo || root.Active())
          if (!root.Visit(inactiveToo, call)) return;
  }

  // The steps of a frame, in this order.
  void RunEarlyUpdates();      // classes with an order below 0
  void RunPhysicsCallbacks();  // Behaviour::PhysicsStep, before each step of the physics
  void RunUpdates();
  void RunDelayedCalls();
  void RunLateUpdates();
  void FreeDestroyed();

 private:
  friend class Behaviour;
  friend class SceneObject;
  friend void Destroy(SceneObject*);
  friend void Destroy(Behaviour*);
  struct DelayedCall {
    Ref<Behaviour> owner;
    Listener<> listener;
    double dueTime;
    float repeatInterval;
  };
  using BehaviourList = std::vector<Ref<Behaviour>>;

  void StartWaitingBehaviours();
  void NotifyChanged(std::size_t first);
  void UpdateHierarchyIndexes();  // updates the HierarchyIndex() of all objects, if necessary
  static void InsertByOrder(BehaviourList& list, Behaviour& behaviour);
  static void CallEach(BehaviourList& list, void (Behaviour::*function)(), bool early);
  static void Destroy(SceneObject* object);
  static void Destroy(Behaviour* behaviour);
  static void DisableRemainingBehaviours(SceneObject& object);
  static void CallDestroyed(SceneObject& object);
  static void CallDestroyedInSubtree(SceneObject& object);
  static void MarkSubtreeDestroyed(SceneObject& object);
  static void EndRoutinesAndMarkDestroyed(Behaviour& behaviour);

  std::vector<std::unique_ptr<Scene>> scenes;
  Scene *activeScene = nullptr, *foreverScene = nullptr;
  BehaviourList withUpdate, withLateUpdate, withPhysicsStep;  // behaviours that override these functions
  BehaviourList waitingToStart;
  BehaviourList changedBehaviours;  // behaviours of objects that have just become active or inactive; a stack
  std::vector<DelayedCall> delayedCalls;
  std::vector<std::size_t> dueCalls;  // indexes in `delayedCalls`
  std::vector<SceneObject*> dyingObjects;
  std::vector<Behaviour*> dyingBehaviours;
  bool hierarchyIndexesValid = false;
};

}  // namespace Engine
