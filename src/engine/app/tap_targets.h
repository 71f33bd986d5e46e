// Finds what the player could tap now. For scripts, tests and robots.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/scene/scene_object.h"

namespace Engine {

struct TapTarget {
  Ref<SceneObject> object;
  std::string path;  // "Game/Screens/SettingsUI/Panel/Close"
  Vec2 pixel{0};     // a point that nothing covers; the target's middle, if that is free
};

/// Finds controls that react to a tap, and colliders that the main camera shows. Skips covered ones.
class TapTargets {
 public:
  /// Returns all targets, in the order of the hierarchy.
  static std::vector<TapTarget> All();
  /// Returns the first target with this name (see Matches).
  static std::optional<TapTarget> Find(std::string_view name);
  /// Empty when the object can't be tapped now.
  static std::optional<TapTarget> FromObject(const SceneObject& object);

  /// "Close" matches the object's own name. "SettingsUI/Close" only matches if the object is below a
  /// "SettingsUI", at any depth.
  static bool Matches(const SceneObject& object, std::string_view name);

  /// Presses at the next Input::Step, and releases at the one after it.
  static void Tap(Vec2 pixel);
};

}  // namespace Engine
