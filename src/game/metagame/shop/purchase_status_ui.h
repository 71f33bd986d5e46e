// A screen that tells the player whether a purchase has worked.
#pragma once
#include <functional>

#include "engine/animate/animator.h"
#include "engine/ui/image.h"
#include "engine/ui/text.h"
#include "game/core/ids/item_type.h"
#include "game/ui/ui_container.h"

namespace QIV::UI {

class PurchaseStatusUI : public UIContainer {
 public:
  static void Describe(Engine::Description<PurchaseStatusUI>& d);
  /// A listener of InAppPurchaseService::OnShowPurchaseStatus.
  static void OnStorePurchaseEnded(ItemType item, bool success);

  using UIContainer::Show;
  /// `item` selects the picture. If `boughtCoins` isn't 0, this number is shown below the picture. `onClosed`
  /// is called when the screen closes.
  void Show(ItemType item, bool success, std::function<void()> onClosed = {}, std::uint32_t boughtCoins = 0);
  /// Calls `callback` the next time this screen closes.
  void CallWhenClosed(std::function<void()> callback) {
    if (callback) onUiClosed.push_back(std::move(callback));
  }

 protected:
  void Closed() override;

 private:
  Engine::Ref<Engine::Animator> animator;
  Engine::Ref<Engine::SceneObject> effects, heart, pet, coins;
  Engine::Ref<Engine::Image> chest;
  Engine::Asset<Engine::Sprite> coinChest, mixedChest;
  Engine::Ref<Engine::Text> captionText, lowerText, coinAmount;
  std::vector<std::function<void()>> onUiClosed;
};

}  // namespace QIV::UI
