// Light and shadow round models. Both are soft spots, and all of a picture go out in one call.
#pragma once
#include "engine/render/drawable.h"

namespace Engine {

/// Turns all lamps below it up and down.
class Dimmer : public Behaviour {
 public:
  static void Describe(Description<Dimmer>& d) { d.Base<Behaviour>().Fields<&Dimmer::brightness>(); }
  float brightness = 1;
};

/// Warms the models near it, and shines in the air. Its lengths grow and shrink with its object.
class Lamp : public Drawable {
 public:
  static void Describe(Description<Lamp>& d) {
    d.Base<Drawable>().Fields<&Lamp::strength, &Lamp::reach, &Lamp::halo, &Lamp::colour, &Lamp::flicker>();
  }

  float strength = 1;
  float reach = 3;                        // how far it lights models; 0: not at all
  float halo = 1;                         // radius of the shine
  Colour colour = Colour::Hex(0xffcf5e);  // of the shine
  float flicker = 0;                      // how much of its strength comes and goes

  void Enabled() override;
  void Draw(DrawList& list) override;

 private:
  Ref<Dimmer> dimmer;
};

/// A soft oval that lies flat below something.
class BlobShadow : public Drawable {
 public:
  static void Describe(Description<BlobShadow>& d) {
    d.Base<Drawable>().Fields<&BlobShadow::radius, &BlobShadow::opacity>();
  }

  float radius = 0.5f, opacity = 0.4f;

  void Draw(DrawList& list) override;
};

}  // namespace Engine
