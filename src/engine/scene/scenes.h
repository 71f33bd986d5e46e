// Loads scenes: content files with several root objects. A path such as "/Launcher" leads to one of them.
#pragma once
#include <memory>
#include <string_view>

#include "engine/describe/names.h"

namespace Engine {

enum class SceneMode { Replace, Add };
Enum<SceneMode::Replace, SceneMode::Add> Names(SceneMode);

/// The handle of a scene that is being loaded.
class SceneLoad {
 public:
  /// Stops at 0.9 until AddWhenLoaded is called; 1 when the scene has been added to the world.
  float Progress() const;
  /// Adds the scene to the world as soon as it is loaded, at the start of a frame. May be called at any time.
  void AddWhenLoaded();
  bool Done() const;
  /// The content is missing or wrong, or the scene was unloaded before it was added. The log says more.
  bool Failed() const;

  struct Job;

 private:
  friend SceneLoad LoadSceneInBackground(std::string_view, SceneMode);
  std::shared_ptr<Job> job;
};

/// Loads a scene at the start of the next frame. Removes all other scenes. Only objects passed to
/// World::KeepForever stay.
void LoadScene(std::string_view name);
/// Spends about 4 ms of each frame on loading.
SceneLoad LoadSceneInBackground(std::string_view name, SceneMode mode);
/// Unloads a scene at the start of the next frame, and only then loads scenes that were requested after this
/// call.
void UnloadScene(std::string_view name);

/// Called once a frame: opens bundles, loads scenes, and adds loaded scenes to the world.
void StepScenes();

}  // namespace Engine
