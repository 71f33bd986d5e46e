#include "game/ui/blurred_picture.h"

#include "engine/render/blur.h"
#include "game/ui/ui_service.h"

namespace Vexo {

// The picture leaves out `canvas` and everything in front of it. A canvas without a camera is never in the
// picture, because it is drawn after everything that cameras see.
bool BlurredPicture::Take(const Engine::Canvas& canvas, Engine::RawImage& shownBy) {
  Engine::Camera* camera = UIService::Camera();
  if (!camera) return false;
  std::vector<Engine::Canvas*> above;
  for (const Engine::Canvas* other : Engine::Canvas::All())
    if (canvas.GetCamera() &&
        std::pair(other->SortingLayer(), other->Order()) >= std::pair(canvas.SortingLayer(), canvas.Order()))
      above.push_back(other->Object().Get<Engine::Canvas>());
  for (Engine::Canvas* other : above) other->SetEnabled(false);
  Engine::Blur* softener = camera->Get<Engine::Blur>();
  if (!softener) softener = &camera->Object().Add<Engine::Blur>();
  const auto sharp = Engine::RenderTarget::Borrow(camera->Width(), camera->Height());
  if (canvas.GetCamera()) camera->SetMinOnScreenDistance(canvas.Distance());
  softener->SetEnabled(true);
  camera->SetTarget(sharp.get());
  camera->Render();
  camera->SetTarget(nullptr);
  camera->SetMinOnScreenDistance(0);
  softener->SetEnabled(false);
  for (Engine::Canvas* other : above) other->SetEnabled(true);

  const int width = std::max(1, sharp->Width() / 2), height = std::max(1, sharp->Height() / 2);
  if (!picture || picture->Width() != width || picture->Height() != height)
    picture = std::make_unique<Engine::RenderTarget>(width, height, 0);
  picture->CopyFrom(sharp.get());
  shownBy.SetTexture(picture->AsTexture());
  return true;
}

}  // namespace Vexo
