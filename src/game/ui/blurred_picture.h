// What lies below a popup, out of focus.
#pragma once
#include <memory>

#include "engine/render/render_target.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"

namespace Vexo {

/// Keeps its texture for the next time.
class BlurredPicture {
 public:
  /// Of all that the screens' camera sees below the canvas now. False while there is no camera.
  bool Take(const Engine::Canvas& canvas, Engine::RawImage& shownBy);

 private:
  std::unique_ptr<Engine::RenderTarget> picture;
};

}  // namespace Vexo
