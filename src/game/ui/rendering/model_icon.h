// A flat picture of a model, for screens.
#pragma once
#include "engine/render/mesh_renderer.h"
#include "engine/render/sprite.h"
#include "engine/scene/behaviour.h"

namespace QIV::UI {

/// Stands beside a MeshRenderer with a model of the packer.
class ModelIcon : public Engine::Behaviour {
 public:
  static constexpr int pixels = 320;
  static void Describe(Engine::Description<ModelIcon>& d) {
    d.Base<Behaviour>().Fields<&ModelIcon::centre, &ModelIcon::sides, &ModelIcon::turn, &ModelIcon::with>();
  }

  /// The box of the model that has to be seen; the rest may be cut off.
  Engine::Vec3 centre{0}, sides{1000};
  float turn = 0;  // degrees by which the view goes round it
  /// Further models in the picture, such as the other pieces of a landmark.
  std::vector<Engine::Ref<Engine::MeshRenderer>> with;

  /// The model at rest, from its front and a little above, with a line round it. It is drawn when first asked
  /// for, also while the object is off, but not in the middle of a picture. None without a model.
  const Engine::Asset<Engine::Sprite>& Sprite();

 private:
  Engine::Asset<Engine::Sprite> sprite;
};

}  // namespace QIV::UI
