// What a finger would reach right now: for scripts, tests and robots.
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

/// Finds controls that react, and colliders that the main camera shows and no screen covers.
class TapTargets {
 public:
  /// In the order of the hierarchy.
  static std::vector<TapTarget> All();
  /// The first one that the name matches.
  static std::optional<TapTarget> Find(std::string_view name);
  /// Empty when the object can't be tapped now.
  static std::optional<TapTarget> Of(const SceneObject& object);

  /// "Close" matches the object's own name. "SettingsUI/Close" only matches if the object stands below a
  /// "SettingsUI", at any depth.
  static bool Matches(const SceneObject& object, std::string_view name);

  /// Presses at the next Input::Step, and releases at the one after it.
  static void Tap(Vec2 pixel);
};

}  // namespace Engine
