// A sprite with its position and size, as fractions of the parent.
#pragma once
#include "engine/ui/image.h"

namespace Vexo::UI {

class ScalableSprite : public Engine::Resource {
 public:
  static void Describe(Engine::Description<ScalableSprite>& d);
  /// Shows the sprite in `image`. Also sets the image's position and size within its parent.
  void ShowIn(Engine::Image& image) const;

 private:
  Engine::Asset<Engine::Sprite> sprite;
  float anchorMinX = 0, anchorMinY = 0, anchorMaxX = 1, anchorMaxY = 1;  // fractions of the parent
};

}  // namespace Vexo::UI
