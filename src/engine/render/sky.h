// The sky behind a world of models, and the haze that distant models fade into.
#pragma once
#include "engine/render/renderer.h"

namespace Engine {

/// Covers the background with its material, behind all solid meshes. The shader gets the properties _Top,
/// _Middle, _Horizon and _Seed. In the shader, `at - eye` is the direction of a pixel. Only cameras with
/// perspective show the sky.
class Sky : public Renderer {
 public:
  static void Describe(Description<Sky>& d) {
    d.Base<Renderer>().Fields<&Sky::top, &Sky::middle, &Sky::horizon, &Sky::dusk, &Sky::seed>();
  }

  Colour top, middle, horizon;
  Colour dusk;     // factor for models' colours where no lamp is near
  float seed = 0;  // for what the shader places at random, such as stars

  void Draw(DrawList& list) override;
};

}  // namespace Engine
