// Scenes come from content files with several objects, which may point at each other: "/Launcher".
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
  /// Comes to rest at 0.9 until Release; 1 when the scene is live.
  float Progress() const;
  /// May be called at any time: the scene goes live at the start of the frame after it is ready.
  void Release();
  bool Done() const;
  /// The content is missing or wrong, or the scene was unloaded before it went live. The log says more.
  bool Failed() const;

  struct Job;

 private:
  friend SceneLoad LoadSceneInBackground(std::string_view, SceneMode);
  std::shared_ptr<Job> job;
};

/// At the start of the next frame, in place of all others but what is kept for ever.
void LoadScene(std::string_view name);
/// Takes 4 ms of each frame.
SceneLoad LoadSceneInBackground(std::string_view name, SceneMode mode);
/// At the start of the next frame, before any scene that was asked for later.
void UnloadScene(std::string_view name);

/// Step 3 of the frame: bundles are opened, and what is ready goes live.
void StepScenes();

}  // namespace Engine
