// What stands behind a world of models, and the air that they are seen through.
#pragma once
#include "engine/render/renderer.h"

namespace Engine {

/// Fills what the solid things leave of the picture with its material, whose shader finds the direction of a
/// pixel as at - eye. It gets the three colours as _Top, _Middle and _Horizon, and _Seed. Only cameras with
/// perspective see it.
class Sky : public Renderer {
 public:
  static void Describe(Description<Sky>& d) {
    d.Base<Renderer>().Fields<&Sky::top, &Sky::middle, &Sky::horizon, &Sky::dusk, &Sky::seed>();
  }

  Colour top, middle, horizon;
  Colour dusk;     // what is left of the models' colours where no lamp is near
  float seed = 0;  // for what the shader scatters by chance, such as stars

  void Draw(DrawList& list) override;
};

}  // namespace Engine
