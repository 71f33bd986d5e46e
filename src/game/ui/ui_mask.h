// Masks: holes in the overlay of a popup. Through a hole, the player sees an element of the screen below.
#pragma once
#include "engine/ui/image.h"
#include "game/core/pools/pool.h"

namespace Vexo {

/// Shows an element of a screen through a hole in a popup's overlay. The UIMask on the element defines the
/// hole's shape. The hole itself is a second UIMask, which comes from a pool and follows the element.
class UIMask : public PoolSystem::ScenePoolItem, public PoolSystem::IPoolable {
 public:
  enum class PerserveAspectRatioOverride { CopySettings, Perserve, DoNotPerserve };
  static void Describe(Engine::Description<UIMask>& d);

  bool IsMaskActive() const { return maskImage && ActiveAndEnabled(); }
  /// When an overlay gets a hole for this mask, it also gets holes for these masks.
  const std::vector<Engine::Ref<UIMask>>& ConnectedMasks() const { return connectedMasks; }

  /// Gives this hole the shape of the mask on an element, and its position on the screen.
  void CopySetup(UIMask& elementMask, Engine::Camera* uiCamera);
  /// The mask that this hole has copied last.
  UIMask* ElementMask() const { return uiMask.Get(); }
  void Show();
  void Hide();

  void LateUpdate() override;
  void Spawned() override {}
  void Despawned() override { Hide(); }

 private:
  /// Whether a hole that copies this mask keeps the aspect ratio of the image.
  bool HolesKeepAspect() const;

  std::vector<Engine::Ref<UIMask>> connectedMasks;
  Engine::Ref<Engine::Image> maskImage;
  PerserveAspectRatioOverride overridePerserveAspectRatio = PerserveAspectRatioOverride::CopySettings;
  Engine::Vec2 inset{2, 2}, offset{0, 2};
  bool recopy = false;         // true while this hole is shown, and must follow its element
  Engine::Ref<UIMask> uiMask;  // the element's mask, which this hole copies
  Engine::Ref<Engine::Camera> uiCamera;
};
Engine::Enum<UIMask::PerserveAspectRatioOverride::CopySettings,
             UIMask::PerserveAspectRatioOverride::DoNotPerserve>
    Names(UIMask::PerserveAspectRatioOverride);

class UIMaskPool : public PoolSystem::ScenePool<UIMask> {
 public:
  static void Describe(Engine::Description<UIMaskPool>& d);
};

}  // namespace Vexo
