// Checks the state machines and skeletons of an object tree when content is packed.
#pragma once
#include "engine/animate/clip_binding.h"

namespace Engine {

/// A behaviour that sets a parameter of its Animator to start a clip. It then waits until an event in the
/// clip calls the operation whose name EndOperation() returns.
class IWaitsForClips {
 public:
  virtual ~IWaitsForClips() = default;
  virtual std::string_view DrivenParameter() const = 0;
  virtual std::string_view EndOperation() const = 0;
};

/// Reports mistakes in clips, such as a path that leads to no object. Also reports behaviours that would wait
/// for a clip for ever. All reports begin with file and line.
void CheckAnimation(SceneObject& root, const ClipBinding::Report& report);

}  // namespace Engine
