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

void UIMask::CopySetup(UIMask& target, Engine::Camera* camera) {
  // LateUpdate needs these two to copy the target again.
  uiMask = &target;
  uiCamera = camera;
  const Engine::Image& targetImage = *target.maskImage;
  Engine::Image& holeImage = *maskImage;
  holeImage.SetSprite(targetImage.Sprite());
  holeImage.SetType(targetImage.GetType());
  const auto aspect = target.overridePerserveAspectRatio;
  holeImage.SetKeepsAspect(aspect == PerserveAspectRatioOverride::CopySettings
                               ? targetImage.KeepsAspect()
                               : aspect == PerserveAspectRatioOverride::Perserve);
  UIRectExtensions::CopyPosition(*Engine::Rect::Of(Object()), *Engine::Rect::Of(target.Object()),
                                 target.offset, target.inset, camera);
}

void UIMask::Show() {
  maskImage->SetEnabled(true);
  recopy = true;
}

void UIMask::Hide() {
  maskImage->SetEnabled(false);
  recopy = false;
}

// The target may move while its hole is shown.
void UIMask::LateUpdate() {
  if (recopy && uiMask) CopySetup(*uiMask, uiCamera.Get());
}

}  // namespace Vexo
