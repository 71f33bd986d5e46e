// A blurred picture of what lies below a popup.
#pragma once
#include <memory>

#include "engine/render/render_target.h"
#include "engine/ui/canvas.h"
#include "engine/ui/image.h"

namespace Vexo {

/// Reuses its texture for the next picture.
class BlurredPicture {
 public:
  /// Takes a blurred picture of everything that is drawn behind `canvas`, and shows it in `image`. Returns
  /// false without a camera.
  bool Take(const Engine::Canvas& canvas, Engine::RawImage& image);

 private:
  std::unique_ptr<Engine::RenderTarget> picture;
};

}  // namespace Vexo
