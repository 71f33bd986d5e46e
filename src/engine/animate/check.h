// Checks the state machines and skeletons of an object tree when content is packed.
#pragma once
#include "engine/animate/clip_binding.h"

namespace Engine {

/// A behaviour that sets a parameter of its Animator, and then waits for a clip to call an operation.
class IWaitsForClips {
 public:
  virtual ~IWaitsForClips() = default;
  virtual std::string_view DrivenParameter() const = 0;
  virtual std::string_view EndOperation() const = 0;
};

/// Reports mistakes with file and line, such as a path that the object tree doesn't have. Also reports each
/// IWaitsForClips that would wait for ever.
void CheckAnimation(SceneObject& root, const ClipBinding::Report& report);

}  // namespace Engine
