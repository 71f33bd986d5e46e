// The overlay between a popup and the screens below: dark, or a blurred picture of them.
#pragma once
#include "game/ui/blurred_picture.h"
#include "game/ui/ui_container.h"
#include "game/ui/ui_mask.h"

namespace Vexo {

/// Fades in by itself, and goes back to its pool when it has faded out.
class UIOverlay : public PoolSystem::ScenePoolItem, public PoolSystem::IPoolable {
 public:
  static void Describe(Engine::Description<UIOverlay>& d);

  /// Places the overlay directly below the given layer.
  void Initialize(UIOverlayEffect effect, int layer, float planeDistance, UIMaskPool& maskPool);
  /// Cuts holes into the overlay for this mask and all masks that are connected to it. Skips inactive masks.
  void AddAndSetUpMask(UIMask* elementToMaskOut);
  void DeactivateAllMasks();
  /// Begins to fade out.
  void Deactivate();

  void Created() override;
  void LateUpdate() override;
  void Spawned() override {}
  void Despawned() override;

 private:
  bool PictureCoversWorld() const;
  UIAnimationHelper* CurrentPanel() const;
  void ActivatePanel(bool activate);
  void UpdateBlurredPicture();
  void MarkPictureStale() { pictureIsStale = true; }
  void OnUIAnimationEnded(bool shown);

  Engine::Ref<Engine::Canvas> canvas;
  Engine::Ref<UIAnimationHelper> blackFade, blur;
  Engine::Ref<Engine::RawImage> bluredBackground;
  BlurredPicture picture;
  UIOverlayEffect effect = UIOverlayEffect::None;
  bool pictureIsStale = false;
  Engine::Ref<UIMaskPool> maskPool;
  std::vector<Engine::Ref<UIMask>> masks;  // the holes
};

class UIOverlayPool : public PoolSystem::ScenePool<UIOverlay> {
 public:
  static void Describe(Engine::Description<UIOverlayPool>& d);
};

}  // namespace Vexo
