// Smooths the edges of the few models that stand among sprites, such as the pet of a level.
#pragma once
#include "engine/render/draw_list.h"
#include "engine/render/render_target.h"
#include "engine/scene/behaviour.h"

namespace Engine {

/// Belongs on a camera that has one sample per pixel and clears colour and depth. Redraws only the parts of
/// the picture that show solid meshes, with several samples per pixel. A camera that shows a whole world of
/// models uses Camera::SetSamples instead.
class SmoothEdges : public Behaviour {
 public:
  static void Describe(Description<SmoothEdges>& d) { d.Base<Behaviour>().Fields<&SmoothEdges::samples>(); }

  /// Replaces the parts of `target` that show solid meshes by smoother ones. Call it right after painting
  /// `list` into `target`. Null means the window.
  void RedrawMeshes(const DrawList& list, RenderTarget* target, Colour background) const;

 private:
  int samples = 4;
};

}  // namespace Engine
