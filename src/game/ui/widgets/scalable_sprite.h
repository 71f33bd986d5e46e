// A picture that knows its place within its frame.
#pragma once
#include "engine/ui/image.h"

namespace Vexo::UI {

class ScalableSprite : public Engine::Resource {
 public:
  static void Describe(Engine::Description<ScalableSprite>& d);
  /// The image fills this part of its parent, and takes the picture.
  void ShowIn(Engine::Image& image) const;

 private:
  Engine::Asset<Engine::Sprite> sprite;
  float anchorMinX = 0, anchorMinY = 0, anchorMaxX = 1, anchorMaxY = 1;  // parts of the parent
};

}  // namespace Vexo::UI
