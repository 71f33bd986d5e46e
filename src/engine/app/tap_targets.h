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
  Vec2 pixel{0};     // where nothing covers it; its middle, if that is free
};

/// Controls that react, and colliders that the main camera shows beside all screens.
class TapTargets {
 public:
  /// In the order of the hierarchy.
  static std::vector<TapTarget> All();
  /// The first one that the name matches.
  static std::optional<TapTarget> Find(std::string_view name);
  /// None when this object is no target now.
  static std::optional<TapTarget> Of(const SceneObject& object);

  /// "Close" is the object's own name. "SettingsUI/Close" also names objects above it, in their order and
  /// with any others between them.
  static bool Matches(const SceneObject& object, std::string_view name);

  /// Down in the next frame, up in the one after it.
  static void Tap(Vec2 pixel);
};

}  // namespace Engine
