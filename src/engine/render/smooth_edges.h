// Smooth edges for the few models that stand among pictures, such as the pet of a level.
#pragma once
#include "engine/render/draw_list.h"
#include "engine/render/render_target.h"
#include "engine/scene/behaviour.h"

namespace Engine {

/// On the object of a camera with one sample a pixel, which clears colour and depth. Those parts of its
/// picture that show solid meshes are drawn once more with several samples: depth and order hold there as
/// everywhere, and all else costs nothing. A camera that shows a whole world of models takes more samples
/// itself.
class SmoothEdges : public Behaviour {
 public:
  static void Describe(Description<SmoothEdges>& d) { d.Base<Behaviour>().Fields<&SmoothEdges::samples>(); }

  /// The list was just painted into the target, or into the window when there is none.
  void DrawAgain(const DrawList& list, RenderTarget* target, Colour background) const;

 private:
  int samples = 4;
};

}  // namespace Engine
