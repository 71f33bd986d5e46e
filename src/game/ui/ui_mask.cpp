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

void UIMask::CopySetup(UIMask& elementMask, Engine::Camera* camera) {
  // LateUpdate copies from the same mask again, as its element may move.
  uiMask = &elementMask;
  uiCamera = camera;
  const Engine::Image& elementImage = *elementMask.maskImage;
  Engine::Image& holeImage = *maskImage;
  holeImage.SetSprite(elementImage.Sprite());
  holeImage.SetType(elementImage.GetType());
  const auto aspect = elementMask.overridePerserveAspectRatio;
  holeImage.SetKeepsAspect(aspect == PerserveAspectRatioOverride::CopySettings
                               ? elementImage.KeepsAspect()
                               : aspect == PerserveAspectRatioOverride::Perserve);
  UIRectExtensions::CopyPosition(*Engine::Rect::Of(Object()), *Engine::Rect::Of(elementMask.Object()),
                                 elementMask.offset, elementMask.inset, camera);
}

void UIMask::Show() {
  maskImage->SetEnabled(true);
  recopy = true;
}

void UIMask::Hide() {
  maskImage->SetEnabled(false);
  recopy = false;
}

void UIMask::LateUpdate() {
  if (recopy && uiMask) CopySetup(*uiMask, uiCamera.Get());
}

}  // namespace Vexo
