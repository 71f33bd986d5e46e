// A thing in a scene: a name, a place, what it does, and what hangs below it.
#pragma once
#include <memory>

#include "engine/scene/behaviour.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"

namespace Engine {

class Scene;

/// Owned by its parent, its scene or its template. Active means: its own flag, all parents' flags, and in a
/// scene.
class SceneObject : public Tracked {
 public:
  static void Describe(Description<SceneObject>& d);
  explicit SceneObject(std::string name = {}) : name(std::move(name)), transform(*this) {}
  ~SceneObject() override;

  const std::string& Name() const { return name; }
  void SetName(std::string_view value) { name = value; }
  const std::string& Tag() const { return tag; }
  void SetTag(std::string_view value) { tag = value; }
  int Layer() const { return layer.number; }
  void SetLayer(int value) { layer.number = value; }
  void SetLayerWithAllBelow(int value);

  /// Flags of the whole subtree change first, then Created of all runs, then Enabled (or Disabled) of all.
  void SetActive(bool value);
  bool ActiveSelf() const { return activeSelf; }
  bool Active() const { return active; }

  Transform& GetTransform() { return transform; }
  const Transform& GetTransform() const { return transform; }

  SceneObject* Parent() const { return parent; }
  Engine::Scene* Scene() const;
  const std::vector<std::unique_ptr<SceneObject>>& Children() const { return children; }
  /// None moves it to the root of its scene. Keeps the pose in the world, or the local values on
  /// request.
  void SetParent(SceneObject* parent, bool keepWorld = true);
  /// Behind its siblings, so drawn over them.
  void SetLast();
  void SetIndex(std::size_t index);
  std::size_t Index() const;
  SceneObject& Root();
  bool IsBelow(const SceneObject& other) const;
  /// Counts all objects of the world as the hierarchy lists them, parents before their children. Good until
  /// an object comes or moves in the hierarchy.
  std::uint32_t PlaceInOrder() const;

  const std::vector<std::unique_ptr<Behaviour>>& Behaviours() const { return behaviours; }
  Behaviour& Add(const ClassInfo& info);
  template <class T>
  T& Add() {
    return static_cast<T&>(Add(ClassOf<T>()));
  }
  /// T may be an interface. Destroyed ones are never found.
  template <class T>
  T* Get() const {
    for (auto& b : behaviours)
      if (b->Alive())
        if (auto* t = dynamic_cast<T*>(b.get())) return t;
    return nullptr;
  }
  /// Here or below, parents first. Below an object that is off, its own flags count: a sleeping copy is
  /// searched as if it were awake.
  template <class T>
  T* GetBelow(bool inactiveToo = false) const {
    T* found = nullptr;
    Visit(inactiveToo, [&](const SceneObject& o) { return (found = o.Get<T>()) == nullptr; });
    return found;
  }
  template <class T>
  void GetAllBelow(std::vector<T*>& to, bool inactiveToo = false) const {
    Visit(inactiveToo, [&](const SceneObject& o) {
      for (auto& b : o.behaviours)
        if (b->Alive())
          if (auto* t = dynamic_cast<T*>(b.get())) to.push_back(t);
      return true;
    });
  }
  template <class T>
  T* GetAbove() const {
    for (const SceneObject* o = this; o; o = o->parent)
      if (auto* t = o->Get<T>()) return t;
    return nullptr;
  }
  /// Direct child.
  SceneObject* Child(std::string_view name) const;
  /// Follows "Panel/Ok", ".", "..", and "/" from the root. What stays in `path` is missing below the object
  /// returned.
  SceneObject* Walk(std::string_view& path);
  /// "Panel/Ok", none when it is missing.
  SceneObject* Find(std::string_view path);
  /// This object and all below, parents first, until `call` says false.
  template <class F>
  bool Visit(bool inactiveToo, F&& call) const {
    if (!Alive()) return true;
    if (!call(*this)) return false;
    for (std::size_t i = 0; i < children.size(); ++i)
      if ((inactiveToo || children[i]->activeSelf) && !children[i]->Visit(inactiveToo, call)) return false;
    return true;
  }

  std::string Where() const override { return parent ? parent->Where() + '/' + name : name; }

 private:
  friend class Behaviour;
  friend class World;
  friend class Copier;
  friend class Builder;
  void PlaceChanged();
  void ReadScale(std::string_view text, const ReadContext& c);
  void RefreshActive();
  void CollectChanges(bool parentActive);
  std::vector<std::unique_ptr<SceneObject>>& Siblings();

  std::string name, tag = "Untagged";
  Engine::Layer layer;
  Transform transform;
  SceneObject* parent = nullptr;
  Engine::Scene* scene = nullptr;  // of a root; none in a template
  mutable std::uint32_t place = 0;
  std::vector<std::unique_ptr<SceneObject>> children;
  std::vector<std::unique_ptr<Behaviour>> behaviours;
  bool activeSelf = true, active = false, doomed = false;
};

inline Transform& Behaviour::GetTransform() const { return object->GetTransform(); }
template <class T>
T* Behaviour::Get() const {
  return object->Get<T>();
}

/// Inside the call Disabled, then Destroyed of the whole subtree run while its references still hold; from
/// then on they read as none. The memory goes at the end of the frame, so anything may destroy its own
/// object; twice is harmless.
void Destroy(SceneObject* object);
void Destroy(Behaviour* behaviour);

}  // namespace Engine
