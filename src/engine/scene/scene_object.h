// An object in a scene: a name, a transform, behaviours and children.
#pragma once
#include <memory>

#include "engine/scene/behaviour.h"
#include "engine/scene/layers.h"
#include "engine/scene/transform.h"

namespace Engine {

class Scene;

/// Owned by its parent, its scene or its template. An object in a scene is active unless it or one of its
/// parents is switched off (see SetActive).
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
  void SetLayerInSubtree(int value);

  /// Updates Active() in the whole subtree. Then calls Created() on the behaviours that have never been
  /// active, and finally Enabled() or Disabled().
  void SetActive(bool value);
  bool ActiveSelf() const { return activeSelf; }
  bool Active() const { return active; }

  Transform& GetTransform() { return transform; }
  const Transform& GetTransform() const { return transform; }

  SceneObject* Parent() const { return parent; }
  Engine::Scene* Scene() const;
  const std::vector<std::unique_ptr<SceneObject>>& Children() const { return children; }
  /// If `parent` is null, the object becomes a root of its scene. `keepWorld` keeps the world transform
  /// instead of the local one.
  void SetParent(SceneObject* parent, bool keepWorld = true);
  /// Makes the object the last of its siblings, so that it is drawn over them.
  void BringToFront();
  /// Moves the object to this index among its siblings, or to the end if there are fewer.
  void SetIndex(std::size_t index);
  std::size_t Index() const;
  SceneObject& Root();
  bool IsDescendantOf(const SceneObject& other) const;
  /// The object's index in the whole world, parents before children. Valid until the hierarchy changes.
  std::uint32_t HierarchyIndex() const;

  const std::vector<std::unique_ptr<Behaviour>>& Behaviours() const { return behaviours; }
  Behaviour& Add(const ClassInfo& info);
  template <class T>
  T& Add() {
    return static_cast<T&>(Add(ClassOf<T>()));
  }
  /// T may be an interface. Destroyed behaviours are never found.
  template <class T>
  T* Get() const {
    for (auto& b : behaviours)
      if (b->Alive())
        if (auto* t = dynamic_cast<T*>(b.get())) return t;
    return nullptr;
  }
  /// Searches this object, even if it is inactive, and then its descendants, parents first. Unless
  /// `inactiveToo` is true, skips children whose ActiveSelf() is false.
  template <class T>
  T* FindInSubtree(bool inactiveToo = false) const {
    T* found = nullptr;
    Visit(inactiveToo, [&](const SceneObject& o) {
      found = o.Get<T>();
      return !found;
    });
    return found;
  }
  template <class T>
  void FindAllInSubtree(std::vector<T*>& to, bool inactiveToo = false) const {
    Visit(inactiveToo, [&](const SceneObject& o) {
      for (auto& b : o.behaviours)
        if (b->Alive())
          if (auto* t = dynamic_cast<T*>(b.get())) to.push_back(t);
      return true;
    });
  }
  template <class T>
  T* FindInSelfOrAncestors() const {
    for (const SceneObject* o = this; o; o = o->parent)
      if (auto* t = o->Get<T>()) return t;
    return nullptr;
  }
  /// Searches only the direct children.
  SceneObject* Child(std::string_view name) const;
  /// Follows a path such as "Panel/Ok", "../Ok" or, from the root, "/Panel". Stops at the last object that
  /// exists, and leaves the rest in `path`.
  SceneObject* FollowPath(std::string_view& path);
  /// Returns the object at a path such as "Panel/Ok", or null.
  SceneObject* Find(std::string_view path);
  /// Visits this object and its descendants, parents first, until `call` returns false.
  template <class F>
  bool Visit(bool inactiveToo, F&& call) const {
    if (!Alive()) return true;
    if (!call(*this)) return false;
    for (std::size_t i = 0; i < children.size(); ++i)
      if ((inactiveToo || children[i]->activeSelf) && !children[i]->Visit(inactiveToo, call)) return false;
    return true;
  }

  std::string LogName() const override { return parent ? parent->LogName() + '/' + name : name; }

 private:
  friend class Behaviour;
  friend class World;
  friend class Copier;
  friend class Builder;
  void FieldsChanged();
  void ReadScale(std::string_view text, const ReadContext& c);
  void UpdateActive();
  void PropagateActive(bool parentActive);
  void MoveToParent(SceneObject* newParent);
  void MoveKeepingWorldTransform(SceneObject* newParent);
  std::vector<std::unique_ptr<SceneObject>>& Siblings();

  std::string name, tag = "Untagged";
  Engine::Layer layer;
  Transform transform;
  SceneObject* parent = nullptr;
  Engine::Scene* scene = nullptr;  // only set in roots; null in a template
  mutable std::uint32_t hierarchyIndex = 0;
  std::vector<std::unique_ptr<SceneObject>> children;
  std::vector<std::unique_ptr<Behaviour>> behaviours;
  bool activeSelf = true, active = false, destroying = false;
};

inline Transform& Behaviour::GetTransform() const { return object->GetTransform(); }
template <class T>
T* Behaviour::Get() const {
  return object->Get<T>();
}

/// Calls Disabled() and Destroyed() on the whole subtree while references to it still work; afterwards they
/// are null. The memory is freed at the end of the frame, so a behaviour may destroy its own object.
/// Destroying twice is harmless.
void Destroy(SceneObject* object);
void Destroy(Behaviour* behaviour);

}  // namespace Engine
