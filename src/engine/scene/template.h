// Templates: object trees outside all scenes. Copies of them can be added to a scene.
#pragma once
#include <optional>

#include "engine/assets/asset.h"
#include "engine/scene/scene_object.h"

namespace Engine {

struct Placement {
  SceneObject* parent = nullptr;
  std::optional<Vec3> position = {};  // in the world; if empty, the local position stays
  std::optional<Quat> rotation = {};
  bool inactive = false;  // makes an inactive copy that has run no callbacks, for pools
};

/// Copies a template's root or a live object into the world. Only described fields are copied. References
/// within the original become references within the copy. All others stay the same.
SceneObject& Instantiate(const SceneObject& original, const Placement& placement = {});
template <std::derived_from<Behaviour> T>
T& Instantiate(const T& original, const Placement& placement = {}) {
  return *Instantiate(original.Object(), placement).template Get<T>();
}

/// Returns a copy that is in no scene.
std::unique_ptr<SceneObject> Copy(const SceneObject& original);

/// A content file that holds one object and its descendants.
class ObjectTree : public Resource {
 public:
  explicit ObjectTree(std::unique_ptr<SceneObject> root) : root(std::move(root)) {}
  /// Loads a content file. Returns null if it is missing, or holds something other than one object tree.
  static std::unique_ptr<Resource> FromBundle(Bundle& bundle, std::string_view path);
  SceneObject& Root() const { return *root; }

 private:
  std::unique_ptr<SceneObject> root;
};

/// Refers to a template whose root has a behaviour of type T. T may be an interface or SceneObject.
///   Template<Bubble> bubble;  …  Bubble& copy = bubble.Instantiate({.parent = &Object()});
template <class T>
class Template {
 public:
  Template() = default;
  Template(std::nullptr_t) {}
  /// Empty if the file is missing, or if its root has no behaviour of type T.
  static Template Load(std::string_view path) { return Template(Engine::Load<ObjectTree>(path)); }

  explicit operator bool() const { return original != nullptr; }
  /// For reading the original's fields.
  T* operator->() const { return &**this; }
  T& operator*() const {
    if (!original) throw MissingObject(typeid(T));
    return *original;
  }
  T& Instantiate(const Placement& placement = {}) const {
    Require(original, "can't copy an empty template");
    return *FindInRoot(Engine::Instantiate(tree->Root(), placement));
  }
  const Asset<ObjectTree>& Tree() const { return tree; }
  friend bool operator==(const Template& a, const Template& b) { return a.tree == b.tree; }

  void Read(std::string_view path, const ReadContext& c) {
    Asset<ObjectTree> found;
    found.Read(path, c);
    *this = Template(std::move(found));
    if (tree && !original)
      c.Fail(tree->Path() + " has no " + std::string(Detail::LastName(Detail::TypeName<T>())) +
             " at its root");
  }

 private:
  explicit Template(Asset<ObjectTree> from)
      : tree(std::move(from)), original(tree ? FindInRoot(tree->Root()) : nullptr) {}
  static T* FindInRoot(SceneObject& root) {
    if constexpr (std::is_same_v<T, SceneObject>)
      return &root;
    else
      return root.Get<T>();
  }
  Asset<ObjectTree> tree;
  T* original = nullptr;
};

}  // namespace Engine
