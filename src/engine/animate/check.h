// Checks the machines and skeletons of an object tree when content is packed.
#pragma once
#include "engine/animate/clip_binding.h"

namespace Engine {

/// A behaviour that sets a parameter of its object's machine, and then waits for a clip to call an operation.
class IWaitsForClips {
 public:
  virtual ~IWaitsForClips() = default;
  virtual std::string_view DrivenParameter() const = 0;
  virtual std::string_view EndOperation() const = 0;
};

/// Reports each mistake with file and line: paths, fields, keys and operations that the tree doesn't have,
/// and clips that lack the event an IWaitsForClips waits for.
void CheckAnimation(SceneObject& root, const ClipBinding::Report& report);

}  // namespace Engine
