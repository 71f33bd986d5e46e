// Marks the parts of a model that can be recoloured.
#pragma once
#include "engine/render/renderer.h"

namespace Engine {

/// While enabled, gives the tintable surfaces of its object's renderer a wide, honey-coloured outline.
class Highlight : public Behaviour {
 public:
  static void Describe(Description<Highlight>& d) { d.Base<Behaviour>(); }
  void Enabled() override { SetStrength(1); }
  void Disabled() override { SetStrength(0); }

 private:
  void SetStrength(float strength);
};

}  // namespace Engine
