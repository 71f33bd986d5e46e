// A flat picture of a model, for screens.
#pragma once
#include "engine/render/mesh_renderer.h"
#include "engine/render/sprite.h"
#include "engine/scene/behaviour.h"

namespace QIV::UI {

/// Needs a MeshRenderer with a packed model on the same object.
class ModelIcon : public Engine::Behaviour {
 public:
  static constexpr int pixels = 320;
  static void Describe(Engine::Description<ModelIcon>& d) {
    d.Base<Behaviour>()
        .Fields<&ModelIcon::centre, &ModelIcon::sides, &ModelIcon::turn>()
        .Key<&ModelIcon::otherModels>("with");
  }

  /// The part of the model that must be visible, as a box. The rest may be cut off.
  Engine::Vec3 centre{0}, sides{1000};
  float turn = 0;  // degrees by which the view turns round the model
  /// Further models in the picture, such as the other pieces of a landmark.
  std::vector<Engine::Ref<Engine::MeshRenderer>> otherModels;

  /// Returns a picture of the model, or null without a model. The first call renders the picture, so it must
  /// not happen while a frame is drawn.
  const Engine::Asset<Engine::Sprite>& Sprite();

 private:
  Engine::Asset<Engine::Sprite> sprite;
};

}  // namespace QIV::UI
