/*
 * Makes a hole in an overlay look like the mask on an element and keeps it in place while it is
 * shown. CopySetup copies the image settings and position and remembers the element's mask and the
 * camera. Show then lets LateUpdate repeat that copy in each frame until Hide stops it.
 */
#include "game/ui/ui_mask.h"

#include "game/ui/ui_rect_extensions.h"

namespace Vexo {

void UIMaskPool::Describe(Engine::Description<UIMaskPool>& d) { d.Base<ScenePool>(); }

ENGINE_REGISTER(UIMask, UIMaskPool);

void UIMask::Describe(Engine::Description<UIMask>& d) {
  d.Base<ScenePoolItem>()
      .Fields<&UIMask::connectedMasks, &UIMask::overridePerserveAspectRatio, &UIMask::inset,
              &UIMask::offset>()
      .FieldsFromSameObject<&UIMask::maskImage>();
}

bool UIMask::HolesKeepAspect() const {
  switch (overridePerserveAspectRatio) {
    case PerserveAspectRatioOverride::Perserve: return true;
    case PerserveAspectRatioOverride::DoNotPerserve: return false;
    default: return maskImage->KeepsAspect();
  }
}

// This mask is a hole in a popup's overlay. `elementMask` is the mask on the element behind the hole.
void UIMask::CopySetup(UIMask& elementMask, Engine::Camera* camera) {
  uiMask = &elementMask;  // LateUpdate copies it again, as the element may move
  uiCamera = camera;
  const Engine::Image& elementImage = *elementMask.maskImage;
  Engine::Image& holeImage = *maskImage;
  holeImage.SetSprite(elementImage.Sprite());
  holeImage.SetType(elementImage.GetType());
  // The element's mask decides this, as it does the offset and inset below. The hole's own values
  // play no part.
  holeImage.SetKeepsAspect(elementMask.HolesKeepAspect());
  UIRectExtensions::CopyPosition(*Engine::Rect::Of(Object()), *Engine::Rect::Of(elementMask.Object()),
                                 elementMask.offset, elementMask.inset, camera);
}

void UIMask::Show() {
  maskImage->SetEnabled(true);
  recopy = true;
}

void UIMask::Hide() {
  maskImage->SetEnabled(false);
  // `uiMask` stays set, so a hole reused from the pool needs CopySetup before Show, or it would
  // follow its former element.
  recopy = false;
}

void UIMask::LateUpdate() {
  // If the element's mask has been destroyed, the hole keeps its last shape and position.
  if (recopy && uiMask) CopySetup(*uiMask, uiCamera.Get());
}

}  // namespace Vexo
