// Tells whether a purchase has worked.
#pragma once
#include <functional>

#include "engine/animate/animator.h"
#include "engine/ui/text.h"
#include "game/core/ids/item_type.h"
#include "game/ui/ui_container.h"

namespace QIV::UI {

class PurchaseStatusUI : public UIContainer {
 public:
  static void Describe(Engine::Description<PurchaseStatusUI>& d);
  /// For InAppPurchaseService::OnPurchaseEnded.
  static void OnStorePurchaseEnded(ItemType item, bool success);

  using UIContainer::Show;
  /// The item chooses the picture. `onClosed` runs once, at the next closing.
  void Show(ItemType item, bool success, std::function<void()> onClosed = {});
  /// Once, at the next closing. It may be empty.
  void CallWhenClosed(std::function<void()> callback) {
    if (callback) onUiClosed.push_back(std::move(callback));
  }

 protected:
  void Closed() override;

 private:
  Engine::Ref<Engine::Animator> animator;
  Engine::Ref<Engine::SceneObject> effects, heart, chest, pet;
  Engine::Ref<Engine::Text> captionText, lowerText;
  std::vector<std::function<void()>> onUiClosed;
};

}  // namespace QIV::UI
