// Marks what can be recoloured of a model.
#pragma once
#include "engine/render/renderer.h"

namespace Engine {

/// While it is enabled, the outline of the tinted surfaces of the renderer beside it is wide and honey.
class Highlight : public Behaviour {
 public:
  static void Describe(Description<Highlight>& d) { d.Base<Behaviour>(); }
  void Enabled() override { Set(1); }
  void Disabled() override { Set(0); }

 private:
  void Set(float strength);
};

}  // namespace Engine
