// What the purchases around a level share: the spinner, and that only one is sent at a time.
#pragma once
#include "game/core/ids/item_type.h"
#include "game/ui/ui_container.h"

namespace QIV {

class WaitingPurchase : public Engine::Tracked {
 public:
  /// Before UserService::PurchaseItem. False while the last one has no answer: a second tap buys nothing,
  /// also when the spinner has run out.
  bool Begin(ItemType currency, Engine::Ref<Vexo::UIContainer> sellingDialog = {});
  /// With either answer. A dialog that has closed meanwhile is left alone: it may sell something else by now.
  void End(bool closeDialog);
  static void ShowFailure();

 private:
  void DialogCloses(Vexo::UIContainer*);

  bool waiting = false;
  Engine::Ref<Vexo::UIContainer> dialog;
};

void CloseIfOpen(const Engine::Ref<Vexo::UIContainer>& dialog);
/// "PurchaseFlow/AimLineExtensionDescription" in the player's language.
const std::string& DescriptionOf(ItemType item);

}  // namespace QIV
