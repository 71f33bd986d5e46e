// An island's chest: it opens once all is built and every place has its pet.
#pragma once
#include "engine/animate/animator.h"
#include "game/metagame/islands/camera_target.h"
#include "game/player/economy/inventory_service.h"
#include "game/player/islands/island_upgrade_vo.h"

namespace Vexo {
class UIContainer;
}

namespace QIV::Metagame {

class TreasureChest : public Vexo::SceneBehaviour {
 public:
  static constexpr std::string_view animatorReadyToBeOpened = "ReadyToBeOpened", animatorOpenTrigger = "Open",
                                    animatorOpenedTrigger = "Opened";
  static void Describe(Engine::Description<TreasureChest>& d);

  /// Called by a tap on the chest.
  void GrantTreasureChest();
  /// Called by the chest's opening animation.
  void OpenRewardPopup();

  void Enabled() override;
  void Disabled() override;

 private:
  /// Checks whether the island now has all its pets, or another device has opened the chest.
  void InventoryUpdated(InventoryService::Update);
  void IslandUpgradeUnlocked(const IslandUpgradeEntryVO&) { ShowWhenReady(); }
  void ShowWhenReady();
  void HandleUnlockCameraAnimation(CameraService::State state);
  void PlayOpenSound();
  void OnRewardPopupClosed(Vexo::UIContainer* popup);

  Engine::Ref<Engine::Animator> animator;
  Engine::Ref<CameraTarget> cameraTarget;
  float triggerOpenSFXAfterSeconds = 1;
  bool treasureChestContentsGranted = false;  // true even before the backend has confirmed it
};

}  // namespace QIV::Metagame
