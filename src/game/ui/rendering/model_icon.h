// A flat picture of a model, for screens.
#pragma once
#include "engine/render/sprite.h"
#include "engine/scene/behaviour.h"

namespace QIV::UI {

/// Stands beside a MeshRenderer with a model of the packer.
class ModelIcon : public Engine::Behaviour {
 public:
  static constexpr int pixels = 320;
  static void Describe(Engine::Description<ModelIcon>& d) {
    d.Base<Behaviour>().Fields<&ModelIcon::centre, &ModelIcon::sides>();
  }

  /// The box of the model that has to be seen; the rest may be cut off.
  Engine::Vec3 centre{0}, sides{1000};

  /// The model from its front and a little above, on a clear ground. It is drawn when first asked for, also
  /// while the object is off, but not in the middle of a picture. None without a model.
  const Engine::Asset<Engine::Sprite>& Sprite();

 private:
  Engine::Asset<Engine::Sprite> sprite;
};

}  // namespace QIV::UI
