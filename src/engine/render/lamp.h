// Lamps and shadows for models. Glows and shadows are drawn as blurred circles, which share a draw call.
#pragma once
#include "engine/render/drawable.h"

namespace Engine {

/// Scales the brightness of the lamps on its object and on its descendants.
class Dimmer : public Behaviour {
 public:
  static void Describe(Description<Dimmer>& d) { d.Base<Behaviour>().Fields<&Dimmer::brightness>(); }
  float brightness = 1;
};

/// Lights the models near it and has a visible glow. `reach` and `halo` grow with the object's scale.
class Lamp : public Drawable {
 public:
  static void Describe(Description<Lamp>& d) {
    d.Base<Drawable>().Fields<&Lamp::strength, &Lamp::reach, &Lamp::halo, &Lamp::colour, &Lamp::flicker>();
  }

  float strength = 1;
  float reach = 3;                        // how far it lights models; 0: not at all
  float halo = 1;                         // radius of the glow
  Colour colour = Colour::Hex(0xffcf5e);  // of the glow
  float flicker = 0;                      // how much the brightness varies, from 0 to 1

  void Enabled() override;
  void Draw(DrawList& list) override;

 private:
  void DrawGlow(Vec3 position, float radius, float brightness, DrawList& list) const;
  Ref<Dimmer> dimmer;
};

/// A soft oval shadow that lies flat below a model.
class BlobShadow : public Drawable {
 public:
  static void Describe(Description<BlobShadow>& d) {
    d.Base<Drawable>().Fields<&BlobShadow::radius, &BlobShadow::opacity>();
  }

  float radius = 0.5f, opacity = 0.4f;

  void Draw(DrawList& list) override;
};

}  // namespace Engine
