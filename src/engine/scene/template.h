// Object trees outside every scene, and copies of them.
#pragma once
#include <optional>

#include "engine/scene/scene_object.h"

namespace Engine {

struct Placing {
  SceneObject* parent = nullptr;
  std::optional<Vec3> position = {};  // in the world; with a parent alone the local values stay
  std::optional<Quat> rotation = {};
  bool asleep = false;  // an inactive copy that has run nothing: pools use it
};

/// The original is the root of a template or a live object. Stored fields are copied, references into the
/// tree point into the copy, all others stay, what is not stored is as constructed.
SceneObject& Instantiate(const SceneObject& original, const Placing& placing = {});
template <std::derived_from<Behaviour> T>
T& Instantiate(const T& original, const Placing& placing = {}) {
  return *Instantiate(original.Object(), placing).template Get<T>();
}

/// The copy alone, outside every scene.
std::unique_ptr<SceneObject> Copy(const SceneObject& original);

}  // namespace Engine
