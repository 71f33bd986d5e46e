// Blurs all that its camera draws.
#pragma once
#include "engine/render/render_target.h"
#include "engine/scene/behaviour.h"

namespace Engine {

/// On the object of a camera, on or off.
class Blur : public Behaviour {
 public:
  static void Describe(Description<Blur>& d) { d.Base<Behaviour>().Fields<&Blur::strength>(); }

  /// What is in the target now, or in the window when there is none.
  void Soften(RenderTarget* target) const;

 private:
  /// Each step doubles how far the colours run: 1 softens edges, 3 suits what lies behind a popup, 5 leaves
  /// only light and dark.
  int strength = 3;
};

}  // namespace Engine
