// Blurs a camera's picture.
#pragma once
#include "engine/render/render_target.h"
#include "engine/scene/behaviour.h"

namespace Engine {

/// Belongs on a camera's object. It also blurs what earlier cameras drew into the same picture.
class Blur : public Behaviour {
 public:
  static void Describe(Description<Blur>& d) { d.Base<Behaviour>().Fields<&Blur::strength>(); }

  /// Blurs the picture in `target`, or in the window if `target` is null.
  void Apply(RenderTarget* target) const;

 private:
  /// 1 only softens edges, 3 suits the view behind a popup, and 5 leaves only light and dark. Each increase
  /// by 1 doubles the blur's radius.
  int strength = 3;
};

}  // namespace Engine
