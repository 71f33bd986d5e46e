#include "game/ui/blurred_picture.h"

#include "engine/render/blur.h"
#include "game/ui/ui_service.h"

namespace Vexo {

namespace {
/// Returns this canvas and all canvases in front of it.
std::vector<Engine::Canvas*> CanvasesFrom(const Engine::Canvas& canvas) {
  std::vector<Engine::Canvas*> canvases;
  for (const Engine::Canvas* other : Engine::Canvas::All())
    if (std::pair(other->SortingLayer(), other->Order()) >= std::pair(canvas.SortingLayer(), canvas.Order()))
      canvases.push_back(other->Object().Get<Engine::Canvas>());  // the same canvas, but not const
  return canvases;
}
}  // namespace

// The picture leaves out `canvas` and everything in front of it. A canvas without a camera is never in the
// picture, because it is drawn after everything that cameras see.
bool BlurredPicture::Take(const Engine::Canvas& canvas, Engine::RawImage& image) {
  Engine::Camera* camera = UIService::Camera();
  if (!camera) return false;
  std::vector<Engine::Canvas*> hiddenCanvases;
  if (canvas.GetCamera()) hiddenCanvases = CanvasesFrom(canvas);
  for (Engine::Canvas* hidden : hiddenCanvases) hidden->SetEnabled(false);
  Engine::Blur* blur = camera->Get<Engine::Blur>();
  if (!blur) blur = &camera->Object().Add<Engine::Blur>();
  const auto fullSize = Engine::RenderTarget::Borrow(camera->Width(), camera->Height());
  // Also hides the 3D models that screens show in front of `canvas`.
  if (canvas.GetCamera()) camera->SetMinOnScreenDistance(canvas.Distance());
  blur->SetEnabled(true);
  camera->SetTarget(fullSize.get());
  camera->Render();
  camera->SetTarget(nullptr);
  camera->SetMinOnScreenDistance(0);
  blur->SetEnabled(false);
  for (Engine::Canvas* hidden : hiddenCanvases) hidden->SetEnabled(true);

  // Half the size is enough for a blurred picture.
  const int width = std::max(1, fullSize->Width() / 2), height = std::max(1, fullSize->Height() / 2);
  if (!picture || picture->Width() != width || picture->Height() != height)
    picture = std::make_unique<Engine::RenderTarget>(width, height, /*depthBits=*/0);
  picture->CopyFrom(fullSize.get());
  image.SetTexture(picture->AsTexture());
  return true;
}

}  // namespace Vexo
